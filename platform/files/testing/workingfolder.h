#pragma once
// Keeps a test that writes files under relative names from writing into the source tree.

#include <filesystem>

namespace platform {

// Makes a folder the current one for the lifetime of this object.
class ScopedWorkingFolder {
 public:
  explicit ScopedWorkingFolder(const std::filesystem::path& folder) { std::filesystem::current_path(folder); }
  ~ScopedWorkingFolder() { std::filesystem::current_path(previous_); }
  ScopedWorkingFolder(const ScopedWorkingFolder&) = delete;

 private:
  const std::filesystem::path previous_ = std::filesystem::current_path();
};

}  // namespace platform
