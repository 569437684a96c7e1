#include "hostapi/formats/datetime.h"

#include <algorithm>
#include <chrono>
#include <cstddef>
#include <cstdlib>
#include <ctime>
#include <span>
#include <utility>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"

namespace vm {

namespace {

constexpr std::string_view dayNames[] = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
constexpr std::string_view monthNames[] = {"January", "February", "March",     "April",   "May",      "June",
                                           "July",    "August",   "September", "October", "November", "December"};

std::chrono::sys_days toSysDays(VnDateTime value) {
  return std::chrono::year(value.year + VN_BASE_YEAR) / std::chrono::month(value.month + 1U) / std::chrono::day(value.day);
}

// Returns the index of the name that begins with `text`, which must be at least as long as an abbreviation.
std::optional<int> findName(std::span<const std::string_view> names, std::string_view text) {
  if (text.size() < shortNameLength) return std::nullopt;
  for (std::size_t i = 0; i < names.size(); i++) {
    if (equalsIgnoringAsciiCase(names[i].substr(0, text.size()), text)) return static_cast<int>(i);
  }
  return std::nullopt;
}

// Consumes a text from left to right. Each function takes what matches and leaves everything else.
class DateScanner {
 public:
  explicit DateScanner(std::string_view text) : rest_(trimLeadingBlanks(text)) {}

  bool atEnd() const { return rest_.empty(); }
  bool takeBlanks() {
    return !takeWhile([](char c) { return c == ' '; }).empty();
  }
  std::string_view takeDigits() { return takeWhile(isDigit); }
  std::string_view takeLetters() { return takeWhile(isAsciiLetter); }

  // Letters match in either case.
  bool take(char c) {
    if (atEnd() || asciiLower(rest_.front()) != asciiLower(c)) return false;
    rest_.remove_prefix(1);
    return true;
  }

 private:
  template <typename Predicate>
  std::string_view takeWhile(Predicate predicate) {
    const std::string_view taken(rest_.begin(), std::find_if_not(rest_.begin(), rest_.end(), predicate));
    rest_.remove_prefix(taken.size());
    return taken;
  }

