#include "platform/files/paths.h"

#include <algorithm>
#include <system_error>
#include <vector>

#include "platform/text/codepage.h"

namespace platform {
namespace {

using std::filesystem::path;

// Returns the entry of `folder` that equals `name` ignoring case, or an empty path. Of several such entries the first in byte order is
// chosen, so that the result does not depend on the order of the directory.
path findEntryIgnoringCase(const path& folder, const path& name) {
  std::error_code ignored;
  if (std::filesystem::exists(folder / name, ignored)) return name;

  path best;
  const std::filesystem::directory_iterator end;
  for (std::filesystem::directory_iterator entry(folder.empty() ? "." : folder, ignored); entry != end; entry.increment(ignored)) {
    const path candidate = entry->path().filename();
    const bool matches = CodePage::active().compareNoCase(fromPath(candidate), fromPath(name)) == 0;
    if (matches && (best.empty() || candidate < best)) best = candidate;
  }
  return best;
}

// Returns the existing path whose components equal those of `wanted` ignoring case, or an empty path.
path resolveIgnoringCase(const path& wanted) {
  path resolved = wanted.root_path();
  for (const path& component : wanted.relative_path()) {
    const path entry = findEntryIgnoringCase(resolved, component);
    if (entry.empty()) return {};
    resolved /= entry;
  }
  return resolved;
}

bool isRegularFile(const path& file) {
  std::error_code ignored;
  return std::filesystem::is_regular_file(file, ignored);
}

bool isLatinLetter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }

bool startsWithDriveLetter(std::string_view name) { return name.size() > 1 && name[1] == ':' && isLatinLetter(name[0]); }

}  // namespace

bool endsWithExtension(const path& path) {
  const std::string extension = path.extension();
  const auto canBeLetter = [](char c) { return isLatinLetter(c) || static_cast<unsigned char>(c) >= 0x80; };
  return extension.size() > 1 && std::ranges::all_of(extension.substr(1), canBeLetter);
}

path toPath(std::string_view name) {
  if (startsWithDriveLetter(name)) name.remove_prefix(2);

  // Backslashes are replaced after the conversion, because a trail byte can have the same value.
  std::string utf8 = CodePage::active().toUtf8(name);
  std::ranges::replace(utf8, '\\', '/');
  return utf8;
}

std::string fromPath(const path& path) { return CodePage::active().fromUtf8(path.native()); }

std::optional<std::string> nameOfPath(const path& wanted) {
  std::error_code ignored;
  for (const path& way : {wanted, wanted.lexically_relative(std::filesystem::current_path(ignored))}) {
    const std::string name = fromPath(way);
    if (!name.empty() && toPath(name) == way) return name;
  }
  return std::nullopt;
}

std::optional<std::string> findFile(std::string_view name, std::span<const std::string> searchPath) {
  if (name.empty()) return std::nullopt;

  std::vector<path> candidates = {toPath(name)};
  for (const std::string& folder : searchPath) candidates.push_back(toPath(folder) / toPath(name));

  auto found = std::ranges::find_if(candidates, isRegularFile);
  if (found == candidates.end()) {
    for (path& candidate : candidates) candidate = resolveIgnoringCase(candidate);
    found = std::ranges::find_if(candidates, isRegularFile);
  }

  if (found == candidates.end()) return std::nullopt;
  return nameOfPath(std::filesystem::absolute(*found).lexically_normal());
}

}  // namespace platform
