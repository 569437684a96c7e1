#include "hostapi/scripting/conversion.h"

#include <cmath>
#include <limits>
#include <variant>

#include "hostapi/database/dbnumber.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"

namespace vm {

namespace {

bool isTextType(HostType type) { return type == HostType::text || type == HostType::character; }

bool isDateOrTimeType(HostType type) { return type == HostType::date || type == HostType::time || type == HostType::dateTime; }

template <class Integer>
std::optional<Integer> truncatedTo(std::optional<double> number) {
  using Limits = std::numeric_limits<Integer>;
  const bool fits = number && *number > double(Limits::min()) - 1 && *number < double(Limits::max()) + 1;
  return fits ? std::optional(Integer(*number)) : std::nullopt;
}

template <class Integer>
DbValue integerOrNull(double number) {
  const std::optional<Integer> integer = truncatedTo<Integer>(number);
  return integer ? DbValue(std::int64_t(*integer)) : DbValue();
}

DbValue numberOfType(double number, HostType type) {
  switch (type) {
    case HostType::real:
    case HostType::number:
      return number;
    case HostType::decimal:
      if (const auto decimal = Decimal::parse(formatNumberLiteral(number))) return *decimal;
      return {};
    case HostType::int16:
      return integerOrNull<std::int16_t>(number);
    case HostType::uint16:
      return integerOrNull<std::uint16_t>(number);
    case HostType::uint32:
      return integerOrNull<std::uint32_t>(number);
    default:
      return integerOrNull<std::int32_t>(number);
  }
}

}  // namespace

bool isNumberType(HostType type) {
  return (type >= HostType::int16 && type <= HostType::decimal) || type == HostType::uint16 || type == HostType::uint32 ||
         type >= HostType::enumeration;
}

bool isAssignable(HostType variable, HostType value) {
  if (isNumberType(value)) return isNumberType(variable);
  if (isDateOrTimeType(value)) return isDateOrTimeType(variable);
  return variable == value;
}

void assignToVariable(HostValue& variable, HostValue value) {
  const std::optional<double> number = Conversion<double>::read(value);
  variable = {variable.type, number ? numberOfType(*number, variable.type) : std::move(value.value)};
}

std::optional<double> Conversion<double>::read(const HostValue& value) {
  if (!isNumberType(value.type)) return std::nullopt;

  const std::optional<double> number = numberOf(value.value);
  return number && std::isfinite(*number) ? number : std::nullopt;
}

std::optional<int> Conversion<int>::read(const HostValue& value) { return truncatedTo<int>(Conversion<double>::read(value)); }

std::optional<bool> Conversion<bool>::read(const HostValue& value) {
  if (const auto* flag = std::get_if<std::int64_t>(&value.value); flag && value.type == HostType::boolean) return *flag != 0;

  const std::optional<int> number = Conversion<int>::read(value);
  return number ? std::optional(*number != 0) : std::nullopt;
}

std::optional<std::string> Conversion<std::string>::read(const HostValue& value) {
  const auto* const text = std::get_if<std::string>(&value.value);
  return text && isTextType(value.type) ? std::optional(*text) : std::nullopt;
}

std::optional<Blob> Conversion<Blob>::read(const HostValue& value) {
  const auto* const bytes = std::get_if<std::string>(&value.value);
  return bytes && value.type == HostType::blob ? std::optional(Blob{*bytes}) : std::nullopt;
}

std::optional<VnDateTime> Conversion<VnDateTime>::read(const HostValue& value) {
  const auto* const moment = std::get_if<VnDateTime>(&value.value);
  return moment && isValidDateTime(*moment) ? std::optional(*moment) : std::nullopt;
}

std::optional<WindowHandle> Conversion<WindowHandle>::read(const HostValue& value) {
  const std::intptr_t id = value.object ? value.object->window : truncatedTo<std::uint32_t>(Conversion<double>::read(value)).value_or(0);
  return id ? std::optional(WindowHandle{id}) : std::nullopt;
}

std::optional<VmTransaction*> Conversion<VmTransaction*>::read(const HostValue& value) {
  if (!value.object || value.object->kind != VMO_TRANSACTION || !value.object->held) return std::nullopt;
  return static_cast<VmTransaction*>(value.object->held);
}

}  // namespace vm
