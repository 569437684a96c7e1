#include "platform/files/paths.h"

#include "platform/text/codepage.h"

namespace platform {
namespace {

using std::filesystem::path;

// The same name with other letter case, folder by folder; the first in the order of bytes when there are several.
path inAnyCase(const path& name) {
  const CodePage& page = CodePage::active();
  path found = name.root_path();
  for (const path& part : name.relative_path()) {
    std::error_code ignored;
    if (std::filesystem::exists(found / part, ignored)) {
      found /= part;
      continue;
    }
    path best;
    for (std::filesystem::directory_iterator entry(found.empty() ? "." : found, ignored), end; entry != end; entry.increment(ignored)) {
      const path other = entry->path().filename();
      if (page.compareNoCase(fromPath(other), fromPath(part)) == 0 && (best.empty() || other < best)) best = other;
    }
    if (best.empty()) return {};
    found /= best;
  }
  return found;
}

}  // namespace

path toPath(std::string_view name) {
  const CodePage& page = CodePage::active();
  if (name.size() > 1 && name[1] == ':' && name[0] > 0 && page.isCharAlpha(static_cast<unsigned char>(name[0]))) name.remove_prefix(2);
  std::string utf8 = page.toUtf8(name);
  std::replace(utf8.begin(), utf8.end(), '\\', '/');
  return utf8;
}

std::string fromPath(const path& path) { return CodePage::active().fromUtf8(path.native()); }

std::optional<std::string> findFile(std::string_view name, std::span<const std::string> searchPath) {
  if (name.empty()) return {};
  std::vector<path> places = {toPath(name)};
  for (const std::string& folder : searchPath) places.push_back(toPath(folder) / toPath(name));

  const auto isFile = [](const path& place) {
    std::error_code ignored;
    return std::filesystem::is_regular_file(place, ignored);
  };
  auto found = std::find_if(places.begin(), places.end(), isFile);
  if (found == places.end()) {
    std::transform(places.begin(), places.end(), places.begin(), inAnyCase);
    found = std::find_if(places.begin(), places.end(), isFile);
  }
  if (found == places.end()) return {};
  return fromPath(std::filesystem::absolute(*found).lexically_normal());
}

}  // namespace platform
