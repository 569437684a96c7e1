// DisplayFormat::parse turns a text that a person has made out of a formatted value back into a value. It follows the pieces that
// displayformat.cpp writes, and takes from the old value what they do not show. Texts are read in textreader.cpp.

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <iterator>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/database/dbnumber.h"
#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/formattedtext.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

using Piece = DisplayFormat::Piece;
using PieceKind = DisplayFormat::PieceKind;
using Section = DisplayFormat::Section;
using Pieces = FormatPieces;

// ---- Numbers ----

bool isNumeric(const Piece& piece) { return piece.kind != PieceKind::literal; }

// A number in the notation for programs, and how many bytes of the section's literals the text had.
struct ReadNumber {
  std::string number;

  // The text without the literals around the digits.
  std::string typedDigits{};
  std::size_t literalSize = 0;
  bool hasAllLiterals = false;

  bool hasSign = false;
  bool isNegative() const { return number.starts_with('-'); }

  int decimals() const {
    const std::size_t point = number.find('.');
    return point == number.npos ? 0 : int(std::ranges::count_if(number.substr(point, number.find('e') - point), isDigit));
  }
};

// What a text has between its digits: the separators of a number, or also the marks of the format, as in 555-1234.
enum class InnerMarks { ofNumber, ofFormat };

std::string_view withoutHyphensAtEnd(std::string_view text) { return text.substr(0, text.find_last_not_of("- ") + 1); }

std::string withoutMarksOfFormat(std::string digits, Pieces pieces, bool groupsThousands) {
  // The marks follow each other in the order of the format, behind the sign.
  std::size_t begin = digits.starts_with('-') ? 1 : 0;
  for (const Piece& piece : pieces) {
    if (piece.kind != PieceKind::literal) continue;
    const std::size_t literal = digits.find(piece.text, begin);
    const std::string_view mark = withoutHyphensAtEnd(piece.text);
    if (literal != digits.npos) {
      digits.erase(literal, piece.text.size());
      begin = literal;
    } else if (!mark.empty() && digits.size() >= begin + mark.size() && digits.ends_with(mark)) {
      // The text ends here, and the blanks and hyphens at its end have been removed.
      digits.resize(digits.size() - mark.size());
    }
  }
  if (groupsThousands) std::erase_if(digits, [](char c) { return localeSettings().isThousandsSeparator(c); });
  return digits;
}

// Returns whether a person has written the digits before the point, possibly with the marks of an amount, as the section writes them.
bool hasDigitMarks(const Section& section, std::string_view text, std::string_view digits) {
  const auto isSame = [](char a, char b) { return isSameSeparator(a, b); };
  std::string written;
  for (std::size_t i = 0; i < digits.size(); i++) written += digits[i] + section.separatorInFrontOf(int(digits.size() - 1 - i));

  // A zero in front is only written where the format demands one.
  const auto places = std::size_t(std::ranges::find(section.pieces, PieceKind::integerPart, &Piece::kind)->width);
  const bool hasNeedlessZero = digits.starts_with('0') && digits.size() > places;
  return !hasNeedlessZero && std::ranges::equal(text, written, isSame);
}

// Removes the marks between the digits of an amount, such as the blank of "12 345.67", if all of them stand where the format writes them.
// Any other text stays as it is, and is a number only if the user's settings write it so: 12 50 is probably 12.50.
std::string withoutDigitMarks(const Section& section, std::string text) {
  constexpr std::size_t longestNumber = 1000;
  if (section.digitMarks.empty() || text.size() > longestNumber) return text;

  // The mark can also be the one that separates the decimals, as in "1.234.50". The longest text that fits is the one before them.
  const std::size_t begin = std::min(text.find_first_of("0123456789"), text.size());
  for (std::size_t end = text.size(); end > begin; end--) {
    const bool endsWithDigit = isDigit(text[end - 1]) && (end == text.size() || !isDigit(text[end]));
    if (!endsWithDigit) continue;

    const std::string_view integer = std::string_view(text).substr(begin, end - begin);
    std::string digits;
    std::ranges::copy_if(integer, std::back_inserter(digits), isDigit);
    if (hasDigitMarks(section, integer, digits)) return text.replace(begin, integer.size(), digits);
  }
  return text;
}

// The literals around the digits are skipped where the text has them.
std::optional<ReadNumber> readNumber(const Section& section, std::string_view text, InnerMarks marks) {
  const Pieces pieces = section.pieces;
  const auto first = std::ranges::find_if(pieces, isNumeric);
  if (first == pieces.end()) return std::nullopt;
  const auto last = std::find_if(pieces.rbegin(), pieces.rend(), isNumeric).base();
  const std::string before = joinLiterals({pieces.begin(), first});
  const std::string after = joinLiterals({last, pieces.end()});

  // Without a section of its own, a negative number is written as "$-5", but people also type "-$5".
  std::string digits;
  text = trimSurroundingBlanks(text);
  const bool hasPercentSign = text.find('%') != text.npos;
  if (!before.empty() && (text.starts_with('-') || text.starts_with('+')) && startsWithIgnoringCase(text.substr(1), before)) {
    digits = text.front();
    text.remove_prefix(1);
  }

  ReadNumber result;
  const bool hasBefore = removePrefix(text, before);
  const bool hasAfter = text.size() >= after.size() && mbcs::compareNoCase(text.substr(text.size() - after.size()), after) == 0;
  if (hasAfter) text.remove_suffix(after.size());
  result.literalSize = (hasBefore ? before.size() : 0) + (hasAfter ? after.size() : 0);
  result.hasAllLiterals = hasBefore && hasAfter;

  digits += trimSurroundingBlanks(text);

  // A short number can end at a hyphen that the format writes between its digits, as 555- in "000-0000". That is no sign.
  const bool hasHyphen = std::any_of(first, last, [](const Piece& piece) { return piece.text.find('-') != piece.text.npos; });
  if (hasHyphen) digits.resize(withoutHyphensAtEnd(digits).size());
  digits = withoutDigitMarks(section, std::move(digits));
  result.typedDigits = digits;
  if (marks == InnerMarks::ofFormat) digits = withoutMarksOfFormat(std::move(digits), std::span(first, last), section.groupsThousands);

  // As in a spreadsheet, 25 is 25% where the format shows percentages. The sign stands before the end of (25) or 25-.
  const bool isPercentage = section.isPercentage && (hasPercentSign || !section.needsPercentSign);
  if (isPercentage && digits.find('%') == digits.npos) {
    // "12.-" is a price.
    if (!isNumber(UserText(digits))) return std::nullopt;
    digits.insert(digits.find_last_not_of(" )-") + 1, 1, '%');
  }

  const std::optional<std::string> number = toNumberLiteral(UserText(digits));
  if (!number) return std::nullopt;
  result.number = *number;
  result.hasSign = digits.starts_with('+') || number->starts_with('-');
  return result;
}

