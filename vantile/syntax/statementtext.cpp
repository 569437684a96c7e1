#include "vantile/syntax/statementtext.h"

#include <algorithm>

#include "hostapi/database/sqltext.h"
#include "hostapi/formats/number.h"

namespace vn {

ProcedureCall parseProcedureCall(std::string_view text) {
  std::size_t start = 0;
  for (const std::string_view keyword : {"exec", "execute"})
    if (vm::isKeywordAt(text, 0, keyword)) start = std::min(text.find_first_not_of(' ', keyword.size()), text.size());

  constexpr std::size_t maxDigits = 5;
  const std::string_view rest = text.substr(start);
  const std::size_t digits = std::min({rest.find_first_not_of("0123456789"), rest.size(), maxDigits});
  if (digits == 0) return {1, std::string(text)};

  const std::size_t callStart = std::min(rest.find_first_not_of(' ', digits), rest.size());
  return {vm::parseLeadingInteger(rest.substr(0, digits)), std::string(text.substr(0, start)) + std::string(rest.substr(callStart))};
}

bool isProcedureCall(std::string_view sql) {
  constexpr std::string_view keywords[] = {"exec", "execute", "use proc"};
  const std::string call = parseProcedureCall(sql).sql;
  const std::size_t start = call.find_first_not_of(" \t\r\n");
  return std::ranges::any_of(keywords, [&](std::string_view keyword) { return vm::isKeywordAt(call, start, keyword); });
}

std::string withoutLineBreaks(std::string sql) {
  if (sql.find("--") != sql.npos) return sql;
  for (std::size_t i = 1; i < sql.size(); i++)
    if (sql[i] == '\r' || sql[i] == '\n') sql[i] = ' ';
  return sql;
}

}  // namespace vn
