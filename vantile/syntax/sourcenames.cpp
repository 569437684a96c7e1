#include "vantile/syntax/sourcenames.h"

#include "mbcs/mbcs.h"
#include "vantile/record/objects.h"

namespace vn {

namespace {

constexpr std::size_t maxNameSize = 40;

bool isSourceName(std::string_view name) {
  if (name.empty() || name.size() > maxNameSize) return false;
  for (std::size_t at = 0; at < name.size(); at += mbcs::charSize(name, at)) {
    const bool isHigh = static_cast<unsigned char>(name[at]) >= 128;
    const bool isLead = mbcs::byteType(name, at) == mbcs::leadByte;
    if (isLead ? at + 1 == name.size()
               : !isHigh && !mbcs::isAlpha(name[at]) && (at == 0 || !(mbcs::isAlnum(name[at]) || name[at] == '_' || name[at] == '$')))
      return false;
  }
  const std::string word = mbcs::lower(name);
  return word != "column" && word != "vantile" && word != "data";
}

}  // namespace

const VnCrosstab* crosstabOf(const VnInstance& vantile) {
  if (!vantile.foreground) return nullptr;
  for (const auto& object : vantile.foreground->objects)
    if (const auto* crosstab = cast<VnCrosstab>(object.get())) return crosstab;
  return nullptr;
}

std::vector<std::string> crosstabSourceNames(const VnInstance& vantile) {
  const VnCrosstab* crosstab = crosstabOf(vantile);
  std::vector<std::string> names;
  std::string_view rest = crosstab ? std::string_view(crosstab->sourceNames) : std::string_view();
  while (!rest.empty()) {
    const std::size_t end = std::min(mbcs::find(rest, ','), rest.size());
    const std::string_view name = rest.substr(0, end);
    const auto isSame = [&](const std::string& other) { return mbcs::lower(other) == mbcs::lower(name); };
    if (!isSourceName(name) || std::any_of(names.begin(), names.end(), isSame)) return {};
    names.emplace_back(name);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
  }
  return names;
}

}  // namespace vn