// A format such as "000-0000" writes hyphens itself, so -1234 can be what is left of 555-1234, and in "(00)-000" parentheses are no minus.
// Returns whether what looks like the sign of the text can be such a mark. With more of them than the format writes, one must be the sign.
bool hasUnclearSign(Pieces pieces, std::string_view text, bool mayBeRestOfShownText) {
  const auto firstNumber = std::ranges::find_if(pieces, isNumeric);
  const auto lastNumber = std::find_if(pieces.rbegin(), pieces.rend(), isNumeric).base();
  const std::string_view textInFront = text.substr(0, text.find_first_of("0123456789"));
  const std::string_view textBehind = text.substr(std::min(text.find_last_of("0123456789"), text.size()));

  bool isUnclear = false;
  for (const char sign : {'-', '('}) {
    const auto countMarks = [sign](Pieces some) {
      std::ptrdiff_t count = 0;
      for (const Piece& piece : some) count += std::ranges::count(piece.text, sign);
      return count;
    };
    if (std::ranges::count(text, sign) > countMarks(pieces)) return false;
    const bool isMarkInFront = textInFront.find(sign) != text.npos && countMarks({pieces.begin(), lastNumber}) > 0;
    const bool isMarkBehind = textBehind.find(sign) != text.npos && countMarks({firstNumber, pieces.end()}) > 0;
    isUnclear = isUnclear || isMarkBehind || (isMarkInFront && (sign == '(' || mayBeRestOfShownText));
  }
  return isUnclear;
}

// Where marks stand between the digits, as in 555-1234, their places depend on how many digits there are. Whoever adds or removes one
// leaves the marks where the cell has put them. Returns the number without them, or nullopt if the text is no such correction or not clear.
std::optional<std::string> readCorrectedGroups(Pieces pieces, std::string_view shownText, std::string_view text) {
  const auto isSignOrDigit = [](char c) { return isDigit(c) || c == '-' || localeSettings().isDecimalSeparator(c); };
  if (std::ranges::find(pieces, PieceKind::digitGroup, &Piece::kind) == pieces.end()) return std::nullopt;
  if (shownText.starts_with('-') || text.starts_with('-')) return std::nullopt;

  std::vector<ShownCharacter> shown;
  const auto add = [&shown](std::string_view characters, bool isLiteral) {
    for (const std::string_view character : splitCharacters(characters)) shown.push_back({character, isLiteral});
  };
  for (const Piece& piece : pieces) {
    if (piece.kind != PieceKind::literal) continue;
    const std::size_t begin = shownText.find(piece.text);
    const bool mayBelongToNumber = piece.text != "-" && std::ranges::any_of(piece.text, isSignOrDigit);
    if (begin == shownText.npos || mayBelongToNumber) return std::nullopt;
    add(shownText.substr(0, begin), false);
    add(shownText.substr(begin, piece.text.size()), true);
    shownText.remove_prefix(begin + piece.text.size());
  }
  add(shownText, false);

  // A number does not keep the zeros in front of it.
  std::string digits;
  const std::vector<std::optional<std::size_t>> origins = compareWithShown(shown, text);
  const std::vector<std::string_view> typed = splitCharacters(text);
  for (std::size_t i = 0; i < typed.size(); i++) {
    if (!origins[i] || !shown[*origins[i]].isLiteral) digits += typed[i];
  }
  const bool isNumber = !digits.empty() && std::ranges::all_of(digits, isDigit) && (digits == "0" || digits.front() != '0');
  return isNumber ? std::optional(digits) : std::nullopt;
}

// Returns nullopt for a number that is too large, or has more digits than can be stored.
std::optional<DbValue> toNumberValue(const std::string& number) {
  if (const auto exact = Decimal::parse(number)) return *exact;
  const auto value = parseNumber(ProgramText(number));
  return value && isAsWritten(*value, number) ? std::optional<DbValue>(*value) : std::nullopt;
}

// A double could not tell two codes of 18 digits apart.
bool areEqualNumbers(const DbValue& a, const DbValue& b) {
  const auto* const decimalA = std::get_if<Decimal>(&a);
  const auto* const decimalB = std::get_if<Decimal>(&b);
  return decimalA && decimalB ? *decimalA == *decimalB : numberOf(a) == numberOf(b);
}

DbValue negated(const DbValue& value) {
  if (const auto* const decimal = std::get_if<Decimal>(&value)) return Decimal{-decimal->units, decimal->scale};
  if (const auto* const integer = std::get_if<std::int64_t>(&value)) return -*integer;
  if (const auto* const number = std::get_if<double>(&value)) return -*number;
  return value;
}

bool isNegativeNumber(const DbValue& value) {
  if (const auto* const decimal = std::get_if<Decimal>(&value)) return decimal->units < 0;
  if (const auto* const integer = std::get_if<std::int64_t>(&value)) return *integer < 0;
  const auto* const number = std::get_if<double>(&value);
  return number && *number < 0;
}

// ---- Dates ----

