// DisplayFormat::parse turns a text that a person has made out of a formatted value back into a value. Texts are read in textformat.cpp,
// and dates in typeddate.cpp.

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "hostapi/database/dbnumber.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/number.h"
#include "hostapi/formats/typeddate.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

using Piece = DisplayFormat::Piece;
using PieceKind = DisplayFormat::PieceKind;
using Section = DisplayFormat::Section;
using Pieces = std::span<const Piece>;

bool isNumeric(const Piece& piece) { return piece.kind != PieceKind::literal; }

bool startsWithIgnoringCase(std::string_view text, std::string_view start) {
  return text.size() >= start.size() && mbcs::compareNoCase(text.substr(0, start.size()), start) == 0;
}

std::string joinLiterals(Pieces pieces) {
  std::string text;
  for (const Piece& piece : pieces) text += piece.text;
  return std::string(trimSurroundingBlanks(text));
}

// A number in the notation for programs, and how many bytes of the section's literals the text had.
struct ReadNumber {
  std::string number;
  std::size_t literalSize = 0;
  bool hasAllLiterals = false;

  bool hasSign = false;

  int decimals() const {
    const std::size_t point = number.find('.');
    return point == number.npos ? 0 : int(std::ranges::count_if(number.substr(point, number.find('e') - point), isDigit));
  }
};

// The literals around the digits are skipped where the text has them.
std::optional<ReadNumber> readNumber(const Section& section, std::string_view text) {
  const Pieces pieces = section.pieces;
  const auto first = std::ranges::find_if(pieces, isNumeric);
  if (first == pieces.end()) return std::nullopt;
  const auto last = std::find_if(pieces.rbegin(), pieces.rend(), isNumeric).base();
  const std::string before = joinLiterals({pieces.begin(), first});
  const std::string after = joinLiterals({last, pieces.end()});

  // Without a section of its own, a negative number is written as "$-5", but people also type "-$5".
  std::string digits;
  text = trimSurroundingBlanks(text);
  if (!before.empty() && (text.starts_with('-') || text.starts_with('+')) && startsWithIgnoringCase(text.substr(1), before)) {
    digits = text.front();
    text.remove_prefix(1);
  }

  ReadNumber result;
  const bool hasBefore = startsWithIgnoringCase(text, before);
  if (hasBefore) text.remove_prefix(before.size());
  const bool hasAfter = text.size() >= after.size() && mbcs::compareNoCase(text.substr(text.size() - after.size()), after) == 0;
  if (hasAfter) text.remove_suffix(after.size());
  result.literalSize = (hasBefore ? before.size() : 0) + (hasAfter ? after.size() : 0);
  result.hasAllLiterals = hasBefore && hasAfter;

  // As in a spreadsheet, 25 is 25% where the format shows percentages. The sign stands before the end of (25) or 25-.
  digits += trimSurroundingBlanks(text);
  if (section.isPercentage && digits.find('%') == digits.npos) {
    if (!isNumber(UserText(digits))) return std::nullopt;
    digits.insert(digits.find_last_not_of(" )-") + 1, 1, '%');
  }

  const std::optional<std::string> number = toNumberLiteral(UserText(digits));
  if (!number) return std::nullopt;
  result.number = *number;
  result.hasSign = digits.starts_with('+') || number->starts_with('-');
  return result;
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

}  // namespace

std::optional<DbValue> DisplayFormat::parse(std::string_view text, std::string_view shownText, const DbValue& oldValue,
                                            DateKind dateKind) const {
  if (text == shownText) return oldValue;
  if (!text.empty() && text == formatNull().text) return DbValue();
  if (kind_ == Kind::text) return parseText(text);
  if (kind_ == Kind::number) {
    const std::optional<DbValue> number = parseNumberText(text, shownText, oldValue);

    // At the end of a code, "-" and ")" can be marks of the format, which writes 123 as "123-" in "000-00".
    const bool hasSignInFront = text.find('-') < text.find_first_of("0123456789");
    return number && isCode() && isNegativeNumber(*number) && !hasSignInFront ? std::nullopt : number;
  }

  const auto date = readTypedDate(sections_[mainSection].pieces, text, std::get_if<VnDateTime>(&oldValue), dateKind);
  return date ? std::optional<DbValue>(*date) : std::nullopt;
}

bool DisplayFormat::isCode() const {
  const std::vector<Piece>& pieces = sections_[mainSection].pieces;
  return std::ranges::find(pieces, PieceKind::digitGroup, &Piece::kind) != pieces.end();
}

// Returns the code for which the format writes this text, such as 5551234 for "555-1234".
std::optional<DbValue> DisplayFormat::parseCode(std::string_view text) const {
  if (!isCode()) return std::nullopt;

  std::string digits(text);
  std::size_t begin = digits.starts_with('-') ? 1 : 0;
  for (const Piece& piece : sections_[mainSection].pieces) {
    const std::string_view mark = trimSurroundingBlanks(piece.text);
    const std::size_t found = digits.find(mark, begin);
    if (found == digits.npos) continue;
    digits.erase(found, mark.size());
    begin = found;
  }
  std::erase(digits, ' ');

  const std::optional<Decimal> code = Decimal::parse(digits);
  const bool isWrittenSo = code && trimSurroundingBlanks(formatDecimal(*code).text) == trimSurroundingBlanks(text);
  return isWrittenSo ? std::optional<DbValue>(*code) : std::nullopt;
}

std::optional<DbValue> DisplayFormat::parseNumberText(std::string_view text, std::string_view shownText, const DbValue& oldValue) const {
  if (const std::optional<DbValue> code = parseCode(text)) return code;

  const bool wasNegative = isNegativeNumber(oldValue);
  const auto read = [&](std::string_view source) -> std::optional<ReadNumber> {
    const Section* const zero = findSection(zeroSection);
    if (zero && std::ranges::none_of(zero->pieces, isNumeric) && trimSurroundingBlanks(source) == joinLiterals(zero->pieces))
      return ReadNumber{.number = "0"};

    const std::optional<ReadNumber> positive = readNumber(sections_[mainSection], source);
    const Section* const negative = findSection(negativeSection);
    std::optional<ReadNumber> other = negative ? readNumber(*negative, source) : std::nullopt;
    if (!other || !other->hasAllLiterals || other->hasSign) return positive;

    // If both kinds of numbers look alike, the sign stays as it was.
    const bool looksAlike = positive && positive->literalSize == other->literalSize;
    if (looksAlike ? !wasNegative : positive && positive->literalSize > other->literalSize) return positive;
    other->number.insert(0, "-");
    return other;
  };

  const std::optional<ReadNumber> typed = read(text);
  if (!typed) {
    const std::optional<std::string> number = toNumberLiteral(UserText(text));
    return number ? toNumberValue(*number) : std::nullopt;
  }
  const std::optional<DbValue> value = toNumberValue(typed->number);
  if (!value) return std::nullopt;

  // The digits that the format rounds away come from the old value, unless the person has written more digits than were shown.
  const std::optional<ReadNumber> shown = std::holds_alternative<std::monostate>(oldValue) ? std::nullopt : read(shownText);
  if (shown && typed->decimals() <= shown->decimals()) {
    const std::optional<DbValue> shownValue = toNumberValue(shown->number);
    if (shownValue && areEqualNumbers(*value, *shownValue)) return oldValue;
    if (shownValue && areEqualNumbers(*value, negated(*shownValue))) return negated(oldValue);
  }
  return value;
}

}  // namespace vm
