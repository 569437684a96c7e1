#include "hostapi/formats/typeddate.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <string>
#include <utility>
#include <vector>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"

namespace vm {

namespace {

using DatePiece = DisplayFormat::Piece;
using DatePieces = std::vector<DatePiece>;
using PartKind = DisplayFormat::PieceKind;

bool isPartOfDate(PartKind kind) { return kind >= PartKind::day && kind <= PartKind::year; }
bool isPartOfTime(PartKind kind) { return kind >= PartKind::hour; }

// The numbers that a text has. Months count from 1, and the marker of the afternoon is 1.
class TypedParts {
 public:
  std::optional<int>& operator[](PartKind kind) { return parts_[std::size_t(kind) - std::size_t(PartKind::day)]; }
  const std::optional<int>& operator[](PartKind kind) const { return parts_[std::size_t(kind) - std::size_t(PartKind::day)]; }
  std::size_t yearDigits = 0;

 private:
  std::array<std::optional<int>, std::size_t(PartKind::amPm) - std::size_t(PartKind::day) + 1> parts_;
};

// Returns the letters from this offset on.
std::string_view wordAt(std::string_view text, std::size_t begin) {
  const std::string_view rest = text.substr(begin);
  return {rest.begin(), std::ranges::find_if_not(rest, isAsciiLetter)};
}

bool isHalfOfDay(std::string_view word) {
  return std::ranges::any_of(std::array{"a", "am", "p", "pm"}, [word](const char* half) { return equalsIgnoringAsciiCase(word, half); });
}

// Removes the name of a weekday, which says nothing, and "am" or "pm". Returns 1 for the afternoon, 0 for the morning, and nullopt if the
// text names neither.
std::optional<int> removeWeekdayAndAmPm(std::string& text) {
  std::optional<int> isAfternoon;
  std::size_t begin = 0;
  while (begin < text.size()) {
    const std::string word(wordAt(text, begin));
    if (findDay(word)) {
      text.erase(begin, word.size());
      if (text.find_first_not_of(" ,.") >= begin) text.erase(0, text.find_first_not_of(" ,."));
    } else if (isHalfOfDay(word)) {
      isAfternoon = asciiLower(word.front()) == 'p';
      text.erase(begin, word.size());
    } else {
      begin += std::max(word.size(), std::size_t(1));
    }
  }
  return isAfternoon;
}

// Removes the name of the month, together with the separator directly behind it, and returns the month from 1.
std::optional<int> removeMonth(std::string& text) {
  for (std::size_t begin = 0; begin < text.size();) {
    const std::string_view word = wordAt(text, begin);
    if (const std::optional<int> month = findMonth(word)) {
      const std::size_t end = begin + word.size();
      const bool hasSeparator = end < text.size() && std::string_view(".,-/").find(text[end]) != std::string_view::npos;
      text.replace(begin, word.size() + hasSeparator, " ");
      return *month + 1;
    }
    begin += std::max(word.size(), std::size_t(1));
  }
  return std::nullopt;
}

// Reads numbers, and the name of a month, in the order of the pieces.
class PartReader {
 public:
  PartReader(std::string_view text, TypedParts& parts) : rest_(trimSurroundingBlanks(text)), parts_(parts) {}

  // Returns false if the text has anything else. Parts at its end may be missing.
  bool read(std::span<const DatePiece> pieces) {
    if (rest_.empty()) return false;
    for (; !pieces.empty(); pieces = pieces.subspan(1)) {
      const DatePiece& piece = pieces.front();
      if (piece.kind == PartKind::literal) {
        literal_ += withOrdinaryBlanks(piece.text);
        continue;
      }
      const std::size_t previousSize = rest_.size();
      if (!takeSeparator(piece.kind)) return false;
      if (rest_.empty()) return true;

      const bool isJoined = last_ && rest_.size() == previousSize;
      const bool hasSeparatorBehind = pieces.size() == 1 || pieces[1].kind == PartKind::literal || piece.width == 1;
      if (!takeMonthName(piece.kind) && !takeNumber(piece, isJoined, hasSeparatorBehind)) return false;
      last_ = piece.kind;
      literal_.clear();
    }
    takeLiteral();
    return rest_.empty();
  }