bool isDatePart(PieceKind kind) { return kind == PieceKind::day || kind == PieceKind::month || kind == PieceKind::year; }
bool isTimePart(PieceKind kind) { return kind >= PieceKind::hour && kind <= PieceKind::amPm; }
bool showsDate(Pieces pieces) { return std::ranges::any_of(pieces, isDatePart, &Piece::kind); }
bool showsTime(Pieces pieces) { return std::ranges::any_of(pieces, isTimePart, &Piece::kind); }
bool shows(Pieces pieces, PieceKind kind) { return std::ranges::find(pieces, kind, &Piece::kind) != pieces.end(); }
bool showsYear(Pieces pieces) { return shows(pieces, PieceKind::year); }
bool writesHyphens(Pieces pieces) {
  return std::ranges::any_of(pieces, [](const Piece& piece) { return piece.text.find('-') != piece.text.npos; });
}
bool beginsWithYear(Pieces pieces) {
  const auto first = std::ranges::find_if(pieces, isDatePart, &Piece::kind);
  return first != pieces.end() && first->kind == PieceKind::year;
}

// Literals and AM/PM add nothing to how exactly a format shows a date or time.
DateUnit unitOf(const Piece& piece) {
  switch (piece.kind) {
    case PieceKind::month:
      return DateUnit::month;
    case PieceKind::day:
      return DateUnit::day;
    case PieceKind::hour:
      return DateUnit::hour;
    case PieceKind::minute:
      return DateUnit::minute;
    case PieceKind::second:
      return DateUnit::second;
    case PieceKind::subsecond:
      return fractionUnit(std::size_t(piece.width));
    default:
      return DateUnit::year;
  }
}

// The parts that a text has. For the others, the format or the old value stand in.
struct ReadParts {
  bool hasDate() const { return year || month || day; }

  std::optional<int> year{};
  std::size_t yearDigits = 0;
  bool hasMixedSeparators = false;
  std::optional<int> month{};  // from 1
  std::optional<int> day{};
  std::optional<int> hour{};
  std::optional<int> minute{};
  std::optional<int> second{};
  std::optional<int> microseconds{};
  std::optional<bool> isAfternoon{};

  // Sunday is 0.
  std::optional<int> weekday{};
  DateUnit smallestUnit = DateUnit::year;
};

// Reads a text in the order of a format's pieces. Parts may be left out at the end of the text, but not between others. The functions
// return false if the text does not continue as it must.
class DateReader {
 public:
  DateReader(Pieces pieces, std::string_view text, const VnDateTime* oldValue)
      : pieces_(pieces), rest_(trimSurroundingBlanks(text)), oldValue_(oldValue) {}

  std::optional<ReadParts> read() {
    if (rest_.empty() || !readParts() || parts_.yearDigits == 1) return std::nullopt;

    // Where the format has 2025-06-05, a person who writes 05-06-25 or 5-Mar-27 may not begin with the year.
    const bool isDate = parts_.month && parts_.day;
    const bool mayEndWithYear = hasShortYearInFront_ && (isDate || !hasDateSeparator_);
    const bool hasOtherNotation = hasNameForNumber_ || (isDate && !hasDateSeparator_);
    return mayEndWithYear || (hasYearOfTwoDigitsInFront_ && hasOtherNotation) ? std::nullopt : std::optional(parts_);
  }

  // Returns whether two parts of the date have the format's separator between them. They are then in the order of the format too.
  bool hasDateSeparator() const { return hasDateSeparator_; }

 private:
  bool readParts() {
    std::string literal;
    for (std::size_t index = 0; index < pieces_.size(); index++) {
      const PieceKind kind = pieces_[index].kind;
      if (kind == PieceKind::literal) {
        literal += withOrdinaryBlanks(pieces_[index].text);
        continue;
      }
      if (!takeSeparator(literal, kind)) return false;
      if (rest_.empty()) return true;

      lastPart_ = kind;
      if (!readPart(index)) return false;
      literal.clear();
    }
    rest_ = trimLeadingBlanks(rest_);
    removePrefix(rest_, trimSurroundingBlanks(literal));
    return rest_.empty() || readFurtherTime();
  }

  bool beginsWithDigit() const { return !rest_.empty() && isDigit(rest_.front()); }

  bool takeBlanks() {
    const std::size_t size = rest_.size();
    rest_ = trimLeadingBlanks(rest_);
    return rest_.size() < size;
  }

  // Returns whether people write this character between the last part and the next one, whatever the format has there.
  bool isUsualSeparator(char c, PieceKind next) const {
    const LocaleSettings& settings = localeSettings();
    if (isDatePart(*lastPart_) && isDatePart(next)) return settings.isDateSeparator(c);
    if (!isTimePart(*lastPart_) || !isTimePart(next) || next == PieceKind::amPm) return false;
    return next == PieceKind::subsecond ? c == '.' || c == settings.decimalSeparator : settings.isTimeSeparator(c);
  }

  // Takes the one separator that stands between two parts: the literal of the format or a usual character, with or without blanks around
  // it, or just blanks.
  bool takeSeparator(std::string_view literal, PieceKind next) {
    const std::string_view mark = trimSurroundingBlanks(literal);
    const std::string_view text = rest_;
    const bool hasBlanks = takeBlanks();
    const bool hasMark = !mark.empty() && removePrefix(rest_, mark);
    const bool hasUsualMark = !hasMark && lastPart_ && !rest_.empty() && isUsualSeparator(rest_.front(), next);
    if (hasUsualMark) rest_.remove_prefix(1);
    takeBlanks();
    if (!lastPart_ || rest_.empty()) return true;

    const bool isOfFormat = hasMark || (mark.empty() && !hasUsualMark);
    if (isDatePart(*lastPart_) && isDatePart(next)) {
      hasDateSeparator_ |= isOfFormat;
      const DateSeparator separator{std::string(literal), text.substr(0, text.size() - rest_.size())};
      parts_.hasMixedSeparators |= !hasName_ && separator.literal == dateSeparator_.literal && separator.text != dateSeparator_.text;
      dateSeparator_ = separator;
    }
    if (hasMark || hasUsualMark || literal.empty()) return true;

    // In a time, blanks do not stand for a colon. Digits and letters need nothing between them, as in 5Jun2025.
    const bool isInTime = isTimePart(*lastPart_) && isTimePart(next);
    return (hasBlanks && (!isInTime || mark.empty())) || lastPartIsName_ == beginsWithDigit();
  }

