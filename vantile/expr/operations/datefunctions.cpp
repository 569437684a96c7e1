// The functions for dates and times.

#include <cmath>
#include <cstdint>
#include <optional>
#include <string>

#include "hostapi/formats/datetime.h"
#include "vantile/expr/operations/table.h"

namespace vn {

using namespace vm;

namespace {

Date parseOrNull(Text text, DateKind kind) { return {parseDateTime(UserText(text), kind).value_or(nullDateTime)}; }

Date withTimeOf(Date date, const VnDateTime& time) {
  date.hour = time.hour;
  date.minute = time.minute;
  date.second = time.second;
  date.microseconds = time.microseconds;
  return date;
}

Date withoutTimePart(const Date& date) { return withTimeOf(date, nullDateTime); }

Date combineDateAndTime(const Date& date, const std::optional<Time>& time) {
  constexpr Time midnight{};
  return withTimeOf(date, time.value_or(midnight));
}

// Fractions are cut off, but 12.5 is no month and 31.5 no day.
Date makeDate(double year, double month, double day) {
  if (month > monthsPerYear || day > maxDaysPerMonth) return {nullDateTime};
  return withoutTimePart({makeDateTime(toInt(year), toInt(month), toInt(day)).value_or(nullDateTime)});
}

Date relativeDate(const Date& date, double days) {
  if (std::isnan(days)) return {nullDateTime};
  return {addDays(date, toInt(days)).value_or(nullDateTime)};
}

// The result is null if it falls on another day. Fractions of a second are dropped.
Time relativeTime(const Time& time, double seconds) {
  const double sum = time.hour * secondsPerHour + time.minute * secondsPerMinute + time.second + std::trunc(seconds);
  const bool isSameDay = sum >= 0 && sum < secondsPerDay;
  if (!isSameDay) return {nullDateTime};

  const int sinceMidnight = int(sum);
  Time result{nullDateTime};
  result.hour = std::uint8_t(sinceMidnight / secondsPerHour);
  result.minute = std::uint8_t(sinceMidnight % secondsPerHour / secondsPerMinute);
  result.second = std::uint8_t(sinceMidnight % secondsPerMinute);
  return result;
}

constexpr OperationRow dateTable[] = {
    {"date", OpCode::dateFromText, [](Text text) -> Date { return parseOrNull(text, DateKind::date); }},
    {"date", OpCode::dateFromDateTime, [](Date date) -> Date { return withoutTimePart(date); }},
    {"date", OpCode::dateFromNumbers, [](double year, double month, double day) -> Date { return makeDate(year, month, day); }},
    {"datetime", OpCode::dateTimeFromText, [](Text text) -> Date { return parseOrNull(text, DateKind::dateTime); }},
    {"datetime", OpCode::dateTimeFromDate, [](Date date, std::optional<Time> time) -> Date { return combineDateAndTime(date, time); }},
    {"day", OpCode::day, [](Date date) -> double { return date.day; }},
    {"dayname", OpCode::dayName, [](Date date) -> std::string { return dayName(dayOfWeek(date)); }},
    {"daynumber", OpCode::dayNumber, [](Date date) -> double { return dayOfWeek(date) + 1; }},
    {"daysafter", OpCode::daysAfter, [](Date from, Date to) -> double { return differenceInDays(to, from); }},
    {"hour", OpCode::hour, [](TimeOfDay time) -> double { return time.hour; }},
    {"isdate", OpCode::isDate, [](Text text) -> bool { return parseDateTime(UserText(text), DateKind::date).has_value(); }},
    {"istime", OpCode::isTime, [](Text text) -> bool { return parseDateTime(UserText(text), DateKind::time).has_value(); }},
    {"minute", OpCode::minute, [](TimeOfDay time) -> double { return time.minute; }},
    {"month", OpCode::month, [](Date date) -> double { return date.month + 1; }},
    {"now", OpCode::now, Reads::clock, [](Evaluation& eval) -> Time { return {eval.layout().now()}; }},
    {"relativedate", OpCode::relativeDate, [](Date date, double days) -> Date { return relativeDate(date, days); }},
    {"relativetime", OpCode::relativeTime, [](Time time, double seconds) -> Time { return relativeTime(time, seconds); }},
    {"second", OpCode::second, [](TimeOfDay time) -> double { return time.second; }},
    {"secondsafter", OpCode::secondsAfter, [](Time from, Time to) -> double { return differenceInSeconds(to, from); }},
    {"time", OpCode::timeFromText, [](Text text) -> Time { return {parseOrNull(text, DateKind::time)}; }},
    {"time", OpCode::timeFromDateTime, [](Lazy<Date> value, Evaluation& eval) -> Time { return {value(eval)}; }},
    {"today", OpCode::today, Reads::clock, [](Evaluation& eval) -> Date { return {eval.layout().now()}; }},
    {"year", OpCode::year, [](Date date) -> double { return date.year + VN_BASE_YEAR; }},
};

}  // namespace

const OperationTable dateFunctions = dateTable;

}  // namespace vn
