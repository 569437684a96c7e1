#include "platform/sqlserver/values/dates.h"

#include <chrono>
#include <ctime>

#include "platform/sqlserver/syntax/lexer.h"

namespace platform::sqlserver {
namespace {

using namespace std::chrono;

constexpr std::string_view monthNames[] = {"January", "February", "March",     "April",   "May",      "June",
                                           "July",    "August",   "September", "October", "November", "December"};
constexpr std::string_view dayNames[] = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
constexpr sys_days firstDay = sys_days(year(1900) / 1 / 1);

constexpr std::pair<std::string_view, std::string_view> partNames[] = {{"year", "year"},
                                                                       {"yy", "year"},
                                                                       {"yyyy", "year"},
                                                                       {"quarter", "quarter"},
                                                                       {"qq", "quarter"},
                                                                       {"q", "quarter"},
                                                                       {"month", "month"},
                                                                       {"mm", "month"},
                                                                       {"m", "month"},
                                                                       {"dayofyear", "dayofyear"},
                                                                       {"dy", "dayofyear"},
                                                                       {"y", "dayofyear"},
                                                                       {"day", "day"},
                                                                       {"dd", "day"},
                                                                       {"d", "day"},
                                                                       {"week", "week"},
                                                                       {"wk", "week"},
                                                                       {"ww", "week"},
                                                                       {"weekday", "weekday"},
                                                                       {"dw", "weekday"},
                                                                       {"hour", "hour"},
                                                                       {"hh", "hour"},
                                                                       {"minute", "minute"},
                                                                       {"mi", "minute"},
                                                                       {"n", "minute"},
                                                                       {"second", "second"},
                                                                       {"ss", "second"},
                                                                       {"s", "second"},
                                                                       {"millisecond", "millisecond"},
                                                                       {"ms", "millisecond"}};

std::int64_t floorDiv(std::int64_t a, std::int64_t b) { return a / b - (a % b < 0); }

std::string digits(int number, int width, char fill = '0') {
  std::string text = std::to_string(number);
  return text.size() < std::size_t(width) ? std::string(width - text.size(), fill) + text : text;
}

// Reads dates as people write them: numbers and month names in the session's order, then or alone a time.
class DateReader {
 public:
  DateReader(std::string_view text, std::string_view order) : text_(text), order_(order) {}

  ParsedDate read() {
    while (skipBlanks()) {
      if (isdigit(peek()) && isTime()) {
        if (!time()) return {};
      } else if (isdigit(peek())) {
        if (!number()) return {};
      } else if (isalpha(peek())) {
        if (!monthName()) return {};
      } else {
        return {};
      }
    }
    if (!arrange()) return {};
    const year_month_day date = year(moment_.year) / month(moment_.month) / day(moment_.day);
    if (!date.ok() || moment_.year < 1753 || moment_.year > 9999) return {ParsedDate::outOfRange, 0};
    return {ParsedDate::good, ticksOf(moment_) + fraction_};
  }

 private:
  unsigned char peek(std::size_t ahead = 0) const { return at_ + ahead < text_.size() ? text_[at_ + ahead] : '\0'; }
  bool skipBlanks() {
    while (peek() == ' ' || (afterNumber_ && (peek() == '-' || peek() == '/' || peek() == '.' || peek() == ','))) at_++;
    return at_ < text_.size();
  }
  int digitsAhead() const {
    int count = 0;
    while (isdigit(peek(count))) count++;
    return count;
  }
  bool isTime() const {
    std::size_t after = digitsAhead();
    if (peek(after) == ':') return true;
    while (peek(after) == ' ') after++;
    return (tolower(peek(after)) == 'a' || tolower(peek(after)) == 'p') && tolower(peek(after + 1)) == 'm';
  }
  int take(int count) {
    int value = 0;
    for (int i = 0; i < count; i++) value = value * 10 + (text_[at_++] - '0');
    return value;
  }

  bool number() {
    const int length = digitsAhead();
    afterNumber_ = true;
    if (length == 8 || length == 6) {
      if (!parts_.empty() || month_) return false;
      order_ = "ymd";
      parts_ = {take(length - 4), take(2), take(2)};
      yearDigits_ = length - 4;
      return true;
    }
    if (length > 4 || parts_.size() == 3) return false;
    if (length == 4) yearAt_ = int(parts_.size());
    parts_.push_back(take(length));
    return true;
  }
  bool monthName() {
    std::string word;
    while (isalpha(peek())) word += char(text_[at_++]);
    afterNumber_ = true;
    for (int i = 0; i < 12; i++) {
      if (month_ == 0 && (sameName(word, monthNames[i]) || sameName(word, monthNames[i].substr(0, 3)))) {
        month_ = i + 1;
        return true;
      }
    }
    return false;
  }

