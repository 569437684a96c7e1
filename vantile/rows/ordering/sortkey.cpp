#include "vantile/rows/ordering/sortkey.h"

#include <bit>
#include <cmath>
#include <cstddef>
#include <cstdint>

#include "hostapi/formats/arithmetic.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/exactnumber.h"
#include "vantile/record/columns.h"

namespace vn {

namespace {

// The first byte of a key. A time without a date sorts before every date.
enum KeyMarker : char { nullMarker = 0, valueMarker = 1, timeOnlyMarker = 1, dateMarker = 2 };

using WideUnits = unsigned __int128;

std::uint16_t reverseBytes(std::uint16_t value) { return __builtin_bswap16(value); }
std::uint32_t reverseBytes(std::uint32_t value) { return __builtin_bswap32(value); }
std::uint64_t reverseBytes(std::uint64_t value) { return __builtin_bswap64(value); }
WideUnits reverseBytes(WideUnits value) {
  return WideUnits(reverseBytes(std::uint64_t(value))) << 64 | reverseBytes(std::uint64_t(value >> 64));
}

template <class Unsigned>
void appendBigEndian(std::string& bytes, Unsigned value) {
  const Unsigned bigEndian = reverseBytes(value);
  bytes.append(reinterpret_cast<const char*>(&bigEndian), sizeof bigEndian);
}

// The bits of a double order like an unsigned integer once the sign bit of a positive number is set and a negative number is inverted.
void appendDouble(std::string& bytes, double value) {
  constexpr std::uint64_t signBit = std::uint64_t(1) << 63;
  constexpr std::uint64_t greatest = ~std::uint64_t(0);
  if (std::isnan(value)) return appendBigEndian(bytes, greatest);

  // Adding zero turns -0 into 0.
  const auto bits = std::bit_cast<std::uint64_t>(value + 0.0);
  appendBigEndian(bytes, bits & signBit ? ~bits : bits | signBit);
}

// Returns the units that the decimal has with 18 places. Negative numbers have the two's complement.
WideUnits wideUnitsOf(const Decimal& decimal) {
  constexpr int commonScale = 18;
  WideUnits units = WideUnits(decimal.units);
  for (int scale = decimal.scale; scale < commonScale; scale++) units *= 10;
  return units;
}

// Decimals with many digits can round to the same double, so their exact value follows it as a tie-breaker.
void appendExactDecimal(std::string& bytes, const Decimal& decimal) {
  constexpr WideUnits signBit = WideUnits(1) << 127;
  appendBigEndian(bytes, wideUnitsOf(decimal) ^ signBit);
}

void appendDatePart(std::string& bytes, const VnDateTime& value) {
  constexpr int yearBias = 0x8000;
  appendBigEndian(bytes, std::uint16_t(value.year + yearBias));
  bytes += char(value.month);
  bytes += char(value.day);
}

// If the value has no time, only its hour is defined.
void appendTimePart(std::string& bytes, const VnDateTime& value) {
  const bool isDefined = hasTime(value);
  bytes += char(value.hour);
  bytes += isDefined ? char(value.minute) : '\0';
  bytes += isDefined ? char(value.second) : '\0';
  appendBigEndian(bytes, isDefined ? std::uint32_t(value.microseconds) : 0);
}

void appendTextKey(std::string& bytes, std::string_view text) {
  bytes += isNull(text) ? nullMarker : valueMarker;
  if (!isNull(text)) mbcs::appendSortKey(bytes, text);
}

// Numbers that are equal in comparisons have the same key.
void appendNumberKey(std::string& bytes, double number) {
  bytes += isNull(number) ? nullMarker : valueMarker;
  if (!isNull(number)) appendDouble(bytes, vm::roundTo15Digits(number));
}

void appendExactNumberKey(std::string& bytes, const Cell& number) {
  appendNumberKey(bytes, number.number());
  if (number.isDecimal()) appendExactDecimal(bytes, number.decimal());
}

void appendDateTimeKey(std::string& bytes, const VnDateTime& value) {
  if (hasDate(value)) {
    bytes += dateMarker;
    appendDatePart(bytes, value);
    appendTimePart(bytes, value);
  } else if (hasTime(value)) {
    bytes += timeOnlyMarker;
    appendTimePart(bytes, value);
  } else {
    bytes += nullMarker;
  }
}

void appendCellKey(std::string& bytes, const Cell& cell, ResultType resultType, VnValueType columnType) {
  switch (resultType) {
    case ResultType::text:
      return appendTextKey(bytes, cell.text());
    case ResultType::number:
      appendNumberKey(bytes, cell.number());
      if (columnType == VnValueType::decimal && !cell.isNull()) appendExactDecimal(bytes, cell.decimal());
      return;
    default:
      return appendDateTimeKey(bytes, cell.dateTime());
  }
}

void appendExpressionKey(std::string& bytes, const Expression& expression, Evaluation& evaluation) {
  switch (expression.type()) {
    case ResultType::text:
      return appendTextKey(bytes, expression.text(evaluation));
    case ResultType::number:
      return appendExactNumberKey(bytes, exactNumber(expression, evaluation));
    case ResultType::boolean:
      return appendNumberKey(bytes, double(expression.boolean(evaluation)));
    default:
      return appendDateTimeKey(bytes, expression.dateTime(evaluation));
  }
}

void invertFrom(std::string& bytes, std::size_t start) {
  for (std::size_t i = start; i < bytes.size(); i++) bytes[i] = char(~bytes[i]);
}

// Nulls come first in both directions, except in plain columns of these types.
bool sortsNullsLastWhenDescending(VnValueType type) {
  return type == VnValueType::long_ || type == VnValueType::ulong || type == VnValueType::real;
}

}  // namespace

int plainColumnNumber(const Expression* expression) {
  const bool isPlain = expression && expression->kind() == NodeKind::column && !expression->readsOriginal && expression->rowOffset == 0;
  return isPlain ? expression->index : 0;
}

std::vector<SortKey> sortKeysOf(const VnSortList& list) {
  std::vector<SortKey> keys;
  for (const VnSortKey& key : list.keys)
    if (key.expression && key.expression->expression) keys.push_back({key.expression->expression, key.descending});
  return keys;
}

void appendSortKey(std::string& bytes, const SortKey& key, Evaluation& evaluation) {
  if (key.column) {
    const Cell* cells = evaluation.rows().cells(evaluation.row());
    return appendSortKey(bytes, key, cells ? cells[key.column] : Cell(), columnAt(evaluation.vantile(), key.column)->type.type);
  }

  const std::size_t marker = bytes.size();
  appendExpressionKey(bytes, *key.value, evaluation);
  if (key.descending) invertFrom(bytes, marker + 1);
}

void appendSortKey(std::string& bytes, const SortKey& key, const Cell& cell, VnValueType type) {
  const std::size_t marker = bytes.size();
  appendCellKey(bytes, cell, key.value->type(), type);
  if (key.descending) invertFrom(bytes, sortsNullsLastWhenDescending(type) ? marker : marker + 1);
}

}  // namespace vn
