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
    {"date", 160, [](Text text) -> Date { return parsed(text, DateKind::date); }},
    {"date", 176, [](Date date) -> Date { return withoutTime(date); }},
    {"date", 177, [](double year, double month, double day) -> Date { return dateFrom(year, month, day); }},
    {"datetime", 161, [](Text text) -> Date { return parsed(text, DateKind::dateTime); }},
    {"datetime", 179, [](Date date, std::optional<Time> time) -> Date { return together(date, time); }},
    {"day", 124, [](Date date) -> double { return date.day; }},
    {"dayname", 127, [](Date date) -> std::string { return dayName(dayOfWeek(date)); }},
    {"daynumber", 125, [](Date date) -> double { return dayOfWeek(date) + 1; }},
    {"daysafter", 126, [](Date from, Date to) -> double { return differenceInDays(to, from); }},
    {"hour", 132, [](TimeOfDay time) -> double { return time.hour; }},
    {"isdate", 154, [](Text text) -> bool { return parseDateTime(text, DateKind::date).has_value(); }},
    {"istime", 150, [](Text text) -> bool { return parseDateTime(text, DateKind::time).has_value(); }},
    {"minute", 133, [](TimeOfDay time) -> double { return time.minute; }},
    {"month", 128, [](Date date) -> double { return date.month + 1; }},
    {"now", 134, [](Evaluation& at) -> Time { return {at.layout().now()}; }},
    {"relativedate", 129, [](Date date, double days) -> Date { return daysLater(date, days); }},
    {"relativetime", 135, [](Time time, double seconds) -> Time { return secondsLater(time, seconds); }},
    {"second", 136, [](TimeOfDay time) -> double { return time.second; }},
    {"secondsafter", 137, [](Time from, Time to) -> double { return differenceInSeconds(to, from); }},
    {"time", 162, [](Text text) -> Time { return {parsed(text, DateKind::time)}; }},
    {"time", 178, [](Lazy<Date> value, Evaluation& at) -> Time { return {value(at)}; }},
    {"today", 130, [](Evaluation& at) -> Date { return {at.layout().now()}; }},
    {"year", 131, [](Date date) -> double { return date.year + 1900; }},
};

}  // namespace

const OperationTable dateFunctions = dateTable;

}  // namespace vn