  bool time() {
    if (hasTime_) return false;
    hasTime_ = true;
    int values[3] = {};
    for (int i = 0; i < 3; i++) {
      const int length = digitsAhead();
      if (length < 1 || length > 2) return false;
      values[i] = take(length);
      if (peek() != ':') break;
      if (i < 2) at_++;
    }
    if (peek() == '.' || peek() == ':') {
      const bool decimal = peek() == '.';
      at_++;
      const int length = digitsAhead();
      if (length < 1 || length > 3) return false;
      const int value = take(length);
      const int milliseconds = decimal ? value * (length == 1 ? 100 : length == 2 ? 10 : 1) : value;
      fraction_ = (milliseconds * ticksPerSecond + 500) / 1000;
    }
    while (peek() == ' ') at_++;
    const char half = char(tolower(peek()));
    if ((half == 'a' || half == 'p') && tolower(peek(1)) == 'm') {
      at_ += 2;
      if (values[0] < 1 || values[0] > 12) return false;
      values[0] = values[0] % 12 + (half == 'p' ? 12 : 0);
    }
    afterNumber_ = false;
    moment_.hour = values[0], moment_.minute = values[1], moment_.second = values[2];
    return values[0] < 24 && values[1] < 60 && values[2] < 60;
  }

  // Which number is the year, the month and the day.
  bool arrange() {
    if (parts_.empty() && !month_) return true;
    std::string order = order_;
    if (month_) {
      order.erase(order.find('m'), 1);
      if (yearAt_ == 0 && parts_.size() == 1) parts_.push_back(1);
      if (parts_.size() != 2) return false;
      if (yearAt_ >= 0) order = yearAt_ == 0 ? "yd" : "dy";
      moment_.month = month_;
    } else {
      if (parts_.size() != 3) return false;
      if (yearAt_ == 0) order = "ymd";
      if (yearAt_ > 0 && order[yearAt_] != 'y') {
        order.erase(order.find('y'), 1);
        order.insert(yearAt_, "y");
      }
    }
    for (std::size_t i = 0; i < order.size(); i++)
      (order[i] == 'y' ? moment_.year : order[i] == 'm' ? moment_.month : moment_.day) = parts_[i];
    if (yearAt_ < 0 && yearDigits_ != 4) moment_.year += moment_.year < 50 ? 2000 : 1900;
    return true;
  }

