#include "hostapi/entrylibrary.h"

#include <unistd.h>

#include <algorithm>
#include <system_error>
#include <vector>

#include "mbcs/mbcs.h"
#include "platform/files/file.h"
#include "platform/files/paths.h"

namespace vm {

namespace fs = std::filesystem;

namespace {

// Entry names come from definitions, so they must not be able to reach files outside the library.
bool isEntryName(std::string_view name) {
  return !name.empty() && name[0] != '.' && name.find('\0') == name.npos && mbcs::findFirstOf(name, "/\\:") == mbcs::npos;
}

std::vector<std::string> sortedFileNames(const fs::path& folder) {
  std::vector<std::string> names;
  std::error_code ignored;
  for (fs::directory_iterator file(folder.empty() ? "." : folder, ignored); file != fs::directory_iterator(); file.increment(ignored)) {
    names.push_back(platform::fromPath(file->path().filename()));
  }
  std::sort(names.begin(), names.end());
  return names;
}

// Returns the path of the file in the folder that has this name in any case. If there is none, the name is used as it is given.
fs::path findIgnoringCase(const fs::path& folder, std::string_view name) {
  const fs::path exact = folder / platform::toPath(name);
  std::error_code ignored;
  if (fs::exists(exact, ignored)) return exact;

  for (const std::string& other : sortedFileNames(folder)) {
    if (mbcs::compareNoCase(other, name) == 0) return folder / platform::toPath(other);
  }
  return exact;
}

}  // namespace

std::optional<EntryLibrary> EntryLibrary::open(std::string_view path, Access access) {
  const fs::path given = platform::toPath(path);
  const fs::path folder = findIgnoringCase(given.parent_path(), platform::fromPath(given.filename()));
  const int permissions = access == Access::readWrite ? R_OK | W_OK : R_OK;
  std::error_code ignored;
  if (path.empty() || !fs::is_directory(folder, ignored) || ::access(folder.c_str(), permissions) != 0) return std::nullopt;
  return EntryLibrary(folder);
}

bool EntryLibrary::contains(std::string_view entry) const {
  std::error_code ignored;
  return isEntryName(entry) && fs::is_regular_file(findIgnoringCase(folder_, entry), ignored);
}

std::optional<std::string> EntryLibrary::fileOf(std::string_view entry) const {
  if (!contains(entry)) return std::nullopt;
  return platform::fromPath(findIgnoringCase(folder_, entry));
}

std::optional<std::string> EntryLibrary::read(std::string_view entry) const {
  const std::optional<std::string> file = fileOf(entry);
  return file ? platform::readFile(*file) : std::nullopt;
}

bool EntryLibrary::write(std::string_view entry, std::string_view bytes) {
  if (!isEntryName(entry)) return false;
  platform::FileWriter writer(platform::fromPath(findIgnoringCase(folder_, entry)));
  return writer.write(bytes) && writer.commit();
}

std::optional<EntryLibrary> findLibraryWithEntry(std::span<const std::string> libraries, std::string_view entry) {
  for (const std::string& name : libraries) {
    if (auto library = EntryLibrary::open(name); library && library->contains(entry)) return library;
  }
  return std::nullopt;
}

std::string findFileOrEntry(std::string_view name, std::span<const std::string> libraries) {
  if (platform::fileVersion(name)) return std::string(name);
  const auto library = findLibraryWithEntry(libraries, name);
  return library ? library->fileOf(name).value_or("") : "";
}

}  // namespace vm
