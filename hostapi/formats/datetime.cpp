#include "hostapi/formats/datetime.h"

#include <chrono>

#include "hostapi/formats/localesettings.h"
#include "hostapi/text.h"

namespace vm {

namespace {

constexpr std::string_view days[] = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
constexpr std::string_view months[] = {"January", "February", "March",     "April",   "May",      "June",
                                       "July",    "August",   "September", "October", "November", "December"};

using std::chrono::sys_days;

sys_days dayNumber(VnDateTime value) {
  return std::chrono::year(value.year + 1900) / std::chrono::month(value.month + 1U) / std::chrono::day(value.day);
}

// The place of a name in a list, by its first three letters or more.
std::optional<int> findName(std::span<const std::string_view> names, std::string_view text) {
  if (text.size() < 3) return std::nullopt;
  for (std::size_t i = 0; i < names.size(); i++) {
    if (equalsIgnoringAsciiCase(names[i].substr(0, text.size()), text)) return static_cast<int>(i);
  }
  return std::nullopt;
}

// Reads a text from left to right; what does not fit is left.
class Reader {
 public:
  explicit Reader(std::string_view text) : text_(text) { blanks(); }

  bool atEnd() const { return place_ == text_.size(); }
  char peek() const { return atEnd() ? '\0' : text_[place_]; }
  bool blanks() {
    const std::size_t before = place_;
    while (peek() == ' ') place_++;
    return place_ > before;
  }
  bool take(char c) {
    if (atEnd() || asciiLower(peek()) != c) return false;
    place_++;
    return true;
  }
  std::string_view digits() { return run(isDigit); }
  std::string_view letters() {
    return run([](char c) { return asciiLower(c) >= 'a' && asciiLower(c) <= 'z'; });
  }
  std::size_t place() const { return place_; }
  void back(std::size_t place) { place_ = place; }

