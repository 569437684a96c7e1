#include "hostapi/entrylibrary.h"

#include <unistd.h>

#include "mbcs/mbcs.h"
#include "platform/files/file.h"
#include "platform/files/paths.h"

namespace vm {

namespace fs = std::filesystem;

namespace {

bool isEntryName(std::string_view name) {
  return !name.empty() && name[0] != '.' && name.find('\0') == name.npos && mbcs::findFirstOf(name, "/\\:") == mbcs::npos;
}

std::vector<std::string> namesIn(const fs::path& folder) {
  std::vector<std::string> names;
  std::error_code ignored;
  for (fs::directory_iterator file(folder.empty() ? "." : folder, ignored), end; file != end; file.increment(ignored))
    names.push_back(platform::fromPath(file->path().filename()));
  std::sort(names.begin(), names.end());
  return names;
}

// The name as it is written there; the given one when there is none.
fs::path inFolder(const fs::path& folder, std::string_view name) {
  const fs::path exact = folder / platform::toPath(name);
  std::error_code ignored;
  if (fs::exists(exact, ignored)) return exact;
  for (const std::string& other : namesIn(folder)) {
    if (mbcs::compareNoCase(other, name) == 0) return folder / platform::toPath(other);
  }
  return exact;
}

}  // namespace

std::optional<EntryLibrary> EntryLibrary::open(std::string_view name, bool write) {
  const fs::path written = platform::toPath(name);
  const fs::path folder = inFolder(written.parent_path(), platform::fromPath(written.filename()));
  std::error_code ignored;
  if (name.empty() || !fs::is_directory(folder, ignored) || access(folder.c_str(), write ? R_OK | W_OK : R_OK) != 0) return std::nullopt;
  return EntryLibrary(folder);
}

bool EntryLibrary::contains(std::string_view entry) const {
  std::error_code ignored;
  return isEntryName(entry) && fs::is_regular_file(inFolder(folder_, entry), ignored);
}

std::optional<std::string> EntryLibrary::read(std::string_view entry) const {
  if (!contains(entry)) return std::nullopt;
  return platform::readFile(platform::fromPath(inFolder(folder_, entry)));
}

bool EntryLibrary::write(std::string_view entry, std::string_view bytes) {
  if (!isEntryName(entry)) return false;
  platform::FileWriter writer(platform::fromPath(inFolder(folder_, entry)));
  return writer.write(bytes) && writer.commit();
}

std::vector<std::string> EntryLibrary::entryNames() const {
  std::vector<std::string> names = namesIn(folder_);
  std::erase_if(names, [this](const std::string& name) { return !contains(name); });
  return names;
}

std::optional<EntryLibrary> findLibraryWithEntry(std::span<const std::string> libraries, std::string_view entry) {
  for (const std::string& name : libraries) {
    if (auto library = EntryLibrary::open(name); library && library->contains(entry)) return library;
  }
  return std::nullopt;
}

}  // namespace vm
