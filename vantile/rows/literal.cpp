#include "vantile/rows/literal.h"

#include <charconv>

#include "hostapi/number.h"
#include "hostapi/sqltext.h"
#include "vantile/rows/result.h"

namespace vn {

namespace {

std::string quoted(std::string_view text) { return "'" + quoteLiteral(text) + "'"; }

std::string scientific(double number) {  // "3.0e+10"
  char buffer[32];
  const auto end = std::to_chars(buffer, std::end(buffer), number, std::chars_format::scientific).ptr;
  std::string text(buffer, end);
  if (text.find('.') == text.npos) text.insert(text.find('e'), ".0");
  if (const std::size_t digits = text.find('e') + 2; text[digits] == '0') text.erase(digits, 1);
  return text;
}

std::string numberLiteral(double number) {
  constexpr double mostInFull = 2147483647;
  return std::isfinite(number) && std::abs(number) > mostInFull ? scientific(number) : numberForSql(numberText(number));
}

bool isBinary(std::string_view text) {  // 0x00000000000007D1
  return text.size() > 2 && text.starts_with("0x") && text.find_first_not_of("0123456789abcdefABCDEF", 2) == text.npos;
}

struct NamePart {
  std::string_view text;  // without the quotes around it
  std::size_t end;        // of the part, quotes included
};
NamePart partAt(std::string_view name, std::size_t from) {
  const char closing = name[from] == '[' ? ']' : name[from] == '"' ? '"' : '\0';
  const std::size_t close = closing ? name.find(closing, from + 1) : name.npos;
  if (close != name.npos && (close + 1 == name.size() || name[close + 1] == '.'))
    return {name.substr(from + 1, close - from - 1), close + 1};
  const std::size_t end = std::min(name.find('.', from), name.size());
  return {name.substr(from, end - from), end};
}

}  // namespace

std::string sqlLiteral(const Cell& value, VnColumnType type, const Transaction& database) {
  if (value.isNull()) return "NULL";
  switch (type.type) {
    case VnValueType::number:
    case VnValueType::real:
    case VnValueType::long_:
    case VnValueType::ulong:
      return numberLiteral(value.number());
    case VnValueType::decimal:
      return value.decimal().text();
    case VnValueType::dateTime:
    case VnValueType::date:
    case VnValueType::time:
      return database.valueText(partFor(type.type, value.dateTime()));
    case VnValueType::timestamp:
      return isBinary(value.text()) ? std::string(value.text()) : quoted(value.text());
    default:
      return quoted(value.text());
  }
}

std::string sqlName(std::string_view name, const Transaction& database) {
  std::string text;
  for (std::size_t at = 0; at < name.size(); at++) {
    const NamePart part = partAt(name, at);
    if (!part.text.empty()) text += database.qualifyName(part.text);  // "master..users" leaves one out
    if (part.end < name.size()) text += '.';
    at = part.end;
  }
  return text;
}

std::string_view lastPart(std::string_view name) {
  std::size_t last = 0;
  for (std::size_t at = 0; at < name.size(); at++) {
    last = at;
    at = partAt(name, at).end;
  }
  return name.substr(last);
}

}  // namespace vn
