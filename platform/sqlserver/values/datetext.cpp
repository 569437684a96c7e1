#include "platform/sqlserver/values/datetext.h"

#include <algorithm>
#include <cctype>
#include <chrono>
#include <vector>

#include "platform/sqlserver/values/dates.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

// Two-digit years below this one belong to the 21st century.
constexpr int centuryCutoff = 50;

std::string_view shortMonthName(int month) { return monthName(month).substr(0, 3); }

// Collects the numbers, the month name and the time in a text, and then decides which number is the day, the month and the year.
// The member functions that return bool return false if the text is malformed.
class DateParser {
 public:
  DateParser(std::string_view text, std::string_view dateOrder) : text_(text), order_(dateOrder) {}

  ParsedDate parse() {
    for (skipSeparators(); position_ < text_.size(); skipSeparators()) {
      if (!parseElement()) return {ParsedDate::Status::malformed};
    }
    if (!assignNumbers()) return {ParsedDate::Status::malformed};
    if (!isDateInRange()) return {ParsedDate::Status::outOfRange};
    return {ParsedDate::Status::valid, toTicks(result_)};
  }

 private:
  unsigned char peek(std::size_t ahead = 0) const { return position_ + ahead < text_.size() ? text_[position_ + ahead] : '\0'; }

  void skipSeparators() {
    const std::string_view separators = afterDatePart_ ? " -/.," : " ";
    position_ = std::min(text_.find_first_not_of(separators, position_), text_.size());
  }

  int countDigits() const {
    int count = 0;
    while (std::isdigit(peek(count))) count++;
    return count;
  }

  int takeDigits(int count) {
    int value = 0;
    for (int i = 0; i < count; i++) value = value * 10 + (text_[position_++] - '0');
    return value;
  }

  bool isAmOrPm(std::size_t ahead) const {
    const std::string_view word = text_.substr(position_ + ahead, 2);
    return sameName(word, "am") || sameName(word, "pm");
  }

  bool isAtTime() const {
    std::size_t ahead = countDigits();
    if (peek(ahead) == ':') return true;
    while (peek(ahead) == ' ') ahead++;
    return isAmOrPm(ahead);
  }

  bool parseElement() {
    const bool isTime = std::isdigit(peek()) && isAtTime();
    afterDatePart_ = !isTime;
    if (isTime) return parseTime();
    return std::isdigit(peek()) ? parseNumber() : parseMonthName();
  }

  bool parseNumber() {
    const int length = countDigits();
    const bool isUnseparatedDate = length == 8 || length == 6;
    if (isUnseparatedDate) {
      if (!numbers_.empty() || namedMonth_) return false;
      order_ = "ymd";
      if (length == 8) fullYearIndex_ = 0;
      numbers_ = {takeDigits(length - 4), takeDigits(2), takeDigits(2)};
      return true;
    }

    if (length > 4 || numbers_.size() == 3) return false;
    if (length == 4) fullYearIndex_ = numbers_.size();
    numbers_.push_back(takeDigits(length));
    return true;
  }

  bool parseMonthName() {
    if (namedMonth_) return false;

    std::string word;
    while (std::isalpha(peek())) word += text_[position_++];
    for (int month = 1; month <= 12; month++) {
      if (sameName(word, monthName(month)) || sameName(word, shortMonthName(month))) namedMonth_ = month;
    }
    return namedMonth_.has_value();
  }

  bool parseTime() {
    if (hasTime_) return false;
    hasTime_ = true;

    for (int* field : {&result_.hour, &result_.minute, &result_.second}) {
      const int length = countDigits();
      if (length < 1 || length > 2) return false;
      *field = takeDigits(length);
      if (peek() != ':' || field == &result_.second) break;
      position_++;
    }
    return parseMilliseconds() && parseAmOrPm() && result_.hour < 24 && result_.minute < 60 && result_.second < 60;
  }

  // After a period the digits are a decimal fraction, and after a colon they count milliseconds: ".5" is 500 and ":5" is 5.
  bool parseMilliseconds() {
    if (peek() != '.' && peek() != ':') return true;
    const bool isFraction = text_[position_++] == '.';

    int length = countDigits();
    if (length < 1 || length > 3) return false;
    result_.millisecond = takeDigits(length);
    for (; isFraction && length < 3; length++) result_.millisecond *= 10;
    return true;
  }

  bool parseAmOrPm() {
    skipSeparators();
    if (!isAmOrPm(0)) return true;
    if (result_.hour < 1 || result_.hour > 12) return false;

    result_.hour = result_.hour % 12 + (std::tolower(peek()) == 'p' ? 12 : 0);
    position_ += 2;
    return true;
  }