  std::string_view takeLetters() {
    const std::string_view letters(rest_.begin(), std::ranges::find_if_not(rest_, isAsciiLetter));
    rest_.remove_prefix(letters.size());
    lastPartIsName_ = hasName_ = true;
    return letters;
  }

  // Without a separator in the format, a part has exactly as many digits as its letters.
  std::optional<std::string_view> takeDigits(std::size_t index, std::size_t maxCount) {
    const bool isClosed = index + 1 < pieces_.size() && pieces_[index + 1].kind != PieceKind::literal && pieces_[index].width > 1;
    std::string_view digits(rest_.begin(), std::ranges::find_if_not(rest_, isDigit));
    if (isClosed) digits = digits.substr(0, std::size_t(pieces_[index].width));
    if (digits.empty() || digits.size() > maxCount) return std::nullopt;
    rest_.remove_prefix(digits.size());
    lastPartIsName_ = false;
    return digits;
  }

  void addUnit(DateUnit unit) { parts_.smallestUnit = std::max(parts_.smallestUnit, unit); }

  bool readNumber(std::size_t index, std::optional<int>& part, DateUnit unit) {
    const auto digits = takeDigits(index, 2);
    if (!digits) return false;
    part = parseLeadingInteger(*digits);
    addUnit(unit);
    return true;
  }

  bool readYear(std::size_t index) {
    const auto digits = takeDigits(index, fullYearDigits);
    if (!digits || digits->size() == fullYearDigits - 1) return false;

    parts_.yearDigits = digits->size();
    const int number = parseLeadingInteger(*digits);
    const bool hasOldYear = oldValue_ && hasDate(*oldValue_);
    parts_.year = digits->size() == fullYearDigits ? number
                  : hasOldYear                     ? expandTwoDigitYear(number, oldValue_->year + VN_BASE_YEAR)
                                                   : expandTwoDigitYear(number);
    hasYearOfTwoDigitsInFront_ = !parts_.month && !parts_.day && digits->size() < fullYearDigits;
    hasShortYearInFront_ = hasYearOfTwoDigitsInFront_ && int(digits->size()) < pieces_[index].width;
    return true;
  }

  bool readMonth(std::size_t index) {
    if (beginsWithDigit()) return readNumber(index, parts_.month, DateUnit::month);
    hasNameForNumber_ = pieces_[index].width < shortNameLength;
    const std::optional<int> month = findMonth(takeLetters());
    if (!month) return false;
    parts_.month = *month + 1;
    addUnit(DateUnit::month);
    return true;
  }

  // The name of a weekday may be left out, together with the separator behind it.
  bool readDay(std::size_t index) {
    if (pieces_[index].width < shortNameLength) return readNumber(index, parts_.day, DateUnit::day);
    const std::string_view text = rest_;
    parts_.weekday = findDay(takeLetters());
    if (parts_.weekday) return true;
    rest_ = text;
    lastPart_.reset();
    return true;
  }

  bool readFraction(std::size_t index) {
    const auto digits = takeDigits(index, microsecondDigits);
    if (!digits) return false;
    std::string padded(*digits);
    padded.resize(microsecondDigits, '0');
    parts_.microseconds = parseLeadingInteger(padded);
    addUnit(fractionUnit(digits->size()));
    return true;
  }

  // Without a marker, the hour is one of a 24-hour clock.
  bool readAmPm() {
    const std::string_view marker = takeLetters();
    if (marker.empty()) return true;

    const char first = asciiLower(marker.front());
    const bool isComplete = marker.size() == 1 || (marker.size() == 2 && asciiLower(marker.back()) == 'm');
    if ((first != 'a' && first != 'p') || !isComplete) return false;
    parts_.isAfternoon = first == 'p';
    return true;
  }

  bool readPart(std::size_t index) {
    switch (pieces_[index].kind) {
      case PieceKind::day:
        return readDay(index);
      case PieceKind::month:
        return readMonth(index);
      case PieceKind::year:
        return readYear(index);
      case PieceKind::hour:
        return readNumber(index, parts_.hour, DateUnit::hour);
      case PieceKind::minute:
        return readNumber(index, parts_.minute, DateUnit::minute);
      case PieceKind::second:
        return readNumber(index, parts_.second, DateUnit::second);
      case PieceKind::subsecond:
        return readFraction(index);
      default:
        return readAmPm();
    }
  }

  // A person may add what the format hides of the time of day: all of it, the seconds or the "pm".
  bool readFurtherTime() {
    std::string text;
    for (const std::optional<int>& part : {parts_.hour, parts_.minute, parts_.second}) {
      if (part) text += (text.empty() ? "" : ":") + std::string(*part < 10 ? "0" : "") + std::to_string(*part);
    }
    const bool endsWithTime = parts_.hour && lastPart_ && isTimePart(*lastPart_) && !parts_.isAfternoon && !parts_.microseconds;
    if (showsTime(pieces_) && !endsWithTime) return false;
    const auto time = readDateTime(UserText(text.append(rest_)), DateKind::time, DateOrder::monthDayYear);
    if (!time) return false;

    parts_.hour = time->value.hour;
    parts_.minute = time->value.minute;
    if (time->smallestUnit > DateUnit::minute || !showsTime(pieces_)) {
      parts_.second = time->value.second;
      parts_.microseconds = int(time->value.microseconds);
    }
    addUnit(time->smallestUnit);
    return true;
  }

  const Pieces pieces_;
  std::string_view rest_;
  const VnDateTime* const oldValue_;
  // What stood between the last two parts of the date, and what the format has there.
  struct DateSeparator {
    std::string literal{};
    std::string_view text{};
  };
  DateSeparator dateSeparator_;
  bool hasName_ = false;

  ReadParts parts_;

  // The part before the next one, or nullopt where a separator is not needed.
  std::optional<PieceKind> lastPart_;
  bool lastPartIsName_ = false;
  bool hasDateSeparator_ = false;
  // The text begins with a year of two digits, and perhaps the format has four there.
  bool hasYearOfTwoDigitsInFront_ = false;
  bool hasShortYearInFront_ = false;

  // The text has the name of a month where the format has its number.
  bool hasNameForNumber_ = false;
};

