#include "vantile/graph/scene/calendarscale.h"

#include <algorithm>
#include <initializer_list>

#include "hostapi/formats/datetime.h"
#include "vantile/graph/model/axis.h"

namespace vn::graph {
namespace {

// A scale that is longer than these is divided into years, months, days, hours, minutes and seconds respectively.
constexpr int maxDaysInMonthSteps = 1461;
constexpr int maxDaysInDaySteps = 122;
constexpr int maxDaysInHourSteps = 4;
constexpr int maxSecondsInMinuteSteps = 4 * vm::secondsPerHour;
constexpr int maxSecondsInSecondSteps = 4 * vm::secondsPerMinute;
constexpr int maxSecondsInMicrosecondSteps = 4;

constexpr int daysPerYear = 365;
constexpr double daysPerMonth = 30.5;
constexpr double maxRoundTo = 1e9;

struct CalendarStep {
  int unit;
  std::int64_t amount;
};

// A scale of more than `count` units has steps of this many units.
struct StepRule {
  int count;
  int step;
};

int stepByRules(std::int64_t count, std::initializer_list<StepRule> rules) {
  const auto* rule = std::ranges::find_if(rules, [&](const StepRule& candidate) { return count > candidate.count; });
  return rule == rules.end() ? 1 : rule->step;
}

// Returns 1, 2 or 5 times a power of ten.
std::int64_t decimalStep(std::int64_t count) {
  std::int64_t power = 1;
  while (power * 10 <= count) power *= 10;
  const int tenths = stepByRules((count * 10 + power - 1) / power, {{80, 20}, {40, 10}, {16, 5}, {0, 2}});
  return std::max<std::int64_t>(power * tenths / 10, 1);
}

std::int64_t secondsBetween(const VnDateTime& from, const VnDateTime& to) {
  return std::int64_t{vm::secondsPerDay} * vm::differenceInDays(to, from) + vm::differenceInSeconds(to, from);
}

CalendarStep automaticTimeStep(const VnDateTime& from, const VnDateTime& to) {
  const std::int64_t seconds = secondsBetween(from, to);
  if (seconds > maxSecondsInMinuteSteps)
    return {BGR_UNIT_HOURS, stepByRules((seconds - 1) / vm::secondsPerHour + 1, {{48, 12}, {32, 6}, {16, 4}, {8, 2}})};

  const auto sexagesimalStep = [](std::int64_t count) { return stepByRules(count, {{160, 30}, {40, 10}, {16, 5}, {8, 2}}); };
  if (seconds > maxSecondsInSecondSteps) return {BGR_UNIT_MINUTES, sexagesimalStep((seconds - 1) / vm::secondsPerMinute + 1)};
  if (seconds > maxSecondsInMicrosecondSteps) return {BGR_UNIT_SECONDS, sexagesimalStep(seconds)};
  return {BGR_UNIT_MICROSECONDS, decimalStep(seconds * vm::microsecondsPerSecond + to.microseconds - from.microseconds)};
}

CalendarStep automaticStep(int dataType, const VnDateTime& from, const VnDateTime& to) {
  const int days = vm::differenceInDays(to, from);
  if (days > maxDaysInMonthSteps) return {BGR_UNIT_YEARS, decimalStep((days - days / daysPerYear % 4 - 1) / daysPerYear + 1)};
  if (days > maxDaysInDaySteps) return {BGR_UNIT_MONTHS, stepByRules(1 + int((days - 1) / daysPerMonth), {{32, 6}, {16, 4}, {8, 2}})};
  if (days > maxDaysInHourSteps || dataType == BGR_DATA_DATE)
    return {BGR_UNIT_DAYS, stepByRules(days, {{56, 14}, {28, 7}, {16, 4}, {8, 2}})};
  return automaticTimeStep(from, to);
}

CalendarStep stepOf(const Axis& axis, const VnDateTime& from, const VnDateTime& to) {
  const bool isCalendarUnit = axis.roundToUnit >= BGR_UNIT_YEARS && axis.roundToUnit <= BGR_UNIT_MICROSECONDS;
  if (axis.roundTo > 0 && isCalendarUnit && isUnitOfDataType(axis.roundToUnit, axis.dataType))
    return {axis.roundToUnit, std::int64_t(std::clamp(axis.roundTo, 1.0, maxRoundTo))};
  return automaticStep(axis.dataType, from, to);
}

// Returns the beginning of the year, month, day, hour, minute or second in which a moment lies.
VnDateTime startOfUnit(VnDateTime moment, int unit) {
  if (unit <= BGR_UNIT_YEARS) moment.month = 0;
  if (unit <= BGR_UNIT_MONTHS) moment.day = 1;
  if (unit <= BGR_UNIT_DAYS && vn::hasTime(moment)) moment.hour = 0;
  if (unit <= BGR_UNIT_HOURS) moment.minute = 0;
  if (unit <= BGR_UNIT_MINUTES) moment.second = 0;
  if (unit <= BGR_UNIT_SECONDS) moment.microseconds = 0;
  return moment;
}

// Gives a bound exactly the parts that the values of a BgrDataType have. Returns nullopt if it lacks the date or time that is needed.
std::optional<VnDateTime> boundOfType(VnDateTime bound, int dataType) {
  if (dataType == BGR_DATA_TIME) {
    bound.year = vm::noDate;
    return vn::hasTime(bound) ? std::optional(bound) : std::nullopt;
  }
  if (!vn::hasDate(bound)) return std::nullopt;
  if (dataType == BGR_DATA_DATETIME && vn::hasTime(bound)) return bound;

  bound = startOfUnit(bound, BGR_UNIT_DAYS);
  bound.hour = dataType == BGR_DATA_DATE ? vm::noTime : 0;
  return bound;
}

VnDateTime snapEarliest(VnDateTime earliest, const CalendarStep& step) {
  if (step.unit > BGR_UNIT_DAYS) return earliest;
  earliest = startOfUnit(earliest, step.unit);
  if (step.unit == BGR_UNIT_MONTHS) earliest.month = std::uint8_t(earliest.month - earliest.month % step.amount);
  return earliest;
}

// Returns the count that must be a multiple of the step at the end of a scale. Hours are counted from the midnight at which the scale
// begins, minutes from its full hour and so on. The count never starts again, or a step such as 7 hours would move a fixed bound further
// at every paint.
std::int64_t unitCountAt(const VnDateTime& earliest, const VnDateTime& latest, int unit) {
  if (unit == BGR_UNIT_YEARS) return latest.year - earliest.year;
  if (unit == BGR_UNIT_MONTHS) return vm::monthsPerYear * (latest.year - earliest.year) + latest.month - earliest.month;
  if (unit == BGR_UNIT_DAYS) return vm::differenceInDays(latest, earliest);

  const std::int64_t seconds = secondsBetween(startOfUnit(earliest, unit - 1), latest);
  if (unit == BGR_UNIT_HOURS) return seconds / vm::secondsPerHour;
  if (unit == BGR_UNIT_MINUTES) return seconds / vm::secondsPerMinute;
  return unit == BGR_UNIT_SECONDS ? seconds : seconds * vm::microsecondsPerSecond + latest.microseconds;
}

// The bound only moves forward, so that no value is cut off. It stays where it is at the end of the calendar.
VnDateTime snapLatest(const VnDateTime& earliest, const VnDateTime& latest, const CalendarStep& step) {
  std::optional<VnDateTime> snapped = startOfUnit(latest, step.unit);
  if (compareValues(*snapped, latest) < 0) snapped = advanceDateTime(*snapped, step.unit, 1);
  if (!snapped) return latest;

  const std::int64_t excess = unitCountAt(earliest, *snapped, step.unit) % step.amount;
  return excess > 0 ? advanceDateTime(*snapped, step.unit, step.amount - excess).value_or(*snapped) : *snapped;
}

int daysInMonthOf(const VnDateTime& date) {
  int days = vm::maxDaysPerMonth;
  while (days > date.day && !vm::makeDateTime(date.year + VN_BASE_YEAR, date.month + 1, days)) days--;
  return days;
}

}  // namespace

std::optional<CalendarScale> scaleCalendar(const Axis& axis, const ValueRange& data) {
  const bool isFixed = !axis.autoScale && axis.earliest && axis.latest;
  auto earliest = boundOfType(isFixed ? *axis.earliest : startOfUnit(data.low.dateTime(), BGR_UNIT_DAYS), axis.dataType);
  auto latest = boundOfType(isFixed ? *axis.latest : data.high.dateTime(), axis.dataType);
  if (!earliest || !latest) return std::nullopt;

  if (compareValues(*earliest, *latest) >= 0) {
    const CalendarStep extra = axis.dataType == BGR_DATA_TIME ? CalendarStep{BGR_UNIT_HOURS, 12} : CalendarStep{BGR_UNIT_MONTHS, 6};
    latest = advanceDateTime(*earliest, extra.unit, extra.amount).value_or(*earliest);
  }

  const CalendarStep step = stepOf(axis, *earliest, *latest);
  earliest = snapEarliest(*earliest, step);
  return CalendarScale{*earliest, snapLatest(*earliest, *latest, step), step.unit, step.amount};
}

double calendarDistance(const VnDateTime& from, const VnDateTime& to, int unit) {
  if (unit <= BGR_UNIT_DAYS && !vn::hasDate(to)) return 0;
  if (unit == BGR_UNIT_YEARS) return vm::differenceInDays(to, from);
  if (unit == BGR_UNIT_MONTHS)
    return vm::monthsPerYear * (to.year - from.year) + to.month - from.month + double(to.day - 1) / daysInMonthOf(to);
  return double(secondsBetween(from, to)) + (double(to.microseconds) - from.microseconds) / vm::microsecondsPerSecond;
}

}  // namespace vn::graph