 private:
  template <typename Test>
  std::string_view run(Test test) {
    const std::size_t begin = place_;
    while (!atEnd() && test(text_[place_])) place_++;
    return text_.substr(begin, place_ - begin);
  }
  std::string_view text_;
  std::size_t place_ = 0;
};

int number(std::string_view digits) {
  int value = 0;
  for (const char c : digits) value = value * 10 + (c - '0');
  return value;
}

std::optional<int> yearOf(std::string_view digits) {
  if (digits.size() == 4) return number(digits);
  if (digits.empty() || digits.size() > 2) return std::nullopt;
  const int value = number(digits);
  return value + (value < 50 ? 2000 : 1900);
}

bool dateSeparator(Reader& reader, bool afterName) {
  const bool blank = reader.blanks();
  const bool sign = reader.take('-') || reader.take('/') || reader.take('.') || (afterName && reader.take(','));
  return (sign && (reader.blanks(), true)) || blank;
}

std::optional<VnDateTime> readDate(Reader& reader) {
  const std::size_t begin = reader.place();
  if (findName(days, reader.letters())) {
    dateSeparator(reader, true);
  } else {
    reader.back(begin);
  }

  std::string_view numbers[3];
  int count = 0;
  std::optional<int> month;
  for (int part = 0; part < 3; part++) {
    if (part > 0 && !dateSeparator(reader, month.has_value())) return std::nullopt;
    if (const auto digits = reader.digits(); !digits.empty()) {
      numbers[count++] = digits;
    } else {
      if (month) return std::nullopt;
      month = findName(months, reader.letters());
      if (!month) return std::nullopt;
    }
  }

  // Places of year, month and day among the numbers.
  struct Order {
    int year, month, day;
  };
  static constexpr Order orders[] = {{2, 0, 1}, {2, 1, 0}, {0, 1, 2}};
  Order order = orders[numbers[0].size() == 4 ? 2 : localeSettings().dateOrder];
  if (month) {
    const bool yearFirst = numbers[0].size() == 4 || (localeSettings().dateOrder == 2 && numbers[1].size() != 4);
    order = yearFirst ? Order{0, 2, 1} : Order{1, 2, 0};
  }
  const auto year = yearOf(numbers[order.year]);
  const std::string_view monthDigits = numbers[order.month], dayDigits = numbers[order.day];
  if (!year || monthDigits.size() > 2 || dayDigits.size() > 2) return std::nullopt;
  return makeDateTime(*year, month ? *month + 1 : number(monthDigits), number(dayDigits));
}

// Takes the time of day into `value`.
bool readTime(Reader& reader, VnDateTime& value) {
  const char local = localeSettings().timeSeparator;
  const auto separator = [&] { return reader.take(':') || reader.take(asciiLower(local)); };
  const auto part = [&](int limit) -> std::optional<std::uint8_t> {
    const auto digits = reader.digits();
    if (digits.empty() || digits.size() > 2 || number(digits) >= limit) return std::nullopt;
    return static_cast<std::uint8_t>(number(digits));
  };

  const auto hour = part(24);
  if (!hour || !separator()) return false;
  const auto minute = part(60);
  if (!minute) return false;
  value.hour = *hour;
  value.minute = *minute;
  value.second = 0;
  value.microseconds = 0;
  if (separator()) {
    const auto second = part(60);
    if (!second) return false;
    value.second = *second;
    if (separator() || reader.take('.')) {
      const auto fraction = reader.digits();
      if (fraction.empty() || fraction.size() > 6) return false;
      value.microseconds = static_cast<std::uint32_t>(number(fraction));
      for (std::size_t i = fraction.size(); i < 6; i++) value.microseconds *= 10;
    }
  }

  reader.blanks();
  const bool morning = reader.take('a');
  if (!morning && !reader.take('p')) return true;
  reader.take('m');
  if (value.hour > 12) return false;
  value.hour = static_cast<std::uint8_t>(value.hour % 12 + (morning ? 0 : 12));
  return true;
}

}  // namespace

std::optional<VnDateTime> parseDateTime(std::string_view text, DateKind kind) {
  Reader reader(text);
  VnDateTime value{0, noDate, 0, 0, 0, 0, 0, 0};
  if (kind != DateKind::time) {
    const auto date = readDate(reader);
    if (!date) return std::nullopt;
    value = *date;
  }
  if (kind == DateKind::date) {
    value.hour = noTime;
  } else if (kind == DateKind::time) {
    if (!readTime(reader, value)) return std::nullopt;
  } else {
    const bool blank = reader.blanks();
    if (!reader.atEnd() && !((blank || reader.take('t')) && readTime(reader, value))) return std::nullopt;
  }
  reader.blanks();
  if (!reader.atEnd()) return std::nullopt;
  return value;
}

std::optional<VnDateTime> makeDateTime(int year, int month, int day, int hour, int minute, int second, int us) {
  const auto within = [](int value, int low, int high) { return value >= low && value <= high; };
  const bool fits = within(year, 1, 9999) && within(month, 1, 12) && within(day, 1, 31) && within(hour, 0, 23) && within(minute, 0, 59) &&
                    within(second, 0, 59) && within(us, 0, 999999) && (std::chrono::year(year) / month / day).ok();
  if (!fits) return std::nullopt;
  const auto byte = [](int value) { return static_cast<std::uint8_t>(value); };
  return VnDateTime{static_cast<std::uint32_t>(us),
                    static_cast<std::int16_t>(year - 1900),
                    byte(month - 1),
                    byte(day),
                    byte(hour),
                    byte(minute),
                    byte(second),
                    0};
}

VnDateTime currentDateTime() {
  const auto now = std::chrono::system_clock::now();
  const std::time_t seconds = std::chrono::system_clock::to_time_t(now);
  std::tm local{};
  localtime_r(&seconds, &local);
  const auto us = std::chrono::duration_cast<std::chrono::microseconds>(now.time_since_epoch()).count() % 1000000;
  return *makeDateTime(local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, std::min(local.tm_sec, 59),
                       static_cast<int>(us));
}

std::optional<VnDateTime> addDays(VnDateTime value, int count) {
  constexpr int mostDays = 9999 * 366;
  if (!hasDate(value) || count > mostDays || count < -mostDays) return std::nullopt;
  const std::chrono::year_month_day day = dayNumber(value) + std::chrono::days(count);
  const auto moved = makeDateTime(static_cast<int>(day.year()), static_cast<int>(static_cast<unsigned>(day.month())),
                                  static_cast<int>(static_cast<unsigned>(day.day())));
  if (!moved) return std::nullopt;
  value.year = moved->year;
  value.month = moved->month;
  value.day = moved->day;
  return value;
}

int differenceInDays(VnDateTime a, VnDateTime b) {
  if (!hasDate(a) || !hasDate(b)) return 0;
  return static_cast<int>((dayNumber(a) - dayNumber(b)).count());
}

int differenceInSeconds(VnDateTime a, VnDateTime b) {
  if (!hasTime(a) || !hasTime(b)) return 0;
  return (a.hour - b.hour) * 3600 + (a.minute - b.minute) * 60 + a.second - b.second;
}

int dayOfWeek(VnDateTime value) { return static_cast<int>(std::chrono::weekday(dayNumber(value)).c_encoding()); }

int dayOfYear(VnDateTime value) {
  return static_cast<int>((dayNumber(value) - sys_days(std::chrono::year(value.year + 1900) / 1 / 0)).count());
}

std::string dayName(int day) { return std::string(days[day]); }
std::string_view monthName(int month) { return months[month]; }

}  // namespace vm