  bool assignNumbers() {
    if (numbers_.empty() && !namedMonth_) return true;

    if (namedMonth_) {
      result_.month = *namedMonth_;
      std::erase(order_, 'm');
      const bool isMonthAndYearOnly = numbers_.size() == 1 && fullYearIndex_;
      if (isMonthAndYearOnly) numbers_.push_back(1);
    }
    if (numbers_.size() != order_.size()) return false;

    // A four-digit number is the year in any position. If it comes first, the month follows it.
    if (fullYearIndex_) {
      if (*fullYearIndex_ == 0 && !namedMonth_) order_ = "ymd";
      std::erase(order_, 'y');
      order_.insert(*fullYearIndex_, "y");
    }

    for (std::size_t i = 0; i < order_.size(); i++) {
      int& field = order_[i] == 'y' ? result_.year : order_[i] == 'm' ? result_.month : result_.day;
      field = numbers_[i];
    }
    if (!fullYearIndex_) result_.year += result_.year < centuryCutoff ? 2000 : 1900;
    return true;
  }

  // The month and day are tested first, because std::chrono looks only at their lowest byte.
  bool isDateInRange() const {
    return result_.year >= firstYear && result_.year <= lastYear && result_.month <= 12 && result_.day <= 31 &&
           (std::chrono::year(result_.year) / result_.month / result_.day).ok();
  }

  std::string_view text_;
  std::size_t position_ = 0;
  std::string order_;
  CivilTime result_;

  // The numbers of the date in the order of the text, and which of them has four digits.
  std::vector<int> numbers_;
  std::optional<std::size_t> fullYearIndex_;

  std::optional<int> namedMonth_;
  bool hasTime_ = false;
  bool afterDatePart_ = false;
};

// The letters of a pattern are those of formatDateField.
struct DateStyle {
  int number;
  std::string_view dateOrder;
  std::string_view pattern;
};

constexpr DateStyle dateStyles[] = {
    {0, "mdy", "b e Y I:Np"},     {1, "mdy", "M/d/y"},          {2, "ymd", "y.M.d"},    {3, "dmy", "d/M/y"},
    {4, "dmy", "d.M.y"},          {5, "dmy", "d-M-y"},          {6, "dmy", "d b y"},    {7, "mdy", "b d, y"},
    {8, "mdy", "H:N:S"},          {9, "mdy", "b e Y I:N:S:Lp"}, {10, "mdy", "M-d-y"},   {11, "ymd", "y/M/d"},
    {12, "ymd", "yMd"},           {13, "dmy", "d b Y H:N:S:L"}, {14, "mdy", "H:N:S:L"}, {20, "ymd", "Y-M-d H:N:S"},
    {21, "ymd", "Y-M-d H:N:S.L"},
};

// Adding this to the number of a style selects four-digit years.
constexpr int fullYearStyleOffset = 100;

const DateStyle* findDateStyle(int style) {
  const int number = style >= fullYearStyleOffset ? style - fullYearStyleOffset : style;
  const auto* found = std::ranges::find(dateStyles, number, &DateStyle::number);
  return found == std::end(dateStyles) ? nullptr : found;
}

std::string padNumber(int number, std::size_t width, char fill = '0') {
  const std::string digits = std::to_string(number);
  return std::string(width - std::min(width, digits.size()), fill) + digits;
}

// The text for one letter of a pattern. Any other character stands for itself.
std::string formatDateField(char letter, const CivilTime& time) {
  switch (letter) {
    case 'Y':
      return padNumber(time.year, 4);
    case 'y':
      return padNumber(time.year % 100, 2);
    case 'M':
      return padNumber(time.month, 2);
    case 'b':
      return std::string(shortMonthName(time.month));
    case 'd':
      return padNumber(time.day, 2);
    case 'e':
      return padNumber(time.day, 2, ' ');
    case 'H':
      return padNumber(time.hour, 2);
    case 'I':
      return padNumber((time.hour + 11) % 12 + 1, 2, ' ');
    case 'N':
      return padNumber(time.minute, 2);
    case 'S':
      return padNumber(time.second, 2);
    case 'L':
      return padNumber(time.millisecond, 3);
    case 'p':
      return time.hour < 12 ? "AM" : "PM";
    default:
      return {letter};
  }
}

}  // namespace

ParsedDate parseDate(std::string_view text, std::string_view dateOrder) { return DateParser(text, dateOrder).parse(); }

std::optional<std::string> formatDate(std::int64_t ticks, int style) {
  const DateStyle* found = findDateStyle(style);
  if (!found) return std::nullopt;

  const CivilTime time = toCivilTime(ticks);
  std::string text;
  for (const char letter : found->pattern) text += formatDateField(letter == 'y' && style >= fullYearStyleOffset ? 'Y' : letter, time);
  return text;
}

std::optional<std::string> dateOrderOfStyle(int style) {
  const DateStyle* found = findDateStyle(style);
  if (!found) return std::nullopt;
  return std::string(found->dateOrder);
}

}  // namespace platform::sqlserver
