#include "vantile/rows/store/row.h"

#include <cstdint>
#include <string>
#include <variant>

namespace vn {

Cell cellOf(const DbValue& value) {
  if (const auto* integer = std::get_if<std::int64_t>(&value)) return double(*integer);
  if (const auto* number = std::get_if<double>(&value)) return *number;
  if (const auto* decimal = std::get_if<Decimal>(&value)) return *decimal;
  if (const auto* dateTime = std::get_if<VnDateTime>(&value)) return *dateTime;
  if (const auto* text = std::get_if<std::string>(&value)) return Cell::text(*text);
  return {};
}

bool cellsEqual(const Cell& a, const Cell& b, VnValueType type) {
  if (a.isNull() || b.isNull()) return a.isNull() == b.isNull();
  switch (type) {
    case VnValueType::character:
    case VnValueType::timestamp:
      return a.text() == b.text();
    case VnValueType::decimal:
      return a.decimal() == b.decimal();
    case VnValueType::date:
      return compareDate(a.dateTime(), b.dateTime()) == 0;
    case VnValueType::time:
      return compareTime(a.dateTime(), b.dateTime()) == 0;
    case VnValueType::dateTime:
      return compareDateTime(a.dateTime(), b.dateTime()) == 0;
    default:
      return a.number() == b.number();
  }
}

}  // namespace vn
