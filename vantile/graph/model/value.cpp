#include "vantile/graph/model/value.h"

#include <algorithm>
#include <cmath>

#include "hostapi/formats/arithmetic.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/compare.h"
#include "vantile/expr/exactnumber.h"

namespace vn::graph {

namespace {

// The hour up to which a time without a date may be advanced.
constexpr int maxHourOfTime = 128;

// No calendar step is this long, and multiplying it by the length of an hour cannot overflow.
constexpr std::int64_t maxCalendarSteps = 1'000'000'000;

constexpr std::int64_t microsecondsPerMinute = std::int64_t{vm::microsecondsPerSecond} * vm::secondsPerMinute;
constexpr std::int64_t microsecondsPerHour = microsecondsPerMinute * vm::minutesPerHour;

template <class T>
int compareOrdered(const T& a, const T& b) {
  return a < b ? -1 : b < a;
}

// Dates with and without a time of day are one kind.
int kindOf(const Value& value) {
  const int type = dataTypeOf(value);
  return type == BGR_DATA_DATE ? int{BGR_DATA_DATETIME} : type;
}

int compareCommonParts(const VnDateTime& a, const VnDateTime& b) {
  if (hasDate(a) && hasDate(b))
    if (const int order = compareDate(a, b)) return order;
  return hasTime(a) && hasTime(b) ? compareTime(a, b) : 0;
}

int compareNumbers(const Cell& a, const Cell& b) {
  const int order = compareOrdered(vm::roundTo15Digits(a.number()), vm::roundTo15Digits(b.number()));
  return order == 0 ? compareLastDigits(a, b) : order;
}

std::optional<VnDateTime> parseDateOrTime(std::string_view text) {
  if (mbcs::find(text, ':') != mbcs::npos)
    if (const auto value = vm::parseDateTime(vm::UserText(text), vm::DateKind::dateTime)) return value;
  if (const auto value = vm::parseDateTime(vm::UserText(text), vm::DateKind::time)) return value;
  return vm::parseDateTime(vm::UserText(text), vm::DateKind::date);
}

std::optional<Value> dateTimeFromHost(VnDateTime value, vm::HostType type) {
  if (type == vm::HostType::date) value.hour = nullDateTime.hour;
  if (type == vm::HostType::time) value.year = nullDateTime.year;
  if (!vm::isValidDateTime(value)) return std::nullopt;
  return toValue(Cell(value));
}

std::optional<VnDateTime> advanceMonths(VnDateTime value, std::int64_t amount) {
  const std::int64_t months = (VN_BASE_YEAR + value.year) * vm::monthsPerYear + value.month + amount;
  const std::int64_t year = months / vm::monthsPerYear;
  if (year > vm::maxYear) return std::nullopt;

  value.year = std::int16_t(year - VN_BASE_YEAR);
  value.month = std::uint8_t(months % vm::monthsPerYear);
  while (value.day > 1 && !vm::makeDateTime(int(year), value.month + 1, value.day)) value.day--;
  return value;
}

std::optional<VnDateTime> advanceTime(VnDateTime value, std::int64_t microseconds) {
  const std::int64_t seconds = value.hour * vm::secondsPerHour + value.minute * vm::secondsPerMinute + value.second;
  const std::int64_t total = seconds * vm::microsecondsPerSecond + value.microseconds + microseconds;
  const std::int64_t hours = total / microsecondsPerHour;
  value.microseconds = std::uint32_t(total % vm::microsecondsPerSecond);
  value.second = std::uint8_t(total / vm::microsecondsPerSecond % vm::secondsPerMinute);
  value.minute = std::uint8_t(total / microsecondsPerMinute % vm::minutesPerHour);

  if (hasDate(value)) {
    value.hour = std::uint8_t(hours % vm::hoursPerDay);
    return vm::addDays(value, int(hours / vm::hoursPerDay));
  }
  if (hours > maxHourOfTime) return std::nullopt;
  value.hour = std::uint8_t(hours);
  return value;
}

}  // namespace

int dataTypeOf(const Value& value) {
  if (std::holds_alternative<std::string>(value)) return BGR_DATA_TEXT;
  if (std::holds_alternative<double>(value) || std::holds_alternative<Decimal>(value)) return BGR_DATA_NUMBER;

  const auto* dateTime = std::get_if<VnDateTime>(&value);
  if (!dateTime) return BGR_DATA_DEFAULT;
  if (hasDate(*dateTime) == hasTime(*dateTime)) return BGR_DATA_DATETIME;
  return hasDate(*dateTime) ? BGR_DATA_DATE : BGR_DATA_TIME;
}

int compareValues(const Value& a, const Value& b) {
  if (const int order = compareOrdered(kindOf(a), kindOf(b))) return order;
  if (const auto* text = std::get_if<std::string>(&a)) return std::clamp(text->compare(std::get<std::string>(b)), -1, 1);
  if (dataTypeOf(a) == BGR_DATA_NUMBER) return compareNumbers(toCell(a), toCell(b));
  if (const auto* dateTime = std::get_if<VnDateTime>(&a)) return compareCommonParts(*dateTime, std::get<VnDateTime>(b));
  return 0;
}

std::optional<Value> parseValue(std::string_view text, int dataType) {
  if (dataType == BGR_DATA_TEXT) return std::string(text);

  const std::optional<double> number = vm::parseNumber(vm::UserText(text));
  if (dataType == BGR_DATA_NUMBER) return number;

  // A bare number is not taken for an hour.
  return number ? std::nullopt : parseDateOrTime(text);
}

std::optional<Value> valueFromHost(const vm::HostValue& value) {
  using enum vm::HostType;
  if (value.isNull()) return Value{};
  if (value.object || value.isList || value.type == boolean || value.type == blob || value.type == enumeration) return std::nullopt;

  if (const auto* string = std::get_if<std::string>(&value.value)) return *string;
  if (const auto* moment = std::get_if<VnDateTime>(&value.value)) return dateTimeFromHost(*moment, value.type);
  if (const auto* integer = std::get_if<std::int64_t>(&value.value)) return double(*integer);
  if (const auto* exact = std::get_if<Decimal>(&value.value)) return exact->toDouble();
  return toValue(toCell(std::get<double>(value.value)));
}

Cell toCell(const Value& value) {
  if (const auto* number = std::get_if<double>(&value)) return std::isfinite(*number) ? Cell(*number) : Cell();
  if (const auto* decimal = std::get_if<Decimal>(&value)) return *decimal;
  if (const auto* dateTime = std::get_if<VnDateTime>(&value)) return Cell(*dateTime);
  return {};
}

Value toValue(const Cell& cell) {
  if (cell.isNull()) return {};
  if (hasMoreDigitsThanDouble(cell)) return cell.decimal();
  if (const double number = cell.number(); !vn::isNull(number)) return number;
  if (const std::string_view text = cell.text(); !vn::isNull(text)) return std::string(text);
  return cell.dateTime();
}

std::optional<VnDateTime> advanceDateTime(VnDateTime value, int unit, std::int64_t amount) {
  const bool hasPart = unit <= BGR_UNIT_DAYS ? hasDate(value) : hasTime(value);
  const std::int64_t maxAmount = unit == BGR_UNIT_MICROSECONDS ? maxCalendarSteps * microsecondsPerMinute : maxCalendarSteps;
  if (!hasPart || amount < 0 || amount > maxAmount) return std::nullopt;

  switch (unit) {
    case BGR_UNIT_YEARS:
      return advanceMonths(value, amount * vm::monthsPerYear);
    case BGR_UNIT_MONTHS:
      return advanceMonths(value, amount);
    case BGR_UNIT_DAYS:
      return vm::addDays(value, int(amount));
    case BGR_UNIT_HOURS:
      return advanceTime(value, amount * microsecondsPerHour);
    case BGR_UNIT_MINUTES:
      return advanceTime(value, amount * microsecondsPerMinute);
    case BGR_UNIT_SECONDS:
      return advanceTime(value, amount * vm::microsecondsPerSecond);
    case BGR_UNIT_MICROSECONDS:
      return advanceTime(value, amount);
    default:
      return std::nullopt;
  }
}

}  // namespace vn::graph
