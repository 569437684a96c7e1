#include "vantile/syntax/sourcenames.h"

#include <algorithm>
#include <cstddef>

#include "mbcs/mbcs.h"

namespace vn {

namespace {

constexpr std::size_t maxSourceNameSize = 40;

// A name starts with a letter and continues with letters, digits, "_" and "$". Every character outside ASCII counts as a letter.
bool isSourceName(std::string_view name) {
  if (name.empty() || name.size() > maxSourceNameSize) return false;

  for (std::size_t offset = 0; offset < name.size(); offset += mbcs::charSize(name, offset)) {
    const bool isHalfCharacter = mbcs::byteType(name, offset) == mbcs::leadByte && offset + 1 == name.size();
    if (isHalfCharacter) return false;

    const char c = name[offset];
    const bool isLetter = static_cast<unsigned char>(c) >= 0x80 || mbcs::isAlpha(c);
    const bool mayFollowLetter = mbcs::isAlnum(c) || c == '_' || c == '$';
    if (!isLetter && (offset == 0 || !mayFollowLetter)) return false;
  }

  const std::string lowerName = mbcs::lower(name);
  return lowerName != "column" && lowerName != "vantile" && lowerName != "data";
}

}  // namespace

std::vector<std::string> parseSourceNames(std::string_view list) {
  std::vector<std::string> names;
  while (!list.empty()) {
    const std::string_view name = list.substr(0, mbcs::find(list, ','));
    const auto isSameName = [&](const std::string& other) { return mbcs::lower(other) == mbcs::lower(name); };
    if (!isSourceName(name) || std::ranges::any_of(names, isSameName)) return {};
    names.emplace_back(name);

    // Blanks are allowed after a comma, but not before it.
    list.remove_prefix(std::min(name.size() + 1, list.size()));
    list.remove_prefix(std::min(list.find_first_not_of(' '), list.size()));
  }
  return names;
}

const VnCrosstab* crosstabOf(const VnInstance& vantile) {
  if (!vantile.foreground) return nullptr;

  for (const auto& object : vantile.foreground->objects)
    if (const auto* crosstab = cast<VnCrosstab>(object.get())) return crosstab;
  return nullptr;
}

}  // namespace vn