// Completes what a person has written by what the format hides.
class DateCompletion {
 public:
  DateCompletion(Pieces pieces, const ReadParts& parts, const VnDateTime* oldValue)
      : pieces_(pieces), parts_(parts), oldValue_(oldValue), today_(currentDateTime()) {}

  std::optional<VnDateTime> complete(DateKind kind) const {
    const auto time = completeTime();
    auto value = kind == DateKind::time ? time : completeDate();
    if (!value || !time || (kind != DateKind::time && !hasWeekdayOf(*value))) return std::nullopt;
    if (kind == DateKind::time) {
      value->year = noDate;
      return value;
    }

    value->hour = time->hour;
    value->minute = time->minute;
    value->second = time->second;
    value->microseconds = time->microseconds;
    if (kind == DateKind::dateTime) return value;

    // A date cannot keep a time of day, so it refuses any but the midnight that a format may show.
    const bool hasTimeOfDay = value->hour != 0 || value->minute != 0 || value->second != 0 || value->microseconds != 0;
    value->hour = noTime;
    return hasTimeOfDay ? std::nullopt : value;
  }

 private:
  bool shows(PieceKind kind) const { return std::ranges::find(pieces_, kind, &Piece::kind) != pieces_.end(); }

  // Whoever corrects the day of a date leaves the name of the old weekday beside it.
  bool hasWeekdayOf(const VnDateTime& date) const {
    const bool isOld = oldValue_ && hasDate(*oldValue_) && parts_.weekday == dayOfWeek(*oldValue_);
    return !parts_.weekday || isOld || parts_.weekday == dayOfWeek(date);
  }

  // A year that has been left out is the old one or the current one. Where the cell shows a date and was empty, the text must have one, and
  // a day needs its month.
  std::optional<VnDateTime> completeDate() const {
    const VnDateTime* const old = oldValue_ && hasDate(*oldValue_) ? oldValue_ : nullptr;
    const VnDateTime& base = old ? *old : today_;
    if (!showsDate(pieces_)) return makeDateTime(base.year + VN_BASE_YEAR, base.month + 1, base.day);

    const int year = parts_.year.value_or(base.year + VN_BASE_YEAR);
    const int hiddenMonth = old ? old->month + 1 : 1;
    const int hiddenDay = old ? old->day : 1;
    if ((!parts_.month && shows(PieceKind::month)) || (!parts_.day && showsDayNumber())) return std::nullopt;

    if (!old && !parts_.month && (parts_.day || !parts_.year)) return std::nullopt;

    const int month = parts_.month.value_or(hiddenMonth);
    if (parts_.day) return makeDateTime(year, month, *parts_.day);

    // A hidden 31 becomes the last day of a shorter month.
    for (int day = hiddenDay; day > 0; day--) {
      if (const auto date = makeDateTime(year, month, day)) return date;
    }
    return std::nullopt;
  }

  bool showsDayNumber() const {
    return std::ranges::any_of(pieces_, [](const Piece& piece) { return piece.kind == PieceKind::day && piece.width < shortNameLength; });
  }

  // A shown part that has been left out is 0, except for the minutes of an hour. Without its hour, the whole time is midnight. What the
  // format hides stays, but a fraction belongs to its second: whoever types 10:00:00 does not mean 10:00:00.123.
  std::optional<VnDateTime> completeTime() const {
    const bool isLeftOut = shows(PieceKind::hour) && !parts_.hour;
    const VnDateTime* const old = oldValue_ && hasTime(*oldValue_) && !isLeftOut ? oldValue_ : nullptr;
    if (parts_.hour && !parts_.minute && shows(PieceKind::minute)) return std::nullopt;

    std::optional<int> typedHour = parts_.hour;
    if (typedHour && parts_.isAfternoon) {
      constexpr int noon = hoursPerDay / 2;
      if (*typedHour > noon) return std::nullopt;
      typedHour = *typedHour % noon + (*parts_.isAfternoon ? noon : 0);
    }

    const auto isHidden = [&](PieceKind kind, const std::optional<int>& part) { return !part && !shows(kind); };
    const auto partOf = [&](PieceKind kind, const std::optional<int>& part, int oldPart) {
      return isHidden(kind, part) && old ? oldPart : part.value_or(0);
    };
    const int hour = partOf(PieceKind::hour, typedHour, old ? old->hour : 0);
    const int minute = partOf(PieceKind::minute, parts_.minute, old ? old->minute : 0);
    const int second = partOf(PieceKind::second, parts_.second, old ? old->second : 0);

    const bool isSameSecond = old && hour == old->hour && minute == old->minute && second == old->second;
    const bool keepsFraction = isSameSecond || isHidden(PieceKind::second, parts_.second);
    const int microseconds = partOf(PieceKind::subsecond, parts_.microseconds, old && keepsFraction ? int(old->microseconds) : 0);
    return makeDateTime(VN_BASE_YEAR, 1, 1, hour, minute, second, microseconds);
  }

  const Pieces pieces_;
  const ReadParts& parts_;
  const VnDateTime* const oldValue_;
  const VnDateTime today_;
};

// Returns the order of the parts, or nullopt if the format lacks one of them.
std::optional<DateOrder> orderOfParts(Pieces pieces) {
  const auto positionOf = [&](PieceKind kind) {
    return std::ranges::find_if(
        pieces, [&](const Piece& piece) { return piece.kind == kind && (kind != PieceKind::day || piece.width < shortNameLength); });
  };
  const auto day = positionOf(PieceKind::day);
  const auto month = positionOf(PieceKind::month);
  if (day == pieces.end() || month == pieces.end()) return std::nullopt;
  if (positionOf(PieceKind::year) < std::min(day, month)) return DateOrder::yearMonthDay;
  return day < month ? DateOrder::dayMonthYear : DateOrder::monthDayYear;
}

// Returns the first name of a month in the text, or an empty text.
std::string_view findMonthName(std::string_view text) {
  for (auto begin = std::ranges::find_if(text, isAsciiLetter); begin != text.end();) {
    const auto end = std::find_if_not(begin, text.end(), isAsciiLetter);
    if (findMonth({begin, end})) return {begin, end};
    begin = std::find_if(end, text.end(), isAsciiLetter);
  }
  return {};
}