 private:
  bool takeLiteral() {
    rest_ = trimLeadingBlanks(rest_);
    const std::string_view mark = trimSurroundingBlanks(literal_);
    const bool hasMark = !mark.empty() && rest_.starts_with(mark);
    if (hasMark) rest_.remove_prefix(mark.size());
    rest_ = trimLeadingBlanks(rest_);
    return hasMark;
  }

  // Returns whether this character separates the last part from the next one, whatever the format has there.
  bool separatesFromLastPart(char c, PartKind next) const {
    const LocaleSettings& settings = localeSettings();
    if (isPartOfDate(*last_) && isPartOfDate(next)) return c == ',' || settings.isDateSeparator(c);
    return isPartOfTime(*last_) && isPartOfTime(next) && (settings.isTimeSeparator(c) || (next == PartKind::subsecond && c == '.'));
  }

  bool takeSeparator(PartKind next) {
    const bool hasBlank = rest_.starts_with(' ');
    if (takeLiteral() || !last_ || rest_.empty()) return true;
    if (!hasBlank && separatesFromLastPart(rest_.front(), next)) {
      rest_ = trimLeadingBlanks(rest_.substr(1));
      return true;
    }
    const bool isInTime = isPartOfTime(*last_) && isPartOfTime(next);
    return literal_.empty() || (hasBlank && !isInTime);
  }

  bool takeMonthName(PartKind kind) {
    const std::string_view word = wordAt(rest_, 0);
    const std::optional<int> month = kind == PartKind::month ? findMonth(word) : std::nullopt;
    if (!month) return false;
    parts_[kind] = *month + 1;
    rest_.remove_prefix(word.size());
    return true;
  }

  // Where no separator divides it from its neighbor, a part has exactly as many digits as the format shows.
  bool takeNumber(const DatePiece& piece, bool isJoined, bool hasSeparatorBehind) {
    std::string digits(rest_.begin(), std::ranges::find_if_not(rest_, isDigit));
    if (!hasSeparatorBehind) digits.resize(std::min(digits.size(), std::size_t(piece.width)));
    if (isJoined && digits.size() != std::size_t(piece.width)) return false;
    rest_.remove_prefix(digits.size());

    if (piece.kind == PartKind::year) {
      const bool mustBeWhole = !last_ && std::size_t(piece.width) == fullYearDigits;
      if (digits.size() != fullYearDigits && (digits.size() != 2 || mustBeWhole)) return false;
      parts_.yearDigits = digits.size();
    } else if (digits.empty() || digits.size() > (piece.kind == PartKind::subsecond ? std::size_t(microsecondDigits) : 2)) {
      return false;
    }
    if (piece.kind == PartKind::subsecond) digits.resize(microsecondDigits, '0');
    parts_[piece.kind] = parseLeadingInteger(digits);
    return true;
  }

  std::string_view rest_;
  TypedParts& parts_;

  // The part that has been read last, and the literals behind it.
  std::optional<PartKind> last_;
  std::string literal_;
};

// Completes what a person has typed by what the cell does not show.
class TypedDate {
 public:
  TypedDate(const DatePieces& pieces, const TypedParts& parts, const VnDateTime* oldValue)
      : pieces_(pieces), parts_(parts), old_(oldValue ? *oldValue : none()) {}

  std::optional<VnDateTime> value(DateKind kind) const {
    const std::optional<VnDateTime> time = timeOfDay();
    const std::optional<VnDateTime> date = kind == DateKind::time ? time : day();
    if (!time || !date) return std::nullopt;

    VnDateTime value = withDateOf(*time, *date);
    if (kind == DateKind::time) value.year = noDate;
    if (kind == DateKind::date) {
      if (value.hour != 0 || value.minute != 0 || value.second != 0 || value.microseconds != 0) return std::nullopt;
      value.hour = noTime;
    }
    return value;
  }

