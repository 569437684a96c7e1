#include "hostapi/formats/datetime.h"
#include "vantile/expr/operations/table.h"

namespace vn {

using namespace vm;

namespace {

Date parsed(Text text, DateKind kind) { return {parseDateTime(text, kind).value_or(nullDateTime)}; }
Date withoutTime(Date date) {
  date.hour = nullDateTime.hour;
  date.minute = date.second = 0;
  date.microseconds = 0;
  return date;
}
Date dateFrom(double year, double month, double day) {
  const auto isWithin = [](double x, int high) { return x >= 1 && x <= high; };
  if (!isWithin(year, 32000) || !isWithin(month, 12) || !isWithin(day, 31)) return {nullDateTime};
  return withoutTime({makeDateTime(int(year), int(month), int(day)).value_or(nullDateTime)});
}
Date together(const Date& date, const std::optional<Time>& time) {
  Date both = date;
  both.hour = both.minute = both.second = both.pad = 0;
  both.microseconds = 0;
  if (!time) return both;
  both.hour = time->hour, both.minute = time->minute, both.second = time->second;
  both.microseconds = time->microseconds;
  return both;
}
Date daysLater(const Date& date, double days) {
  if (!(std::fabs(days) < 4000000)) return {nullDateTime};  // beyond every year that there is
  return {addDays(date, int(days)).value_or(nullDateTime)};
}
Time secondsLater(const Time& time, double seconds) {
  const double sum = time.hour * 3600 + time.minute * 60 + time.second + std::trunc(seconds);
  if (!(sum >= 0 && sum < 86400)) return {nullDateTime};
  const int all = int(sum);
  Time later{nullDateTime};
  later.hour = std::uint8_t(all / 3600);
  later.minute = std::uint8_t(all % 3600 / 60);
  later.second = std::uint8_t(all % 60);
  return later;
}

constexpr OperationRow dateTable[] = {
    {"date", OpCode::dateFromText, [](Text text) -> Date { return parsed(text, DateKind::date); }},
    {"date", OpCode::dateFromDateTime, [](Date date) -> Date { return withoutTime(date); }},
    {"date", OpCode::dateFromNumbers, [](double year, double month, double day) -> Date { return dateFrom(year, month, day); }},
    {"datetime", OpCode::dateTimeFromText, [](Text text) -> Date { return parsed(text, DateKind::dateTime); }},
    {"datetime", OpCode::dateTimeFromDate, [](Date date, std::optional<Time> time) -> Date { return together(date, time); }},
    {"day", OpCode::day, [](Date date) -> double { return date.day; }},
    {"dayname", OpCode::dayName, [](Date date) -> std::string { return dayName(dayOfWeek(date)); }},
    {"daynumber", OpCode::dayNumber, [](Date date) -> double { return dayOfWeek(date) + 1; }},
    {"daysafter", OpCode::daysAfter, [](Date from, Date to) -> double { return differenceInDays(to, from); }},
    {"hour", OpCode::hour, [](TimeOfDay time) -> double { return time.hour; }},
    {"isdate", OpCode::isDate, [](Text text) -> bool { return parseDateTime(text, DateKind::date).has_value(); }},
    {"istime", OpCode::isTime, [](Text text) -> bool { return parseDateTime(text, DateKind::time).has_value(); }},
    {"minute", OpCode::minute, [](TimeOfDay time) -> double { return time.minute; }},
    {"month", OpCode::month, [](Date date) -> double { return date.month + 1; }},
    {"now", OpCode::now, [](Evaluation& at) -> Time { return {at.layout().now()}; }},
    {"relativedate", OpCode::relativeDate, [](Date date, double days) -> Date { return daysLater(date, days); }},
    {"relativetime", OpCode::relativeTime, [](Time time, double seconds) -> Time { return secondsLater(time, seconds); }},
    {"second", OpCode::second, [](TimeOfDay time) -> double { return time.second; }},
    {"secondsafter", OpCode::secondsAfter, [](Time from, Time to) -> double { return differenceInSeconds(to, from); }},
    {"time", OpCode::timeFromText, [](Text text) -> Time { return {parsed(text, DateKind::time)}; }},
    {"time", OpCode::timeFromDateTime, [](Lazy<Date> value, Evaluation& at) -> Time { return {value(at)}; }},
    {"today", OpCode::today, [](Evaluation& at) -> Date { return {at.layout().now()}; }},
    {"year", OpCode::year, [](Date date) -> double { return date.year + 1900; }},
};

}  // namespace

const OperationTable dateFunctions = dateTable;

}  // namespace vn
