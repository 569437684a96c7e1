#pragma once
// Calendar arithmetic. A point in time is a number of ticks, 1/300 second each, since the start of 1 January 1900.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform::sqlserver {

constexpr std::int64_t minutesPerDay = 24 * 60;
constexpr std::int64_t ticksPerSecond = 300;
constexpr std::int64_t ticksPerMinute = 60 * ticksPerSecond;
constexpr std::int64_t ticksPerHour = 60 * ticksPerMinute;
constexpr std::int64_t ticksPerDay = 24 * ticksPerHour;

// The range of the datetime type.
constexpr int firstYear = 1753;
constexpr int lastYear = 9999;

// A date and time as a calendar and a clock show it.
struct CivilTime {
  int year = 1900;
  int month = 1;
  int day = 1;
  int hour = 0;
  int minute = 0;
  int second = 0;
  int millisecond = 0;
};

CivilTime toCivilTime(std::int64_t ticks);

// A day beyond the end of the month carries over into the next month. Milliseconds are rounded to the nearest tick.
std::int64_t toTicks(const CivilTime& time);

// The local time.
std::int64_t currentTicks();

// The number of days since 1 January 1900, which is negative for earlier dates.
std::int64_t dayNumber(std::int64_t ticks);

// The English name of a month from 1 to 12.
std::string_view monthName(int month);

// The first argument of datepart, datename, dateadd and datediff.
enum class DatePart { year, quarter, month, dayOfYear, day, week, weekday, hour, minute, second, millisecond };

// Accepts names and abbreviations, like "month", "mm" and "m".
std::optional<DatePart> parseDatePart(std::string_view name);

// The full name, like "month".
std::string_view datePartName(DatePart part);

// Weeks begin on Sunday, which is weekday 1.
int datePartValue(std::int64_t ticks, DatePart part);

// The name of the month or weekday, or the digits of any other part.
std::string datePartText(std::int64_t ticks, DatePart part);

// Adding months to a day that the resulting month lacks gives the last day of that month. The result may lie outside the datetime range.
std::int64_t addToDate(std::int64_t ticks, DatePart part, std::int32_t count);

// The number of boundaries of `part` between the two times: from 31 December to 1 January it is one year.
std::int64_t dateDifference(std::int64_t from, std::int64_t to, DatePart part);

}  // namespace platform::sqlserver
