#include "platform/sqlserver/values/dates.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <ctime>

#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

namespace chrono = std::chrono;

constexpr chrono::sys_days epoch = chrono::year(1900) / 1 / 1;

constexpr std::string_view monthNames[] = {"January", "February", "March",     "April",   "May",      "June",
                                           "July",    "August",   "September", "October", "November", "December"};
constexpr std::string_view weekdayNames[] = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};

// The length of a part is given either in months or in ticks. A millisecond has neither.
struct DatePartInfo {
  DatePart part;
  std::array<std::string_view, 3> names;
  int months = 0;
  std::int64_t ticks = 0;
};

// The rows are in the order of the enumeration.
constexpr DatePartInfo dateParts[] = {
    {.part = DatePart::year, .names = {"year", "yy", "yyyy"}, .months = 12},
    {.part = DatePart::quarter, .names = {"quarter", "qq", "q"}, .months = 3},
    {.part = DatePart::month, .names = {"month", "mm", "m"}, .months = 1},
    {.part = DatePart::dayOfYear, .names = {"dayofyear", "dy", "y"}, .ticks = ticksPerDay},
    {.part = DatePart::day, .names = {"day", "dd", "d"}, .ticks = ticksPerDay},
    {.part = DatePart::week, .names = {"week", "wk", "ww"}, .ticks = 7 * ticksPerDay},
    {.part = DatePart::weekday, .names = {"weekday", "dw"}, .ticks = ticksPerDay},
    {.part = DatePart::hour, .names = {"hour", "hh"}, .ticks = ticksPerHour},
    {.part = DatePart::minute, .names = {"minute", "mi", "n"}, .ticks = ticksPerMinute},
    {.part = DatePart::second, .names = {"second", "ss", "s"}, .ticks = ticksPerSecond},
    {.part = DatePart::millisecond, .names = {"millisecond", "ms"}},
};

std::int64_t floorDivide(std::int64_t dividend, std::int64_t divisor) { return dividend / divisor - (dividend % divisor < 0 ? 1 : 0); }

std::int64_t millisecondsToTicks(std::int64_t milliseconds) {
  return (milliseconds * ticksPerSecond + (milliseconds < 0 ? -500 : 500)) / 1000;
}

// Rounds, so that .997 stays .997.
std::int64_t ticksToMilliseconds(std::int64_t ticks) { return (ticks * 1000 + (ticks < 0 ? -1 : 1) * ticksPerSecond / 2) / ticksPerSecond; }

std::int64_t timeOfDay(std::int64_t ticks) { return ticks - dayNumber(ticks) * ticksPerDay; }
int daysSinceSunday(std::int64_t day) { return int(chrono::weekday(epoch + chrono::days(day)).c_encoding()); }
std::int64_t monthsSinceYearZero(const CivilTime& time) { return std::int64_t(time.year) * 12 + time.month - 1; }

std::int64_t addMonths(std::int64_t ticks, std::int64_t count) {
  const CivilTime start = toCivilTime(ticks);

  // A result that is far out of range is moved to just outside the range, where the calendar functions still work.
  const std::int64_t months = std::clamp<std::int64_t>(monthsSinceYearZero(start) + count, 0, (lastYear + 1) * 12);
  const int year = int(months / 12);
  const int month = int(months % 12) + 1;
  const int lastDay = int(unsigned((chrono::year(year) / month / chrono::last).day()));
  return toTicks({year, month, std::min(start.day, lastDay)}) + timeOfDay(ticks);
}

}  // namespace

CivilTime toCivilTime(std::int64_t ticks) {
  const chrono::year_month_day date{epoch + chrono::days(dayNumber(ticks))};
  const std::int64_t time = timeOfDay(ticks);
  return {.year = int(date.year()),
          .month = int(unsigned(date.month())),
          .day = int(unsigned(date.day())),
          .hour = int(time / ticksPerHour),
          .minute = int(time / ticksPerMinute % 60),
          .second = int(time / ticksPerSecond % 60),
          .millisecond = int(ticksToMilliseconds(time % ticksPerSecond))};
}