  std::string_view text_;
  std::string order_;
  std::size_t at_ = 0;
  CivilTime moment_;
  std::vector<int> parts_;
  int yearAt_ = -1, yearDigits_ = 2, month_ = 0;
  std::int64_t fraction_ = 0;
  bool hasTime_ = false, afterNumber_ = false;
};

// How a style writes: Y year of four digits, y of two, M month, b its short name, d day, e day with a blank, H hour, I hour of twelve, N
// minute, S second, L milliseconds, p AM or PM.
constexpr std::pair<int, std::string_view> styles[] = {
    {0, "b e Y I:Np"}, {1, "M/d/y"},          {2, "y.M.d"},    {3, "d/M/y"},          {4, "d.M.y"},         {5, "d-M-y"},
    {6, "d b y"},      {7, "b d, y"},         {8, "H:N:S"},    {9, "b e Y I:N:S:Lp"}, {10, "M-d-y"},        {11, "y/M/d"},
    {12, "yMd"},       {13, "d b Y H:N:S:L"}, {14, "H:N:S:L"}, {20, "Y-M-d H:N:S"},   {21, "Y-M-d H:N:S.L"}};

}  // namespace

std::int64_t dayOf(std::int64_t ticks) { return floorDiv(ticks, ticksPerDay); }

CivilTime toCivilTime(std::int64_t ticks) {
  const std::int64_t day = dayOf(ticks), time = ticks - day * ticksPerDay;
  const year_month_day date{firstDay + days(day)};
  return {int(date.year()),
          int(unsigned(date.month())),
          int(unsigned(date.day())),
          int(time / (60 * ticksPerMinute)),
          int(time / ticksPerMinute % 60),
          int(time / ticksPerSecond % 60),
          int(time % ticksPerSecond * 10 / 3)};
}

std::int64_t ticksOf(const CivilTime& moment) {
  const sys_days date = sys_days(year(moment.year) / month(moment.month) / 1) + days(moment.day - 1);
  return (date - firstDay).count() * ticksPerDay + moment.hour * 60 * ticksPerMinute + moment.minute * ticksPerMinute +
         moment.second * ticksPerSecond + (moment.millisecond * ticksPerSecond + 500) / 1000;
}

std::int64_t now() {
  const auto time = system_clock::now();
  const std::time_t seconds = system_clock::to_time_t(time);
  std::tm local{};
  localtime_r(&seconds, &local);
  const auto fraction = duration_cast<milliseconds>(time - floor<std::chrono::seconds>(time)).count();
  return ticksOf({local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, std::min(local.tm_sec, 59)}) +
         fraction * ticksPerSecond / 1000;
}

ParsedDate parseDate(std::string_view text, std::string_view order) { return DateReader(text, order).read(); }

std::optional<std::string> formatDate(std::int64_t ticks, int style) {
  const bool longYear = style >= 100;
  const int wanted = longYear ? style - 100 : style;
  const auto* found = std::find_if(std::begin(styles), std::end(styles), [&](const auto& row) { return row.first == wanted; });
  if (found == std::end(styles)) return {};
  const CivilTime moment = toCivilTime(ticks);
  std::string text;
  for (const char c : found->second) {
    switch (c) {
      case 'Y':
        text += digits(moment.year, 4);
        break;
      case 'y':
        text += longYear ? digits(moment.year, 4) : digits(moment.year % 100, 2);
        break;
      case 'M':
        text += digits(moment.month, 2);
        break;
      case 'b':
        text += monthNames[moment.month - 1].substr(0, 3);
        break;
      case 'd':
        text += digits(moment.day, 2);
        break;
      case 'e':
        text += digits(moment.day, 2, ' ');
        break;
      case 'H':
        text += digits(moment.hour, 2);
        break;
      case 'I':
        text += digits((moment.hour + 11) % 12 + 1, 2, ' ');
        break;
      case 'N':
        text += digits(moment.minute, 2);
        break;
      case 'S':
        text += digits(moment.second, 2);
        break;
      case 'L':
        text += digits(moment.millisecond, 3);
        break;
      case 'p':
        text += moment.hour < 12 ? "AM" : "PM";
        break;
      default:
        text += c;
    }
  }
  return text;
}

std::string_view datePart(std::string_view name) {
  for (const auto& [written, part] : partNames) {
    if (sameName(written, name)) return part;
  }
  return {};
}

int partOfDate(std::int64_t ticks, std::string_view part) {
  const CivilTime moment = toCivilTime(ticks);
  const auto dayOfYear = [&] { return int(dayOf(ticks) - dayOf(ticksOf({moment.year, 1, 1}))); };
  const auto weekday = [](std::int64_t day) { return int(((day + 1) % 7 + 7) % 7); };  // 1 January 1900 was a Monday; 0 is Sunday
  if (part == "year") return moment.year;
  if (part == "quarter") return (moment.month + 2) / 3;
  if (part == "month") return moment.month;
  if (part == "dayofyear") return dayOfYear() + 1;
  if (part == "day") return moment.day;
  if (part == "week") return (dayOfYear() + weekday(dayOf(ticks) - dayOfYear())) / 7 + 1;
  if (part == "weekday") return weekday(dayOf(ticks)) + 1;
  if (part == "hour") return moment.hour;
  if (part == "minute") return moment.minute;
  if (part == "second") return moment.second;
  return moment.millisecond;
}

std::string partName(std::int64_t ticks, std::string_view part) {
  const int number = partOfDate(ticks, part);
  if (part == "month") return std::string(monthNames[number - 1]);
  if (part == "weekday") return std::string(dayNames[number - 1]);
  return std::to_string(number);
}

std::int64_t addToDate(std::int64_t ticks, std::string_view part, std::int64_t count) {
  constexpr std::pair<std::string_view, int> monthsOf[] = {{"year", 12}, {"quarter", 3}, {"month", 1}};
  constexpr std::pair<std::string_view, std::int64_t> ticksOfParts[] = {
      {"week", 7 * ticksPerDay}, {"hour", 60 * ticksPerMinute}, {"minute", ticksPerMinute}, {"second", ticksPerSecond}};
  for (const auto& [name, months] : monthsOf) {
    if (part != name) continue;
    CivilTime moment = toCivilTime(ticks);
    const std::int64_t month =
        std::int64_t(moment.year) * 12 + moment.month - 1 + std::clamp<std::int64_t>(count, -200000, 200000) * months;
    const int year = int(std::clamp<std::int64_t>(floorDiv(month, 12), -9999, 29999));
    const auto last = (std::chrono::year(year) / std::chrono::month(unsigned(month - floorDiv(month, 12) * 12) + 1) / std::chrono::last);
    const std::int64_t time = ticks - dayOf(ticks) * ticksPerDay;
    return ticksOf({year, int(unsigned(last.month())), std::min(moment.day, int(unsigned(last.day())))}) + time;
  }
  if (part == "millisecond") return ticks + (count * ticksPerSecond + (count < 0 ? -500 : 500)) / 1000;
  for (const auto& [name, length] : ticksOfParts) {
    if (part == name) return ticks + count * length;
  }
  return ticks + count * ticksPerDay;
}

std::int64_t dateDifference(std::int64_t from, std::int64_t to, std::string_view part) {
  const auto months = [](std::int64_t ticks) {
    const CivilTime moment = toCivilTime(ticks);
    return std::int64_t(moment.year) * 12 + moment.month - 1;
  };
  const auto crossed = [&](std::int64_t length, std::int64_t start = 0) {
    return floorDiv(to + start, length) - floorDiv(from + start, length);
  };
  if (part == "year") return months(to) / 12 - months(from) / 12;
  if (part == "quarter") return months(to) / 3 - months(from) / 3;
  if (part == "month") return months(to) - months(from);
  if (part == "week") return crossed(7 * ticksPerDay, ticksPerDay);  // weeks begin on Sunday
  if (part == "hour") return crossed(60 * ticksPerMinute);
  if (part == "minute") return crossed(ticksPerMinute);
  if (part == "second") return crossed(ticksPerSecond);
  if (part == "millisecond") return (to - from) * 10 / 3;
  return crossed(ticksPerDay);
}

}  // namespace platform::sqlserver