// Returns whether the format writes the month of a day only as a word. That says nothing about the order in which people write dates with
// digits alone, unless the year comes first.
bool showsMonthAsWord(Pieces pieces) {
  const auto isNumberOfMonth = [](const Piece& piece) { return piece.kind == PieceKind::month && piece.width < shortNameLength; };
  const std::optional<DateOrder> order = orderOfParts(pieces);
  return order && order != DateOrder::yearMonthDay && std::ranges::none_of(pieces, isNumberOfMonth);
}

// Returns the pieces with the day, the month and the year in the order of the user's settings.
std::vector<Piece> inOrderOfSettings(Pieces pieces) {
  constexpr PieceKind orders[][3] = {{PieceKind::month, PieceKind::day, PieceKind::year},
                                     {PieceKind::day, PieceKind::month, PieceKind::year},
                                     {PieceKind::year, PieceKind::month, PieceKind::day}};
  const auto isNumberOfDate = [](const Piece& piece) {
    return isDatePart(piece.kind) && (piece.kind != PieceKind::day || piece.width < shortNameLength);
  };
  std::vector<Piece> parts;
  for (const PieceKind kind : orders[int(localeSettings().dateOrder)])
    std::ranges::copy_if(pieces, std::back_inserter(parts),
                         [&](const Piece& piece) { return piece.kind == kind && isNumberOfDate(piece); });

  std::vector<Piece> result(pieces.begin(), pieces.end());
  auto next = parts.begin();
  for (Piece& piece : result) {
    if (isNumberOfDate(piece)) piece = *next++;
  }
  return result;
}

// Returns whether the text can be the shown one with a number in place of the month's name, as 5 4 2025 for 5 March 2025.
bool replacesMonthName(std::string_view shownText, std::string_view text) {
  const std::string_view name = findMonthName(shownText);
  if (name.empty() || text.size() + name.size() <= shownText.size()) return false;
  const std::size_t begin = std::size_t(name.data() - shownText.data());
  const std::string_view rest = shownText.substr(begin + name.size());
  const std::string_view number = text.substr(begin, text.size() - begin - rest.size());
  return text.starts_with(shownText.substr(0, begin)) && text.ends_with(rest) && std::ranges::all_of(number, isDigit);
}

// Reads a complete date in this order. The time of day stays if neither the format nor the text has one.
std::optional<WrittenDateTime> readCompleteDate(Pieces pieces, std::string_view text, const VnDateTime* oldValue, DateKind kind,
                                                DateOrder order) {
  const bool mayKeepTime = kind == DateKind::dateTime && oldValue && !showsTime(pieces);
  std::optional<WrittenDateTime> written = mayKeepTime ? readDateTime(UserText(text), DateKind::date, order) : std::nullopt;
  const bool keepsTime = written.has_value();
  if (!written) written = readDateTime(UserText(text), kind, order);
  if (!written || !oldValue || !hasDate(written->value) || !hasDate(*oldValue)) return written;

  const VnDateTime date = written->value;
  VnDateTime& value = written->value;
  if (keepsTime) value = withDateOf(*oldValue, date);
  const bool hidesSeconds = showsTime(pieces) && !shows(pieces, PieceKind::second);
  if (hidesSeconds && written->smallestUnit == DateUnit::minute && hasTime(*oldValue)) {
    value.second = oldValue->second;
    value.microseconds = oldValue->microseconds;
  }

  // Two digits mean a year near the old one.
  if (written->yearDigits == fullYearDigits) return written;
  const int nearYear = expandTwoDigitYear((date.year + VN_BASE_YEAR) % 100, oldValue->year + VN_BASE_YEAR);
  value.year = nearYear - VN_BASE_YEAR;
  return makeDateTime(nearYear, value.month + 1, value.day) ? written : std::nullopt;
}

struct DateReading {
  std::optional<WrittenDateTime> written{};

  // Whether the text has the form of the format, even if there is no such date.
  bool followsFormat = false;
  bool hasDateSeparator = false;
};

DateReading readInFormat(Pieces pieces, std::string_view text, const VnDateTime* oldValue, DateKind kind) {
  DateReader reader(pieces, text, oldValue);
  const std::optional<ReadParts> parts = reader.read();
  if (!parts) return {.hasDateSeparator = reader.hasDateSeparator()};

  DateReading reading{.followsFormat = parts->hour || reader.hasDateSeparator(), .hasDateSeparator = reader.hasDateSeparator()};
  if (const auto value = DateCompletion(pieces, *parts, oldValue).complete(kind))
    reading.written = {.value = *value,
                       .smallestUnit = parts->smallestUnit,
                       .namesDate = parts->hasDate(),
                       .yearDigits = parts->yearDigits,
                       .hasMixedSeparators = parts->hasMixedSeparators};
  return reading;
}

// Where a format hides a part of the date, a further number can be a slip or belong to a time. Returns whether a date in another notation
// than that of the format is surely meant.
bool isClearDate(Pieces pieces, const WrittenDateTime& date) {
  const bool showsWholeDate = showsYear(pieces) && shows(pieces, PieceKind::day);
  if (!date.namesDate || showsWholeDate) return true;
  if (date.hasMixedSeparators || date.yearDigits < 2) return false;

  // "Sep 20 25" can be a slip in "Sep 2025", and "7.23. November" one in "23. November".
  if (date.yearDigits < fullYearDigits && (date.hasNamedMonth || showsYear(pieces))) return false;

  // In "dd.mm. hh:mm", the 2016 of 05.03.2016 can be a time.
  return showsYear(pieces) || !showsTime(pieces) || date.isInternational;
}

bool showsFullYear(Pieces pieces) {
  return std::ranges::any_of(pieces,
                             [](const Piece& piece) { return piece.kind == PieceKind::year && piece.width >= int(fullYearDigits); });
}