std::int64_t toTicks(const CivilTime& time) {
  const chrono::sys_days date = chrono::sys_days(chrono::year(time.year) / time.month / 1) + chrono::days(time.day - 1);
  return (date - epoch).count() * ticksPerDay + time.hour * ticksPerHour + time.minute * ticksPerMinute + time.second * ticksPerSecond +
         millisecondsToTicks(time.millisecond);
}

std::int64_t currentTicks() {
  const auto now = chrono::system_clock::now();
  const std::time_t seconds = chrono::system_clock::to_time_t(now);
  std::tm local{};
  localtime_r(&seconds, &local);

  const int secondWithoutLeap = std::min(local.tm_sec, 59);
  const auto milliseconds = chrono::duration_cast<chrono::milliseconds>(now - chrono::floor<chrono::seconds>(now)).count();
  return toTicks({local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, secondWithoutLeap}) +
         milliseconds * ticksPerSecond / 1000;
}

std::int64_t dayNumber(std::int64_t ticks) { return floorDivide(ticks, ticksPerDay); }

std::string_view monthName(int month) { return monthNames[month - 1]; }

std::optional<DatePart> parseDatePart(std::string_view name) {
  for (const DatePartInfo& info : dateParts) {
    for (const std::string_view candidate : info.names) {
      if (!candidate.empty() && sameName(candidate, name)) return info.part;
    }
  }
  return std::nullopt;
}

std::string_view datePartName(DatePart part) { return dateParts[int(part)].names[0]; }

int datePartValue(std::int64_t ticks, DatePart part) {
  const CivilTime time = toCivilTime(ticks);
  const auto newYearsDay = [&] { return dayNumber(toTicks({time.year, 1, 1})); };
  const auto daysSinceNewYear = [&] { return int(dayNumber(ticks) - newYearsDay()); };

  switch (part) {
    case DatePart::year:
      return time.year;
    case DatePart::quarter:
      return (time.month + 2) / 3;
    case DatePart::month:
      return time.month;
    case DatePart::dayOfYear:
      return daysSinceNewYear() + 1;
    case DatePart::day:
      return time.day;
    case DatePart::week:
      return (daysSinceNewYear() + daysSinceSunday(newYearsDay())) / 7 + 1;
    case DatePart::weekday:
      return daysSinceSunday(dayNumber(ticks)) + 1;
    case DatePart::hour:
      return time.hour;
    case DatePart::minute:
      return time.minute;
    case DatePart::second:
      return time.second;
    case DatePart::millisecond:
      break;
  }
  return time.millisecond;
}

std::string datePartText(std::int64_t ticks, DatePart part) {
  const int value = datePartValue(ticks, part);
  if (part == DatePart::month) return std::string(monthName(value));
  if (part == DatePart::weekday) return std::string(weekdayNames[value - 1]);
  return std::to_string(value);
}

std::int64_t addToDate(std::int64_t ticks, DatePart part, std::int32_t count) {
  const DatePartInfo& info = dateParts[int(part)];
  if (info.months != 0) return addMonths(ticks, std::int64_t(count) * info.months);
  return ticks + (part == DatePart::millisecond ? millisecondsToTicks(count) : count * info.ticks);
}

std::int64_t dateDifference(std::int64_t from, std::int64_t to, DatePart part) {
  const DatePartInfo& info = dateParts[int(part)];
  if (info.months != 0) return monthsSinceYearZero(toCivilTime(to)) / info.months - monthsSinceYearZero(toCivilTime(from)) / info.months;
  if (part == DatePart::millisecond) return ticksToMilliseconds(to - from);

  // Weeks begin on Sunday, one day before the weekday of the epoch.
  const std::int64_t offset = part == DatePart::week ? ticksPerDay : 0;
  return floorDivide(to + offset, info.ticks) - floorDivide(from + offset, info.ticks);
}

}  // namespace platform::sqlserver
