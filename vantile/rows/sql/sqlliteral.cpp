#include "vantile/rows/sql/sqlliteral.h"

#include <cmath>

#include "hostapi/database/sqlnumber.h"
#include "hostapi/database/sqltext.h"
#include "vantile/record/columns.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

std::optional<std::string> numberLiteral(double number, VnValueType type) {
  // A floating-point number beyond this would be read as an integer that overflows.
  constexpr double maxPlainNumber = 2147483647;
  const bool isIntegerType = type == VnValueType::long_ || type == VnValueType::ulong;
  const bool needsExponent = !isIntegerType && std::isfinite(number) && std::abs(number) > maxPlainNumber;
  return needsExponent ? vm::scientificLiteral(number) : vm::numberLiteral(number);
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
