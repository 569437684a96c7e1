#include "vantile/rows/row.h"

namespace vn {

Cell cellOf(const DbValue& value) {
  if (const auto* whole = std::get_if<std::int64_t>(&value)) return double(*whole);
  if (const auto* number = std::get_if<double>(&value)) return *number;
  if (const auto* exact = std::get_if<Decimal>(&value)) return *exact;
  if (const auto* moment = std::get_if<VnDateTime>(&value)) return *moment;
  if (const auto* text = std::get_if<std::string>(&value)) return Cell::text(*text);
  return {};
}

}  // namespace vn
