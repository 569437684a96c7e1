#include "vantile/rows/database/sqlliteral.h"

#include <charconv>

#include "hostapi/database/sqltext.h"
#include "hostapi/formats/number.h"
#include "vantile/rows/database/resultbinding.h"

namespace vn {

using namespace vm;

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
  return std::isfinite(number) && std::abs(number) > mostInFull ? scientific(number) : withDecimalPoint(formatGeneralNumber(number));
}

bool isBinary(std::string_view text) {  // 0x00000000000007D1
  return text.size() > 2 && text.starts_with("0x") && text.find_first_not_of("0123456789abcdefABCDEF", 2) == text.npos;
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
      return value.decimal().toString();
    case VnValueType::dateTime:
    case VnValueType::date:
    case VnValueType::time:
      return database.dateTimeLiteral(restrictToType(type.type, value.dateTime()));
    case VnValueType::timestamp:
      return isBinary(value.text()) ? std::string(value.text()) : quoted(value.text());
    default:
      return quoted(value.text());
  }
}

}  // namespace vn
