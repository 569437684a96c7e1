#include "vantile/host/methodbinding.h"

#include <cmath>
#include <variant>

namespace vn {

template <>
std::optional<long> fromHostValue(HostValue& value) {
  if (const auto* integer = std::get_if<std::int64_t>(&value.value)) return long(*integer);
  if (const auto* decimal = std::get_if<vm::Decimal>(&value.value)) return long(decimal->toDouble());

  // Converting a larger number, or NaN, to long would be undefined.
  constexpr double maxMagnitude = 9e18;
  const auto* number = std::get_if<double>(&value.value);
  if (number && std::abs(*number) < maxMagnitude) return long(*number);
  return std::nullopt;
}

template <>
std::optional<bool> fromHostValue(HostValue& value) {
  const auto number = fromHostValue<long>(value);
  if (!number) return std::nullopt;
  return *number != 0;
}

template <>
std::optional<std::string> fromHostValue(HostValue& value) {
  const auto* const text = std::get_if<std::string>(&value.value);
  if (!text) return std::nullopt;
  return *text;
}

template <>
std::optional<HostValue*> fromHostValue(HostValue& value) {
  return &value;
}

}  // namespace vn
