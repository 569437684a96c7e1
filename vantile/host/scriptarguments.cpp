#include "vantile/host/scriptarguments.h"

#include <algorithm>
#include <charconv>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

namespace vn {

namespace {

using vm::HostType;
using vm::HostValue;

// No argument is declared with this type.
constexpr int refusedType = 0;

// Returns nullopt if the value is no number, or a double that has too many digits.
std::optional<vm::Decimal> exactDecimalOf(const HostValue& value) {
  if (const auto* decimal = std::get_if<vm::Decimal>(&value.value)) return *decimal;
  if (const auto* integer = std::get_if<std::int64_t>(&value.value)) return vm::Decimal{*integer};

  const auto* const number = std::get_if<double>(&value.value);
  if (!number) return std::nullopt;
  char digits[32];
  return vm::Decimal::parse(std::string_view(digits, std::to_chars(digits, std::end(digits), *number).ptr));
}

int argumentTypeOf(const HostValue& value) {
  if (value.object || value.isList || value.type == HostType::blob) return refusedType;
  if (std::holds_alternative<std::string>(value.value)) return VNT_CHAR;
  if (std::holds_alternative<double>(value.value)) return VNT_NUMBER;
  if (!std::holds_alternative<VnDateTime>(value.value)) return VNT_DECIMAL;
  if (value.type == HostType::date) return VNT_DATE;
  return value.type == HostType::time ? VNT_TIME : VNT_DATETIME;
}

// Returns nullopt if the value is no number, or one whose digits a double cannot hold.
std::optional<double> exactDoubleOf(const HostValue& value) {
  if (const auto* number = std::get_if<double>(&value.value)) return *number;

  constexpr std::uint64_t smallestWith16Digits = 1'000'000'000'000'000;
  const std::optional<vm::Decimal> decimal = exactDecimalOf(value);
  return decimal && decimal->magnitude() < smallestWith16Digits ? std::optional(decimal->toDouble()) : std::nullopt;
}

// Values of different types can be passed together only if they are numbers, and one type holds them all.
int typeOfMixedValues(std::span<const HostValue> values) {
  if (std::ranges::all_of(values, [](const HostValue& each) { return each.isNull() || exactDecimalOf(each); })) return VNT_DECIMAL;
  if (std::ranges::all_of(values, [](const HostValue& each) { return each.isNull() || exactDoubleOf(each); })) return VNT_NUMBER;
  return refusedType;
}

// Returns nullopt if all values are null.
std::optional<int> commonTypeOf(std::span<const HostValue> values) {
  std::optional<int> common;
  for (const HostValue& value : values) {
    if (value.isNull()) continue;
    if (!common) common = argumentTypeOf(value);
    if (*common != argumentTypeOf(value)) return typeOfMixedValues(values);
  }
  return common;
}

}  // namespace

ScriptArguments::ScriptArguments(std::span<const HostValue> values, std::span<const VnRetrieveArgument> declared) {
  for (std::size_t i = 0; i < values.size(); i++) add(values[i], i < declared.size() ? &declared[i] : nullptr);
}

void ScriptArguments::add(const HostValue& value, const VnRetrieveArgument* declared) {
  const std::span<const HostValue> elements = value.isList ? std::span<const HostValue>(value.list) : std::span(&value, 1);
  const int type = commonTypeOf(elements).value_or(declared ? int(declared->type) : refusedType);

  std::vector<const void*>& addresses = addresses_.emplace_back();
  for (const HostValue& element : elements) addresses.push_back(addressOf(element, type));

  const bool isList = value.isList || (value.isNull() && declared && declared->isList);
  arguments_.push_back({type, isList ? int(elements.size()) : int(VN_SINGLE_VALUE), addresses.data()});
}

const void* ScriptArguments::addressOf(const HostValue& value, int type) {
  if (value.isNull() || type == refusedType) return nullptr;
  if (type == VNT_CHAR) return std::get<std::string>(value.value).c_str();
  if (type == VNT_NUMBER) return &numbers_.emplace_back(*exactDoubleOf(value));
  if (type == VNT_DECIMAL) return decimals_.emplace_back(exactDecimalOf(value)->toBytes()).data();
  return &std::get<VnDateTime>(value.value);
}

}  // namespace vn
