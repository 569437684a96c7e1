#pragma once
// Lets a test see what happens to databases on a disk that cannot be written or is full, and in the hands of an ordinary user.
//
// Each function runs `work`, with its expectations, in a process of its own. It skips the test if this system does not let a program
// prepare that process, for example because it may not mount folders.

#include <filesystem>
#include <functional>

namespace platform::sqlserver {

// For `work`, the folder of the local server is on a disk that cannot be written.
void runOnReadOnlyMedium(const std::function<void()>& work);

// For `work`, `folder` is an empty disk of this size.
void runWithSmallDisk(const std::filesystem::path& folder, int kilobytes, const std::function<void()>& work);

// For `work`, write-protected files are so even if the test runs as root.
void runAsOrdinaryUser(const std::function<void()>& work);

}  // namespace platform::sqlserver
