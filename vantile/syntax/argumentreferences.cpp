#include "vantile/syntax/argumentreferences.h"

#include <algorithm>

#include "hostapi/database/sqltext.h"
#include "mbcs/mbcs.h"

namespace vn {

namespace {

bool startsArgumentName(char c) { return static_cast<unsigned char>(c) >= 0x80 || mbcs::isAlpha(c); }
bool continuesArgumentName(char c) { return startsArgumentName(c) || mbcs::isAlnum(c) || c == '_' || c == '$'; }

// Returns the name of the argument that is referred to at this offset, or an empty text if there is no reference.
std::string_view argumentNameAt(std::string_view sql, std::size_t offset) {
  const std::size_t begin = offset + 1;
  if (sql[offset] != ':' || begin == sql.size() || !startsArgumentName(sql[begin])) return {};

  std::size_t end = begin;
  while (end < sql.size() && continuesArgumentName(sql[end])) end += mbcs::charSize(sql, end);
  return sql.substr(begin, end - begin);
}

}  // namespace

std::optional<std::vector<ArgumentReference>> argumentReferences(std::string_view sql, const std::vector<VnRetrieveArgument>& declared) {
  std::vector<ArgumentReference> references;
  std::size_t offset = 0;
  while (offset < sql.size()) {
    if (const std::size_t quotedEnd = vm::skipQuoted(sql, offset); quotedEnd > offset) {
      offset = quotedEnd;
      continue;
    }

    const std::string_view name = argumentNameAt(sql, offset);
    if (name.empty()) {
      offset += mbcs::charSize(sql, offset);
      continue;
    }

    const auto hasName = [&](const VnRetrieveArgument& argument) { return mbcs::compareNoCase(argument.name, name) == 0; };
    const auto argument = std::ranges::find_if(declared, hasName);
    if (argument == declared.end()) return std::nullopt;

    const std::size_t end = offset + 1 + name.size();
    references.push_back({offset, end, int(argument - declared.begin())});
    offset = end;
  }
  return references;
}

bool declaresAllArguments(const VnTable& table, const std::vector<VnRetrieveArgument>& declared) {
  return argumentReferences(table.retrieve, declared) && argumentReferences(table.procedure, declared);
}

}  // namespace vn