// Returns whether the date probably comes from a slip that the cell does not show.
bool hidesSlip(Pieces pieces, const WrittenDateTime& date, const VnDateTime* oldValue) {
  if (showsFullYear(pieces)) return false;

  // "3/4 1830" lacks the colon of a time, and not the slash in front of a year.
  const bool lacksTime = showsTime(pieces) && date.smallestUnit <= DateUnit::day;
  if (date.yearDigits > 0 && date.hasMixedSeparators && lacksTime) return true;
  if (date.yearDigits != fullYearDigits) return false;

  // 2030-11-24 is clear, but 3023-11-24 can come from 30 typed in front of 23-11-24.
  if (date.isInternational && !(writesHyphens(pieces) && oldValue)) return false;

  // Whoever types another day and another month does not correct the old date.
  const bool isCorrection = oldValue && hasDate(*oldValue) && (date.value.month == oldValue->month || date.value.day == oldValue->day);
  return isSlipOfShortYear(date.value.year + VN_BASE_YEAR, isCorrection ? std::optional(oldValue->year + VN_BASE_YEAR) : std::nullopt);
}

// Returns the format in which the user's settings write the parts that a cell shows.
const char* formatOfSettings(Pieces pieces) {
  if (!showsTime(pieces)) return "[SHORTDATE]";
  return shows(pieces, PieceKind::second) ? "[SHORTDATE] [TIME]" : "[SHORTDATE] hh:mm";
}

std::optional<WrittenDateTime> readOtherNotation(Pieces pieces, std::string_view text, const VnDateTime* oldValue, DateKind kind,
                                                 const DateReading& reading) {
  // Texts such as "Monday, 5/6/2025" have the order of the format too.
  const std::optional<DateOrder> order = orderOfParts(pieces);
  const bool hasYearInFront = order == DateOrder::yearMonthDay;
  if (order && (!hasYearInFront || reading.hasDateSeparator)) {
    const auto date = readCompleteDate(pieces, text, oldValue, kind, *order);
    if (date) return date;
  }

  // An invalid date such as 31/11/24 must not become a valid one in another order. But where the year comes first in the format, people
  // also write dates that end with it.
  if (reading.followsFormat || (order && !hasYearInFront)) return std::nullopt;
  if (kind != DateKind::time && order && !reading.hasDateSeparator) {
    const auto usual = DisplayFormat::compile(DisplayFormat::Kind::dateTime, formatOfSettings(pieces));
    const auto date = usual ? readInFormat(usual->sections().front().pieces, text, oldValue, kind).written : std::nullopt;
    if (date) return date;
  }
  return readCompleteDate(pieces, text, oldValue, kind, localeSettings().dateOrder);
}

// Returns whether a short year would hide that the date probably comes from a slip: 1823-11-26 from 18 typed in front of 23-11-26. With
// hyphens that the cell does not write, the whole date has been typed.
bool hidesUnusualYear(Pieces pieces, const WrittenDateTime& date, const VnDateTime* oldValue) {
  constexpr int firstUsualYear = 1900;
  constexpr int lastUsualYear = 2099;
  const auto year = std::ranges::find(pieces, PieceKind::year, &Piece::kind);
  const bool showsShortYear = year != pieces.end() && year->width < int(fullYearDigits);
  if (!showsShortYear || !oldValue || date.yearDigits != fullYearDigits || (date.isInternational && !writesHyphens(pieces))) return false;

  const int number = date.value.year + VN_BASE_YEAR;
  return number != maxYear && (number < firstUsualYear || number > lastUsualYear);
}

// Returns whether the text is the shown one with further digits beside those of a part. 2021.11.26 then comes from 21 typed behind the day
// of 20.11.26, and is no year.
bool extendsPartOf(std::string_view shownText, std::string_view text) {
  if (shownText.empty() || text.size() <= shownText.size()) return false;
  const std::size_t begin = std::size_t(std::ranges::mismatch(shownText, text).in1 - shownText.begin());
  const std::string_view added = text.substr(begin, text.size() - shownText.size());
  const std::string_view rest = text.substr(begin + added.size());
  const bool isBesideDigit = (begin > 0 && isDigit(text[begin - 1])) || (!rest.empty() && isDigit(rest.front()));
  return rest == shownText.substr(begin) && std::ranges::all_of(added, isDigit) && isBesideDigit;
}

std::optional<WrittenDateTime> readDate(Pieces pieces, std::string_view typedText, std::string_view oldText, const VnDateTime* oldValue,
                                        DateKind kind) {
  const std::string text = withOrdinaryBlanks(typedText);
  const std::string shownText = withOrdinaryBlanks(oldText);

  std::vector<Piece> piecesOfSettings;
  if (showsMonthAsWord(pieces) && findMonthName(text).empty()) {
    piecesOfSettings = inOrderOfSettings(pieces);
    const bool isOtherOrder = orderOfParts(piecesOfSettings) != orderOfParts(pieces);
    if (isOtherOrder && replacesMonthName(shownText, text)) return std::nullopt;
    pieces = piecesOfSettings;
  }

  const DateReading reading = readInFormat(pieces, text, oldValue, kind);
  std::optional<WrittenDateTime> date = reading.written;
  if (!date) {
    date = readOtherNotation(pieces, text, oldValue, kind, reading);
    if (!date) return std::nullopt;

    // In a cell for 2025-06-05, 05-06-25 can be in 2005 and in 2025. With other separators, the user's settings tell, unless they also
    // write the whole year in front.
    const bool isShortDate = date->yearDigits == 2 && !date->hasNamedMonth;
    const bool isInOrder = reading.hasDateSeparator || (showsFullYear(pieces) && localeSettings().dateOrder == DateOrder::yearMonthDay);
    const bool isYearUnclear = date->yearDigits == 1 || (isShortDate && isInOrder && beginsWithYear(pieces));
    if (isYearUnclear || !isClearDate(pieces, *date)) return std::nullopt;
    if (hidesUnusualYear(pieces, *date, oldValue) || extendsPartOf(shownText, text)) return std::nullopt;
  }
  return hidesSlip(pieces, *date, oldValue) ? std::nullopt : date;
}