 private:
  static VnDateTime none() {
    VnDateTime value{};
    value.year = noDate;
    value.hour = noTime;
    return value;
  }

  bool shows(PartKind kind) const { return std::ranges::find(pieces_, kind, &DatePiece::kind) != pieces_.end(); }
  bool isMissing(PartKind kind) const { return shows(kind) && !parts_[kind]; }

  std::optional<VnDateTime> day() const {
    const bool showsDate = std::ranges::any_of(pieces_, isPartOfDate, &DatePiece::kind);
    if (isMissing(PartKind::day) || isMissing(PartKind::month)) return std::nullopt;

    const VnDateTime base = hasDate(old_) ? old_ : currentDateTime();
    const bool keepsDay = hasDate(old_) || !showsDate;
    const int year = parts_[PartKind::year].value_or(base.year + VN_BASE_YEAR);
    const int month = parts_[PartKind::month].value_or(keepsDay ? base.month + 1 : 1);
    if (parts_[PartKind::day]) return makeDateTime(year, month, *parts_[PartKind::day]);

    // A hidden 31 becomes the last day of a shorter month.
    std::optional<VnDateTime> date;
    for (int day = keepsDay ? base.day : 1; day > 0 && !date; day--) date = makeDateTime(year, month, day);
    return date;
  }

  // A time that the cell shows is midnight if it has been left out.
  std::optional<VnDateTime> timeOfDay() const {
    const bool hasTypedTime = parts_[PartKind::hour] || parts_[PartKind::minute] || parts_[PartKind::second];
    const bool showsTime = std::ranges::any_of(pieces_, isPartOfTime, &DatePiece::kind);
    const bool keepsTime = hasTime(old_) && (hasTypedTime || !showsTime);
    if (parts_[PartKind::hour] && isMissing(PartKind::minute)) return std::nullopt;

    const auto partOf = [&](PartKind kind, int hidden) { return parts_[kind].value_or(keepsTime && !shows(kind) ? hidden : 0); };
    int hour = partOf(PartKind::hour, old_.hour);
    if (const std::optional<int>& isAfternoon = parts_[PartKind::amPm]) {
      constexpr int noon = hoursPerDay / 2;
      if (!parts_[PartKind::hour] || hour > noon) return std::nullopt;
      hour = hour % noon + *isAfternoon * noon;
    }

    // The fraction belongs to its second.
    const int hiddenFraction = parts_[PartKind::second] || shows(PartKind::second) ? 0 : int(old_.microseconds);
    return makeDateTime(VN_BASE_YEAR, 1, 1, hour, partOf(PartKind::minute, old_.minute), partOf(PartKind::second, old_.second),
                        partOf(PartKind::subsecond, hiddenFraction));
  }

