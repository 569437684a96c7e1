#include "vantile/rows/store/row.h"

namespace vn {

Cell cellOf(const DbValue& value) {
  if (const auto* whole = std::get_if<std::int64_t>(&value)) return double(*whole);
  if (const auto* number = std::get_if<double>(&value)) return *number;
  if (const auto* exact = std::get_if<Decimal>(&value)) return *exact;
  if (const auto* moment = std::get_if<VnDateTime>(&value)) return *moment;
  if (const auto* text = std::get_if<std::string>(&value)) return Cell::text(*text);
  return {};
}

bool cellsEqual(const Cell& a, const Cell& b, VnValueType type) {
  if (a.isNull() || b.isNull()) return a.isNull() == b.isNull();
  if (type == VnValueType::character || type == VnValueType::timestamp) return a.text() == b.text();
  if (type == VnValueType::decimal) return a.decimal() == b.decimal();
  if (type == VnValueType::date) return compareDate(a.dateTime(), b.dateTime()) == 0;
  if (type == VnValueType::time) return compareTime(a.dateTime(), b.dateTime()) == 0;
  if (type == VnValueType::dateTime) return compareDateTime(a.dateTime(), b.dateTime()) == 0;
  return a.number() == b.number();
}

}  // namespace vn
