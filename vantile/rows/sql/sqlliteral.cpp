#include "vantile/rows/sql/sqlliteral.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstddef>
#include <iterator>

#include "hostapi/database/sqltext.h"
#include "hostapi/formats/number.h"
#include "vantile/record/columns.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

// Writes a number like "3.0e+10": always with a decimal point, and without a leading zero in the exponent.
std::string scientificLiteral(double number) {
  char buffer[32];
  std::string text(buffer, std::to_chars(buffer, std::end(buffer), number, std::chars_format::scientific).ptr);
  if (text.find('.') == text.npos) text.insert(text.find('e'), ".0");
  if (const std::size_t exponentDigits = text.find('e') + 2; text[exponentDigits] == '0') text.erase(exponentDigits, 1);
  return text;
}

std::optional<std::string> numberLiteral(double number, VnValueType type) {
  if (!std::isfinite(number)) return std::nullopt;

  // A floating-point number beyond this would be read as an integer that overflows.
  constexpr double maxPlainNumber = 2147483647;
  const bool isIntegerType = type == VnValueType::long_ || type == VnValueType::ulong;
  if (!isIntegerType && std::abs(number) > maxPlainNumber) return scientificLiteral(number);

  // The server reads a literal without an exponent as a decimal, and rounds it once more when it converts that. Up to this many digits and
  // places the result is the same, because a double holds no greater power of ten exactly.
  constexpr std::size_t maxExactDigits = 15;
  constexpr std::size_t maxExactPlaces = 22;
  std::string text = vm::formatNumberLiteral(number);
  const std::size_t places = text.size() - std::min(text.find('.'), text.size());
  return vm::significantDigits(text).size() <= maxExactDigits && places <= maxExactPlaces ? text : scientificLiteral(number);
}

std::optional<std::string> decimalLiteral(const Cell& value) {
  // A retrieved value that has too many digits for a Decimal is held as a double.
  const bool isExact = value.decimal().toDouble() == value.number();
  return isExact ? value.decimal().toString() : numberLiteral(value.number(), VnValueType::number);
}

// A timestamp is held as a text such as "0x00000000000007D1".
bool isHexadecimalLiteral(std::string_view text) {
  return text.size() > 2 && text.starts_with("0x") && text.find_first_not_of("0123456789abcdefABCDEF", 2) == text.npos;
}

// Every byte from '@' on counts, because it may belong to a double-byte character.
bool mayBelongToWord(char byte) {
  return static_cast<unsigned char>(byte) >= '@' || (byte >= '0' && byte <= '9') || byte == '.' || byte == '#' || byte == '$';
}

bool wouldMerge(char last, char first) {
  if (last == '\'') return first == '\'';
  if (last == '-') return first == '-';
  if (last == '/') return first == '*';
  // A minus sign could continue the exponent of a number.
  return mayBelongToWord(last) && (mayBelongToWord(first) || (first == '-' && (last == 'e' || last == 'E')));
}

}  // namespace

std::string stringLiteral(std::string_view text) { return "'" + vm::quoteLiteral(text) + "'"; }

std::optional<std::string> sqlLiteral(const Cell& value, VnColumnType type, const Transaction& database) {
  if (value.isNull()) return "NULL";
  switch (type.type) {
    case VnValueType::number:
    case VnValueType::real:
    case VnValueType::long_:
    case VnValueType::ulong:
      return numberLiteral(value.number(), type.type);
    case VnValueType::decimal:
      return decimalLiteral(value);
    case VnValueType::dateTime:
    case VnValueType::date:
    case VnValueType::time:
      return database.dateTimeLiteral(restrictToType(type.type, value.dateTime()));
    case VnValueType::timestamp:
      return isHexadecimalLiteral(value.text()) ? std::string(value.text()) : stringLiteral(value.text());
    default:
      return stringLiteral(value.text());
  }
}

void appendSqlTokens(std::string& sql, std::string_view tokens) {
  if (!sql.empty() && !tokens.empty() && wouldMerge(sql.back(), tokens.front())) sql += ' ';
  sql += tokens;
}

}  // namespace vn
