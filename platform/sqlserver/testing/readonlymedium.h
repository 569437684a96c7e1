#pragma once
// Lets a test see what happens to databases on a disk that cannot be written.

#include <functional>

namespace platform::sqlserver {

// Runs `work`, with its expectations, in a process for which the server's folder is on such a disk. Skips the test if this system does not
// let a program mount folders.
void runOnReadOnlyMedium(const std::function<void()>& work);

}  // namespace platform::sqlserver
