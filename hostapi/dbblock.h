#pragma once
// What a driver and its host hand to each other.

#include <cstdint>
#include <string>
#include <variant>

#include "hostapi/decimal.h"
#include "include/kqvm80.h"

using DbValue = std::variant<std::monostate, std::int64_t, double, vm::Decimal, VnDateTime,
                             std::string>;  // null, whole numbers, doubles, exact numbers, dates and times, text or bytes
