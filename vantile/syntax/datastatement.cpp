#include "vantile/syntax/datastatement.h"

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/decimal.h"
#include "hostapi/formats/isodate.h"
#include "hostapi/formats/number.h"
#include "hostapi/quoting.h"
#include "vantile/record/columns.h"
#include "vantile/record/datacolumn.h"

namespace vn {

namespace {

struct DateTimeLiteral {
  TokenKind token;
  vm::DateKind kind;

  // A datetime column accepts every kind of literal as well.
  VnValueType columnType;
};

constexpr DateTimeLiteral dateTimeLiterals[] = {
    {TokenKind::date, vm::DateKind::date, VnValueType::date},
    {TokenKind::time, vm::DateKind::time, VnValueType::time},
    {TokenKind::dateTime, vm::DateKind::dateTime, VnValueType::date},
};

constexpr double firstNumberBeyondDecimals = 1e18;
static_assert(Decimal::maxDigits == 18);

// Returns nullopt if the column is not numeric or cannot hold the number.
std::optional<DbValue> numberForColumn(std::string_view literal, const VnColumnType& column) {
  if (column.type == VnValueType::decimal) {
    if (const auto exact = Decimal::parse(literal)) return exact->rescaled(column.size).value_or(*exact);
  }

  const auto number = vm::parseNumber(vm::ProgramText(literal));
  if (!number) return std::nullopt;

  switch (column.type) {
    case VnValueType::number:
      return *number;
    case VnValueType::decimal:
      // Rows hold a number as a double if it is too large for a Decimal.
      if (std::abs(*number) < firstNumberBeyondDecimals) return std::nullopt;
      return *number;
    case VnValueType::real:
      if (std::abs(*number) > widenReal(FLT_MAX)) return std::nullopt;
      return widenReal(float(*number));
    case VnValueType::long_:
      return std::int64_t(std::clamp(*number, double(INT32_MIN), double(INT32_MAX)));
    case VnValueType::ulong:
      return std::int64_t(std::clamp(*number, 0.0, double(UINT32_MAX)));
    default:
      return std::nullopt;
  }
}

// Returns nullopt if there is no literal, or if it does not suit the column.
std::optional<DbValue> parseDataValue(Tokenizer& tokens, const VnColumnType& column) {
  if (tokens.take(TokenKind::word, "null")) return DbValue();

  if (const auto text = tokens.take(TokenKind::string)) {
    if (column.type != VnValueType::character) return std::nullopt;
    return std::string(text->text);
  }

  for (const DateTimeLiteral& literal : dateTimeLiterals) {
    const auto token = tokens.take(literal.token);
    if (!token) continue;

    const auto value = vm::parseDateTime(vm::ProgramText(token->text), literal.kind);
    if (!value || (column.type != literal.columnType && column.type != VnValueType::dateTime)) return std::nullopt;
    return *value;
  }

  std::string number = tokens.take(TokenKind::symbol, "-") ? "-" : "";
  auto digits = tokens.take(TokenKind::integer);
  if (!digits) digits = tokens.take(TokenKind::decimal);
  if (!digits) return std::nullopt;
  return numberForColumn(number.append(digits->text), column);
}

std::string numberLiteral(double number) {
  if (!std::isfinite(number)) return "null";

  // The shortest form would give 1e+06 for a million; whole numbers are easier to read with all their digits.
  constexpr double largestPlainNumber = 1e15;
  const bool isPlain = number == std::trunc(number) && std::abs(number) < largestPlainNumber;
  char text[32];
  const auto result =
      isPlain ? std::to_chars(text, std::end(text), number, std::chars_format::fixed) : std::to_chars(text, std::end(text), number);
  return {text, result.ptr};
}

std::string dateTimeLiteral(const VnDateTime& value, VnValueType type) {
  std::string date;
  if (type != VnValueType::time && hasDate(value)) date = vm::isoDateText(value);

  std::string time;
  if (type != VnValueType::date && hasTime(value)) time = vm::preciseTimeText(value.hour, value.minute, value.second, value.microseconds);

  if (date.empty() && time.empty()) return "null";
  return date + (date.empty() || time.empty() ? "" : " ") + time;
}

}  // namespace

bool parseDataRows(SyntaxContext& context) {
  VnTable* const table = context.vantile.table.get();
  if (!table) {
    context.explain("data must follow the table");
    return false;
  }

  // The rows get no place for computed columns, which finishDefinition removes from the table.
  std::vector<const VnColumn*> columns;
  for (const VnColumn& column : table->columns)
    if (!column.compute) columns.push_back(&column);

  table->data.clear();
  if (std::ranges::none_of(table->columns, isDataColumn)) return true;

  Tokenizer& tokens = context.tokens;
  for (std::size_t index = 0; tokens.peek().kind != TokenKind::closeParen; index = (index + 1) % columns.size()) {
    if (index == 0) table->data.emplace_back(columns.size());
    if (!isDataColumn(*columns[index])) continue;

    auto value = parseDataValue(tokens, columns[index]->type);
    if (!value) {
      const VnColumn& column = *columns[index];
      context.explain("column " + (column.name.empty() ? column.dbName : column.name) + " cannot have this value");
      return false;
    }

    table->data.back()[index] = std::move(*value);
    tokens.take(TokenKind::symbol, ",");
  }
  return true;
}

std::string dataLiteral(const Cell& item, VnValueType type) {
  if (item.isNull()) return "null";
  if (type == VnValueType::character) return vm::quoteWithTildes(item.text());
  if (item.isDecimal()) return item.decimal().toString();
  if (isNumericType(type)) return numberLiteral(item.number());
  if (isDateTimeType(type)) return dateTimeLiteral(item.dateTime(), type);
  return "null";
}

}  // namespace vn
