#include "vantile/rows/retrievearguments.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <span>
#include <variant>

#include "hostapi/formats/datetime.h"
#include "vantile/record/columns.h"
#include "vantile/record/messages.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

// Invalid bytes give NaN, for which the argument is refused later.
DbValue copyDecimal(const void* bytes) {
  constexpr std::size_t size = 16;
  const auto decimal = vm::Decimal::fromBytes(std::span<const std::uint8_t, size>(static_cast<const std::uint8_t*>(bytes), size));
  return decimal ? DbValue(*decimal) : DbValue(std::numeric_limits<double>::quiet_NaN());
}

// A value of an unknown type is not read. The argument is refused later, because its type matches no declaration.
DbValue copyArgumentValue(const VnArgument& argument, int index) {
  const void* const value = argument.values ? argument.values[index] : nullptr;
  if (!value) return {};
  switch (argument.type) {
    case VNT_CHAR:
      return std::string(static_cast<const char*>(value));
    case VNT_NUMBER:
      return *static_cast<const double*>(value);
    case VNT_DECIMAL:
      return copyDecimal(value);
    case VNT_DATETIME:
    case VNT_DATE:
    case VNT_TIME:
      return restrictToType(VnValueType(argument.type), *static_cast<const VnDateTime*>(value));
    default:
      return {};
  }
}

bool matchesDeclaration(const RetrieveArgument& argument, const VnRetrieveArgument& declared) {
  const auto isUnusableDateTime = [&](const DbValue& value) {
    const auto* dateTime = std::get_if<VnDateTime>(&value);
    if (!dateTime) return false;
    const bool hasRequiredPart = argument.type == VnValueType::time ? hasTime(*dateTime) : hasDate(*dateTime);
    return !hasRequiredPart || !vm::isValidDateTime(*dateTime);
  };
  return argument.type == VnValueType(declared.type) && argument.isList == declared.isList &&
         std::ranges::none_of(argument.values, isUnusableDateTime);
}

bool isNonFiniteNumber(const DbValue& value) {
  const auto* number = std::get_if<double>(&value);
  return number && !std::isfinite(*number);
}

}  // namespace

RetrieveArguments toRetrieveArguments(const VnRetrieveArgs& source) {
  RetrieveArguments arguments;
  for (int i = 0; i < source.count; i++) {
    const VnArgument& given = source.arguments[i];
    RetrieveArgument& argument = arguments.emplace_back();
    argument.type = given.type == VNT_DECIMAL ? VnValueType::number : VnValueType(given.type);
    argument.isList = given.count >= 0;
    const int valueCount = argument.isList ? given.count : 1;
    for (int index = 0; index < valueCount; index++) argument.values.push_back(copyArgumentValue(given, index));
  }
  return arguments;
}

std::optional<std::string> checkRetrieveArguments(const RetrieveArguments& arguments, std::span<const VnRetrieveArgument> declared) {
  if (arguments.empty() && !declared.empty()) return message(Message::argumentNeedsValue, {declared[0].name});
  if (arguments.size() < declared.size()) return message(Message::wrongArgumentCount, {long(declared.size()), long(arguments.size())});

  for (std::size_t i = 0; i < declared.size(); i++) {
    const long number = long(i) + 1;
    if (!matchesDeclaration(arguments[i], declared[i])) return message(Message::wrongArgumentType, {number});
    if (std::ranges::any_of(arguments[i].values, isNonFiniteNumber)) return message(Message::argumentNotFinite, {number});
  }
  return std::nullopt;
}

}  // namespace vn
