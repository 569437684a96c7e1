#include "vantile/syntax/argumentreferences.h"

#include "hostapi/database/sqltext.h"
#include "mbcs/mbcs.h"

namespace vn {

namespace {

bool isHigh(char c) { return static_cast<unsigned char>(c) >= 128; }

std::size_t nameEnd(std::string_view sql, std::size_t at) {
  while (at < sql.size() && (isHigh(sql[at]) || mbcs::isAlnum(sql[at]) || sql[at] == '_' || sql[at] == '$')) at += mbcs::charSize(sql, at);
  return at;
}

}  // namespace

std::optional<std::vector<ArgumentReference>> argumentReferences(std::string_view sql, const std::vector<VnRetrieveArgument>& declared) {
  std::vector<ArgumentReference> references;
  for (std::size_t at = 0; at < sql.size();) {
    if (const std::size_t behind = vm::skipQuoted(sql, at); behind > at) {
      at = behind;
      continue;
    }
    const bool isReference = sql[at] == ':' && at + 1 < sql.size() && (isHigh(sql[at + 1]) || mbcs::isAlpha(sql[at + 1]));
    if (!isReference) {
      at += mbcs::charSize(sql, at);
      continue;
    }
    const std::size_t end = nameEnd(sql, at + 1);
    const std::string_view name = sql.substr(at + 1, end - at - 1);
    const auto argument =
        std::find_if(declared.begin(), declared.end(), [&](const VnRetrieveArgument& a) { return mbcs::compareNoCase(a.name, name) == 0; });
    if (argument == declared.end()) return std::nullopt;
    references.push_back({at, end, int(argument - declared.begin())});
    at = end;
  }
  return references;
}

}  // namespace vn
