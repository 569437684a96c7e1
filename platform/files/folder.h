#pragma once
// Lists the contents of a folder for dialogs that let the user choose a file. Patterns may contain "*" and "?", and ignore case.

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct FolderEntry {
  std::filesystem::path name{};
  bool isFolder = false;
};

struct FolderListing {
  // The path of the folder, with the reason if it cannot be listed.
  std::string title{};

  // The parent, the folders, and then the matching files, in the order of their names. Hidden entries are left out.
  std::vector<FolderEntry> entries{};
};

FolderListing readFolder(const std::filesystem::path& folder, const std::vector<std::string>& patterns);

bool hasWildcards(std::string_view name);

// By tradition "*.*" also matches the names without an extension.
bool matchesAnyPattern(const std::filesystem::path& name, const std::vector<std::string>& patterns);

bool isExistingFolder(const std::filesystem::path& path);
bool isExistingFile(const std::filesystem::path& path);

}  // namespace platform