  std::string_view rest_;
};

// The parts of a date are separated by blanks, a punctuation mark or both. A comma is allowed only once a name has been written. Returns
// false if nothing separates the parts.
bool takeDateSeparator(DateScanner& scanner, bool allowComma) {
  bool isTaken = scanner.takeBlanks();
  for (const char mark : {'-', '/', '.', ','}) {
    if ((mark == ',' && !allowComma) || !scanner.take(mark)) continue;
    scanner.takeBlanks();
    isTaken = true;
    break;
  }
  return isTaken;
}

// The name of the weekday may precede a date. It is not checked against the date.
void skipDayName(DateScanner& scanner) {
  DateScanner ahead = scanner;
  if (!findDay(ahead.takeLetters())) return;
  takeDateSeparator(ahead, /*allowComma=*/true);
  scanner = ahead;
}

// The three parts of a date in the order in which they were written. If the month is a name, there are only two numbers.
struct WrittenDate {
  static constexpr int partCount = 3;
  std::string_view numbers[partCount];
  std::optional<int> namedMonth;
};

bool isFullYear(std::string_view digits) { return digits.size() == fullYearDigits; }

std::optional<WrittenDate> takeWrittenDate(DateScanner& scanner) {
  WrittenDate date;
  int numberCount = 0;
  for (int part = 0; part < WrittenDate::partCount; part++) {
    if (part > 0 && !takeDateSeparator(scanner, /*allowComma=*/date.namedMonth.has_value())) return std::nullopt;

    if (const std::string_view digits = scanner.takeDigits(); !digits.empty()) {
      date.numbers[numberCount++] = digits;
      continue;
    }
    if (date.namedMonth) return std::nullopt;
    date.namedMonth = findMonth(scanner.takeLetters());
    if (!date.namedMonth) return std::nullopt;
  }
  return date;
}

struct DateDigits {
  std::string_view year;
  std::string_view month{};
  std::string_view day;
};

// Decides which of the written numbers is the year, the month and the day. Returns nullopt if that is not clear: where dates begin with the
// year, "5 March 27" can be in 2005 and in 2027.
std::optional<DateDigits> identifyParts(const WrittenDate& date, DateOrder orderWithoutYearInFront) {
  const auto& [first, second, third] = date.numbers;
  const DateOrder order = isFullYear(first) ? DateOrder::yearMonthDay : orderWithoutYearInFront;
  if (date.namedMonth) {
    if (isFullYear(first)) return DateDigits{.year = first, .day = second};
    if (order == DateOrder::yearMonthDay && !isFullYear(second)) return std::nullopt;
    return DateDigits{.year = second, .day = first};
  }
  if (order == DateOrder::yearMonthDay) return DateDigits{.year = first, .month = second, .day = third};
  if (order == DateOrder::dayMonthYear) return DateDigits{.year = third, .month = second, .day = first};
  return DateDigits{.year = third, .month = first, .day = second};
}

// Returns the midnight of a date.
std::optional<VnDateTime> takeDate(DateScanner& scanner, DateOrder order) {
  skipDayName(scanner);
  const auto written = takeWrittenDate(scanner);
  if (!written) return std::nullopt;

  const std::optional<DateDigits> parts = identifyParts(*written, order);
  if (!parts) return std::nullopt;

  const auto& [year, month, day] = *parts;
  if ((year.size() > 2 && !isFullYear(year)) || month.size() > 2 || day.size() > 2) return std::nullopt;
  return makeDateTime(isFullYear(year) ? parseLeadingInteger(year) : expandTwoDigitYear(parseLeadingInteger(year)),
                      written->namedMonth ? *written->namedMonth + 1 : parseLeadingInteger(month), parseLeadingInteger(day));
}

bool takeTimeSeparator(DateScanner& scanner) { return scanner.take(':') || scanner.take(localeSettings().timeSeparator); }

// Takes one or two digits whose value is below `limit`. This and the following functions return false if the text is invalid.
bool takeTimeField(DateScanner& scanner, int limit, std::uint8_t& field) {
  const std::string_view digits = scanner.takeDigits();
  const int number = parseLeadingInteger(digits);
  field = static_cast<std::uint8_t>(number);
  return !digits.empty() && digits.size() <= 2 && number < limit;
}

bool takeOptionalSeconds(DateScanner& scanner, VnDateTime& value) {
  if (!takeTimeSeparator(scanner)) return true;
  if (!takeTimeField(scanner, secondsPerMinute, value.second)) return false;
  if (!takeTimeSeparator(scanner) && !scanner.take('.')) return true;

  std::string fraction(scanner.takeDigits());
  if (fraction.empty() || fraction.size() > microsecondDigits) return false;
  fraction.resize(microsecondDigits, '0');
  value.microseconds = static_cast<std::uint32_t>(parseLeadingInteger(fraction));
  return true;
}

// Takes "am" or "pm", and converts the hour to that of a 24-hour clock.
bool takeAmPm(DateScanner& scanner, VnDateTime& value) {
  constexpr int noon = hoursPerDay / 2;
  scanner.takeBlanks();
  const bool isMorning = scanner.take('a');
  if ((!isMorning && !scanner.take('p')) || value.hour > noon) return false;
  scanner.take('m');
  value.hour = static_cast<std::uint8_t>(value.hour % noon + (isMorning ? 0 : noon));
  return true;
}

// Sets the time part of the value, which must be midnight before.
bool takeTime(DateScanner& scanner, VnDateTime& value) {
  if (!takeTimeField(scanner, hoursPerDay, value.hour)) return false;
  if (!takeTimeSeparator(scanner)) return takeAmPm(scanner, value);
  if (!takeTimeField(scanner, minutesPerHour, value.minute)) return false;

  if (!takeOptionalSeconds(scanner, value)) return false;
  scanner.takeBlanks();
  return scanner.atEnd() || takeAmPm(scanner, value);
}

std::optional<VnDateTime> takeDateTime(DateScanner& scanner, DateKind kind, DateOrder order) {
  if (kind == DateKind::time) {
    VnDateTime time{};
    time.year = noDate;
    return takeTime(scanner, time) ? std::optional(time) : std::nullopt;
  }

  std::optional<VnDateTime> value = takeDate(scanner, order);
  if (!value) return std::nullopt;
  scanner.take('.');  // Some countries write a point behind each part.
  if (kind == DateKind::date) {
    value->hour = noTime;
    return value;
  }

  // The time is optional and follows after blanks or a "T".
  const bool hasBlank = scanner.takeBlanks();
  if (scanner.atEnd()) return value;
  return (hasBlank || scanner.take('T')) && takeTime(scanner, *value) ? value : std::nullopt;
}

// Reads a date such as 2024-04-01, which has the same meaning everywhere. Returns nullopt for any other notation.
std::optional<VnDateTime> parseInternationalDate(std::string_view text) {
  constexpr std::string_view pattern = "0000-00-00";
  const auto matches = [](char written, char expected) { return expected == '0' ? isDigit(written) : written == expected; };
  if (!std::ranges::equal(text, pattern, matches)) return std::nullopt;

  const auto numberAt = [&](std::size_t offset, std::size_t size) { return parseLeadingInteger(text.substr(offset, size)); };
  std::optional<VnDateTime> date = makeDateTime(numberAt(0, fullYearDigits), numberAt(5, 2), numberAt(8, 2));
  if (date) date->hour = noTime;
  return date;
}

std::optional<VnDateTime> parseInOrder(std::string_view text, DateKind kind, DateOrder order) {
  // Files with many rows have most dates in this notation, and this is several times faster than the general way.
  if (kind == DateKind::date) {
    if (const std::optional<VnDateTime> date = parseInternationalDate(text)) return date;
  }
  const std::string plainText = withOrdinaryBlanks(text);
  DateScanner scanner(plainText);
  const std::optional<VnDateTime> value = takeDateTime(scanner, kind, order);
  scanner.takeBlanks();
  return scanner.atEnd() ? value : std::nullopt;
}

// Wherever dots separate the parts of a date, the day comes before the month.
DateOrder orderOf(std::string_view text, DateOrder orderWithoutDots) {
  const std::size_t separator = std::min(text.find_first_not_of("0123456789"), text.size());
  return text.substr(separator).starts_with('.') ? DateOrder::dayMonthYear : orderWithoutDots;
}

}  // namespace

std::optional<VnDateTime> parseDateTime(UserText text, DateKind kind) { return parseInOrder(text.text, kind, localeSettings().dateOrder); }

std::optional<VnDateTime> parseDateTime(ProgramText text, DateKind kind) {
  const auto value = parseInOrder(text.text, kind, orderOf(text.text, DateOrder::monthDayYear));
  return value ? value : parseInOrder(text.text, kind, localeSettings().dateOrder);
}

std::vector<std::optional<VnDateTime>> parseDateTimes(std::span<const std::string> texts, DateKind kind, DateOrder order) {
  using Values = std::vector<std::optional<VnDateTime>>;
  const auto parseAll = [&](auto&& orderOfText) {
    Values values;
    for (const std::string& text : texts) values.push_back(parseInOrder(text, kind, orderOfText(text)));
    return values;
  };
  const auto validCount = [](const Values& values) { return std::ranges::count_if(values, &Values::value_type::has_value); };

  Values values = parseAll([order](const std::string& text) { return orderOf(text, order); });
  for (const DateOrder otherOrder : {localeSettings().dateOrder, DateOrder::monthDayYear, DateOrder::dayMonthYear}) {
    Values others = parseAll([otherOrder](const std::string&) { return otherOrder; });
    if (validCount(others) > validCount(values)) values = std::move(others);
  }

  // What does not fit the others is read on its own.
  for (std::size_t i = 0; i < values.size(); i++) {
    if (!values[i]) values[i] = parseDateTime(ProgramText(texts[i]), kind);
  }
  return values;
}

std::optional<VnDateTime> makeDateTime(int year, int month, int day, int hour, int minute, int second, int microseconds) {
  const auto isFromOneTo = [](int value, int max) { return value >= 1 && value <= max; };
  const auto isBelow = [](int value, int limit) { return value >= 0 && value < limit; };
  const bool isValidDate = isFromOneTo(year, maxYear) && isFromOneTo(month, monthsPerYear) && isFromOneTo(day, maxDaysPerMonth) &&
                           (std::chrono::year(year) / month / day).ok();
  const bool isValidTime = isBelow(hour, hoursPerDay) && isBelow(minute, minutesPerHour) && isBelow(second, secondsPerMinute) &&
                           isBelow(microseconds, microsecondsPerSecond);
  if (!isValidDate || !isValidTime) return std::nullopt;

  return VnDateTime{.microseconds = std::uint32_t(microseconds),
                    .year = std::int16_t(year - VN_BASE_YEAR),
                    .month = std::uint8_t(month - 1),
                    .day = std::uint8_t(day),
                    .hour = std::uint8_t(hour),
                    .minute = std::uint8_t(minute),
                    .second = std::uint8_t(second),
                    .pad = 0};
}

bool isValidDateTime(const VnDateTime& value) {
  if (hasDate(value) && !makeDateTime(value.year + VN_BASE_YEAR, value.month + 1, value.day)) return false;
  return !hasTime(value) || makeDateTime(VN_BASE_YEAR, 1, 1, value.hour, value.minute, value.second, int(value.microseconds));
}

VnDateTime currentDateTime() {
  const auto now = std::chrono::system_clock::now();
  const std::time_t seconds = std::chrono::system_clock::to_time_t(now);
  std::tm local{};
  localtime_r(&seconds, &local);

  const auto microseconds = std::chrono::duration_cast<std::chrono::microseconds>(now.time_since_epoch()).count() % microsecondsPerSecond;
  const int secondWithoutLeap = std::min(local.tm_sec, secondsPerMinute - 1);
  return *makeDateTime(local.tm_year + VN_BASE_YEAR, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, secondWithoutLeap,
                       int(microseconds));
}

int expandTwoDigitYear(int twoDigits) { return twoDigits + (twoDigits < 50 ? 2000 : 1900); }

int expandTwoDigitYear(int twoDigits, int oldYear) {
  constexpr int century = 100;
  constexpr int largestCorrection = 10;
  int nearest = oldYear - oldYear % century + twoDigits;
  if (nearest - oldYear > century / 2) nearest -= century;
  if (oldYear - nearest > century / 2) nearest += century;
  return std::abs(nearest - oldYear) <= largestCorrection ? nearest : expandTwoDigitYear(twoDigits);
}

std::optional<VnDateTime> addDays(VnDateTime value, int days) {
  constexpr int maxDays = maxYear * maxDaysPerYear;
  if (!hasDate(value) || days > maxDays || days < -maxDays) return std::nullopt;

  const std::chrono::year_month_day sum = toSysDays(value) + std::chrono::days(days);
  const auto date = makeDateTime(int(sum.year()), int(unsigned(sum.month())), int(unsigned(sum.day())));
  if (!date) return std::nullopt;
  return withDateOf(value, *date);
}

std::optional<VnDateTime> nextMultiple(int microseconds, VnDateTime value) {
  const int next = (int(value.microseconds) / microseconds + 1) * microseconds;
  value.microseconds = std::uint32_t(next % microsecondsPerSecond);
  if (next < microsecondsPerSecond) return value;

  const int second = value.hour * secondsPerHour + value.minute * secondsPerMinute + value.second + 1;
  value.hour = std::uint8_t(second / secondsPerHour % hoursPerDay);
  value.minute = std::uint8_t(second % secondsPerHour / secondsPerMinute);
  value.second = std::uint8_t(second % secondsPerMinute);
  return second < secondsPerDay ? std::optional(value) : addDays(value, 1);
}

int differenceInDays(VnDateTime a, VnDateTime b) {
  if (!hasDate(a) || !hasDate(b)) return 0;
  return static_cast<int>((toSysDays(a) - toSysDays(b)).count());
}

int differenceInSeconds(VnDateTime a, VnDateTime b) {
  if (!hasTime(a) || !hasTime(b)) return 0;
  return (a.hour - b.hour) * secondsPerHour + (a.minute - b.minute) * secondsPerMinute + a.second - b.second;
}

int dayOfWeek(VnDateTime value) { return static_cast<int>(std::chrono::weekday(toSysDays(value)).c_encoding()); }

int dayOfYear(VnDateTime value) {
  const std::chrono::sys_days newYear = std::chrono::year(value.year + VN_BASE_YEAR) / std::chrono::January / 1;
  return static_cast<int>((toSysDays(value) - newYear).count()) + 1;
}

std::string dayName(int day) { return std::string(dayNames[day]); }

std::string_view monthName(int month) { return monthNames[month]; }

std::optional<int> findMonth(std::string_view name) { return findName(monthNames, name); }

std::optional<int> findDay(std::string_view name) { return findName(dayNames, name); }

}  // namespace vm
