#include "platform/files/folder.h"

#include <fnmatch.h>
#include <strings.h>

#include <algorithm>
#include <system_error>
#include <utility>

#include "platform/files/paths.h"

namespace platform {

namespace fs = std::filesystem;

bool hasWildcards(std::string_view name) { return name.find_first_of("*?") != std::string_view::npos; }

bool matchesAnyPattern(const fs::path& name, const std::vector<std::string>& patterns) {
  return std::ranges::any_of(patterns, [&](const std::string& pattern) {
    return pattern == "*.*" || fnmatch(toPath(pattern).c_str(), name.c_str(), FNM_CASEFOLD) == 0;
  });
}

bool isExistingFolder(const fs::path& path) {
  std::error_code error;
  return fs::is_directory(path, error);
}

bool isExistingFile(const fs::path& path) {
  std::error_code error;
  return fs::is_regular_file(path, error);
}

FolderListing readFolder(const fs::path& folder, const std::vector<std::string>& patterns) {
  std::vector<FolderEntry> entries;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error); !error && entry != fs::directory_iterator(); entry.increment(error)) {
    const fs::path name = entry->path().filename();
    const bool isFolder = isExistingFolder(entry->path());
    if (!name.native().starts_with('.') && (isFolder || matchesAnyPattern(name, patterns))) entries.push_back({name, isFolder});
  }

  std::ranges::sort(entries, [](const FolderEntry& a, const FolderEntry& b) {
    return a.isFolder != b.isFolder ? a.isFolder : strcasecmp(a.name.c_str(), b.name.c_str()) < 0;
  });
  if (folder.has_relative_path()) entries.insert(entries.begin(), {.name = "..", .isFolder = true});
  return {.title = fromPath(folder) + (error ? ": " + error.message() : ""), .entries = std::move(entries)};
}

}  // namespace platform