  const DatePieces& pieces_;
  const TypedParts& parts_;
  const VnDateTime old_;
};

// Seconds and their fraction can be typed also where the cell does not show them.
DatePieces withSmallestParts(DatePieces pieces) {
  const auto last = std::find_if(pieces.rbegin(), pieces.rend(), [](const DatePiece& piece) { return piece.kind != PartKind::literal; });
  if (last == pieces.rend()) return pieces;

  DatePieces added;
  if (last->kind == PartKind::minute) added = {{.kind = PartKind::literal, .text = ":"}, {.kind = PartKind::second, .width = 1}};
  if (last->kind == PartKind::minute || last->kind == PartKind::second) {
    added.push_back({.kind = PartKind::literal, .text = ":"});
    added.push_back({.kind = PartKind::subsecond, .width = 1});
  }
  pieces.insert(last.base(), added.begin(), added.end());
  return pieces;
}

// Returns pieces for a date with its whole year in this order, and for the time as the cell shows it.
DatePieces wholeDateInOrder(DateOrder order, const DatePieces& pieces) {
  const DatePiece separator{.kind = PartKind::literal, .text = "-"};
  const DatePiece day{.kind = PartKind::day, .width = 1};
  const DatePiece month{.kind = PartKind::month, .width = 1};
  const DatePiece year{.kind = PartKind::year, .width = int(fullYearDigits)};
  DatePieces result = order == DateOrder::yearMonthDay   ? DatePieces{year, separator, month, separator, day}
                      : order == DateOrder::dayMonthYear ? DatePieces{day, separator, month, separator, year}
                                                         : DatePieces{month, separator, day, separator, year};

  const auto time = std::ranges::find_if(pieces, isPartOfTime, &DatePiece::kind);
  if (time != pieces.end()) result.push_back({.kind = PartKind::literal, .text = " "});
  std::copy_if(time, pieces.end(), std::back_inserter(result), [](const DatePiece& piece) { return !isPartOfDate(piece.kind); });
  return result;
}

// Databases write a date with its midnight, which can also stand behind a date in a cell without a time.
DatePieces withMidnight(DatePieces pieces) {
  if (std::ranges::any_of(pieces, isPartOfTime, &DatePiece::kind)) return pieces;
  const DatePiece time[] = {{.kind = PartKind::literal, .text = " "},
                            {.kind = PartKind::hour, .width = 1},
                            {.kind = PartKind::literal, .text = ":"},
                            {.kind = PartKind::minute, .width = 1}};
  pieces.insert(pieces.end(), std::begin(time), std::end(time));
  return pieces;
}

}  // namespace

std::optional<VnDateTime> readTypedDate(std::span<const DisplayFormat::Piece> formatPieces, std::string_view text,
                                        const VnDateTime* oldValue, DateKind kind) {
  DatePieces pieces(formatPieces.begin(), formatPieces.end());
  std::erase_if(pieces, [](const DatePiece& piece) {
    const bool isWeekday = piece.kind == PartKind::day && piece.width >= shortNameLength;
    return isWeekday || piece.kind == PartKind::amPm;
  });
  const bool showsDate = std::ranges::any_of(pieces, isPartOfDate, &DatePiece::kind);
  if (kind == DateKind::date && showsDate) pieces = withMidnight(std::move(pieces));

  std::string typed = withOrdinaryBlanks(text);
  const std::optional<int> isAfternoon = removeWeekdayAndAmPm(typed);
  std::string numbers = typed;
  const std::optional<int> namedMonth = removeMonth(numbers);
  TypedParts parts;
  const auto readParts = [&](std::string_view source, std::optional<int> month, const DatePieces& order) {
    parts = {};
    parts[PartKind::month] = month;
    parts[PartKind::amPm] = isAfternoon;
    return PartReader(source, parts).read(withSmallestParts(order));
  };
  const auto readInOrder = [&](DatePieces order) -> std::optional<VnDateTime> {
    if (!readParts(typed, std::nullopt, order)) {
      // The name of a month can also stand elsewhere.
      const bool isElsewhere = namedMonth && std::erase_if(order, [](const DatePiece& piece) { return piece.kind == PartKind::month; }) > 0;
      if (!isElsewhere || !readParts(numbers, namedMonth, order)) return std::nullopt;
    }

    // Two digits mean a year near the old one.
    std::optional<int>& year = parts[PartKind::year];
    const bool hasOldYear = oldValue && hasDate(*oldValue);
    if (parts.yearDigits == 2) year = hasOldYear ? expandTwoDigitYear(*year, oldValue->year + VN_BASE_YEAR) : expandTwoDigitYear(*year);

    return TypedDate(pieces, parts, oldValue).value(kind);
  };

  if (const auto date = readInOrder(pieces)) return date;
  if (!showsDate) return std::nullopt;
  if (const auto date = readInOrder(wholeDateInOrder(DateOrder::yearMonthDay, pieces))) return date;

  const auto first = std::ranges::find_if(pieces, isPartOfDate, &DatePiece::kind);
  if (first->kind != PartKind::year) return std::nullopt;
  const auto date = readInOrder(wholeDateInOrder(localeSettings().dateOrder, pieces));
  return parts.yearDigits == fullYearDigits ? date : std::nullopt;
}

}  // namespace vm
