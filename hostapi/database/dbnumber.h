#pragma once
// Reads the numbers among the values that come from or go to a database.

#include <cstdint>
#include <optional>
#include <variant>

#include "hostapi/database/dbblock.h"

namespace vm {

// Returns the value of any kind of number, or nullopt for any other value.
inline std::optional<double> numberOf(const DbValue& value) {
  if (const auto* const integer = std::get_if<std::int64_t>(&value)) return double(*integer);
  if (const auto* const number = std::get_if<double>(&value)) return *number;
  if (const auto* const decimal = std::get_if<Decimal>(&value)) return decimal->toDouble();
  return std::nullopt;
}

}  // namespace vm