// Returns whether the text is a hyphen or the like that has been typed over a whole code, and does not read as an empty text. At the end of
// the shown text, it is left of an erased code.
bool isTypedSeparator(std::string_view text, std::string_view shownText) {
  const std::string_view marks = withoutSurroundingSpace(text);
  return !marks.empty() && !trimTrailingBlanks(shownText).ends_with(marks) && std::ranges::all_of(splitCharacters(marks), separatesGroups);
}

}  // namespace

std::optional<DbValue> DisplayFormat::parse(std::string_view text, std::string_view shownText, const DbValue& oldValue,
                                            DateKind dateKind) const {
  if (text == shownText) return oldValue;
  if (!text.empty() && text == formatNull().text) return DbValue();
  if (kind_ == Kind::text) {
    const DbValue value = parseText(text, shownText, oldValue);
    const auto* const characters = std::get_if<std::string>(&value);
    return characters && characters->empty() && isTypedSeparator(text, shownText) ? std::nullopt : std::optional(value);
  }
  if (kind_ == Kind::number) return parseNumberText(text, shownText, oldValue);

  const auto written = readDate(sections_[mainSection].pieces, text, shownText, std::get_if<VnDateTime>(&oldValue), dateKind);
  return written ? std::optional<DbValue>(written->value) : std::nullopt;
}

std::optional<WrittenDateTime> DisplayFormat::readDateTime(std::string_view text, DateKind dateKind) const {
  const Pieces pieces = sections_[mainSection].pieces;
  const std::optional<WrittenDateTime> written = readDate(pieces, text, "", nullptr, dateKind);
  if (written || showsYear()) return written;

  // Without a year, 29 February need not be a day of the current one.
  static const VnDateTime dayInLeapYear = *makeDateTime(2024, 1, 1);
  const std::optional<WrittenDateTime> inLeapYear = readDate(pieces, text, "", &dayInLeapYear, dateKind);
  return inLeapYear && inLeapYear->namesDate && inLeapYear->yearDigits == 0 ? inLeapYear : std::nullopt;
}

bool DisplayFormat::showsDate() const { return vm::showsDate(sections_[mainSection].pieces); }

bool DisplayFormat::showsYear() const { return vm::showsYear(sections_[mainSection].pieces); }

DateUnit DisplayFormat::smallestUnit() const {
  DateUnit smallest = DateUnit::year;
  for (const Piece& piece : sections_[mainSection].pieces) smallest = std::max(smallest, unitOf(piece));
  return smallest;
}

std::optional<DbValue> DisplayFormat::parseNumberText(std::string_view text, std::string_view shownText, const DbValue& oldValue) const {
  const bool wasNegative = isNegativeNumber(oldValue);
  const auto readWith = [&](std::string_view source, InnerMarks marks) -> std::optional<ReadNumber> {
    const Section* const zero = findSection(zeroSection);
    if (zero && std::ranges::none_of(zero->pieces, isNumeric) && trimSurroundingBlanks(source) == joinLiterals(zero->pieces))
      return ReadNumber{.number = "0"};

    const std::optional<ReadNumber> positive = readNumber(sections_[mainSection], source, marks);
    const Section* const negative = findSection(negativeSection);
    std::optional<ReadNumber> other = negative ? readNumber(*negative, source, marks) : std::nullopt;

    // Behind a minus sign that the section writes, "-,50" can be a price below one, and "--5" is a slip.
    const bool hasOnlySign = other && other->hasAllLiterals && joinLiterals(negative->pieces) == "-";
    if (hasOnlySign && !isNumber(UserText("-" + other->typedDigits))) other.reset();
    if (!other || !other->hasAllLiterals || other->hasSign) return positive;

    // If both kinds of numbers look alike, the sign stays as it was.
    const bool looksAlike = positive && positive->literalSize == other->literalSize;
    if (looksAlike ? !wasNegative : positive && positive->literalSize > other->literalSize) return positive;
    other->number.insert(0, "-");
    return other;
  };

  // The marks of the format count only where it writes them: 0,005 is 5 in "0,000", but no number elsewhere.
  const auto isWrittenSo = [&](const ReadNumber& number) {
    const std::optional<DbValue> value = toNumberValue(number.number);
    if (!value) return false;
    const auto* const decimal = std::get_if<Decimal>(&*value);
    const std::string written = decimal ? formatDecimal(*decimal).text : formatNumber(std::get<double>(*value)).text;
    const std::optional<ReadNumber> again = readWith(written, InnerMarks::ofFormat);
    return again && again->typedDigits == number.typedDigits;
  };
  const auto read = [&](std::string_view source) {
    const std::optional<ReadNumber> number = readWith(source, InnerMarks::ofFormat);
    return number && isWrittenSo(*number) ? number : readWith(source, InnerMarks::ofNumber);
  };

  const Pieces pieces = sections_[mainSection].pieces;
  const bool hasOldNumber = !std::holds_alternative<std::monostate>(oldValue);
  const auto isRefused = [&](const std::string& number) {
    return number.starts_with('-') && hasUnclearSign(pieces, text, /*mayBeRestOfShownText=*/hasOldNumber && !wasNegative);
  };

  const std::optional<ReadNumber> typed = read(text);
  if (typed && isRefused(typed->number)) return std::nullopt;
  if (!typed) {
    std::optional<std::string> number = toNumberLiteral(UserText(text));
    if (number && isRefused(*number)) number.reset();
    if (!number && hasOldNumber) number = readCorrectedGroups(pieces, shownText, text);
    return number ? toNumberValue(*number) : std::nullopt;
  }
  const std::optional<DbValue> value = toNumberValue(typed->number);
  if (!value) return std::nullopt;

  // The digits that the format rounds away come from the old value, unless the person has written more digits than were shown.
  const std::optional<ReadNumber> shown = hasOldNumber ? read(shownText) : std::nullopt;
  if (shown && typed->decimals() <= shown->decimals()) {
    const std::optional<DbValue> shownValue = toNumberValue(shown->number);
    if (shownValue && areEqualNumbers(*value, *shownValue)) return oldValue;
    if (shownValue && areEqualNumbers(*value, negated(*shownValue))) return negated(oldValue);
  }
  return value;
}

}  // namespace vm
