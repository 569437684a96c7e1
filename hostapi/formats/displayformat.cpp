// Formats values with a compiled DisplayFormat. Masks are compiled in formatcompiler.cpp.

#include "hostapi/formats/displayformat.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "hostapi/formats/arithmetic.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

// Appends the number with leading zeros up to `width` digits, which is less than 10.
void appendPadded(std::string& text, unsigned value, int width) {
  char reversed[10];
  int count = 0;
  for (; value > 0 || count < std::max(width, 1); value /= 10) reversed[count++] = static_cast<char>('0' + value % 10);
  while (count > 0) text += reversed[--count];
}

// Appends the `count` digits that precede the digit at index `point`.
void appendIntegerPart(std::string& text, const Digits& value, int point, int count, char thousandsSeparator) {
  for (int remaining = count - 1; remaining >= 0; remaining--) {
    text += value.digitAt(point - 1 - remaining);
    if (thousandsSeparator != '\0' && remaining > 0 && remaining % digitsPerGroup == 0) text += thousandsSeparator;
  }
}

// "ddd" and "mmm" ask for the abbreviation, and four letters for the full name.
std::string_view nameForWidth(std::string_view name, int width) {
  return width == shortNameLength ? name.substr(0, shortNameLength) : name;
}

}  // namespace

const DisplayFormat::Section* DisplayFormat::findSection(SectionIndex index) const {
  return index < sections_.size() && !sections_[index].pieces.empty() ? &sections_[index] : nullptr;
}

FormattedValue DisplayFormat::formatNull() const {
  const Section* section = findSection(kind_ == Kind::number ? nullNumberSection : nullOtherSection);
  if (!section) return {};

  FormattedValue result{{}, section->color};
  for (const Piece& piece : section->pieces) {
    if (piece.kind == PieceKind::literal) result.text += piece.text;
  }
  return result;
}

FormattedValue DisplayFormat::formatNumber(double value, DigitLimit generalLimit) const {
  if (!std::isfinite(value)) return {formatGeneralNumber(value)};
  return formatDigits(digitsOf(value), Digits::Notation::scientificIfExtreme, generalLimit);
}

double DisplayFormat::shownNumber(double value) const {
  if (!std::isfinite(value)) return value;

  Digits digits = digitsOf(value);
  const Section& section = sectionFor(digits);
  const bool hasDigits = std::ranges::any_of(section.pieces, [](const Piece& piece) { return piece.kind != PieceKind::literal; });
  if (!hasDigits) return value;

  scaleAndRound(section, digits, allDigits);
  if (section.isPercentage) digits.pointPosition -= 2;
  return digits.toDouble();
}

// A calculated number may have an error in the digits behind the 15th that would round it in the wrong direction. They stay if the format
// shows them, as it does with the cents of a very large total. [GENERAL] can show all digits.
Digits DisplayFormat::digitsOf(double value) const {
  constexpr int reliableDigits = 15;
  const Digits digits(value);
  if (digits.count <= reliableDigits) return digits;

  Digits shown = digits;
  scaleAndRound(sectionFor(digits), shown, allDigits);
  return shown.count > reliableDigits ? digits : Digits(roundTo15Digits(value));
}

const DisplayFormat::Section& DisplayFormat::sectionFor(const Digits& value) const {
  const Section* const own = findSection(value.negative ? negativeSection : value.isZero() ? zeroSection : mainSection);
  return own ? *own : sections_[mainSection];
}

void DisplayFormat::scaleAndRound(const Section& section, Digits& value, DigitLimit generalLimit) {
  if (section.isPercentage) value.pointPosition += 2;
  if (section.isGeneral)
    value.limit(generalLimit);
  else
    value.round((section.mantissaDigits ? section.mantissaDigits : value.pointPosition) + section.decimals);
}

FormattedValue DisplayFormat::formatDecimal(const Decimal& value, DigitLimit generalLimit) const {
  return formatDigits(Digits(value), Digits::Notation::fixed, {.decimals = generalLimit.decimals});
}

FormattedValue DisplayFormat::formatDigits(Digits value, Digits::Notation generalNotation, DigitLimit generalLimit) const {
  const Section& section = sectionFor(value);
  scaleAndRound(section, value, generalLimit);
  if (value.isZero()) value.pointPosition = 0;

  // A section for negative numbers shows the sign in its own way, and a number that has been rounded to zero has no sign.
  if (findSection(negativeSection) || value.isZero()) value.negative = false;

  FormattedValue result{{}, section.color};
  appendDigits(result.text, section, value, generalNotation);
  return result;
}

void DisplayFormat::appendDigits(std::string& text, const Section& section, const Digits& value, Digits::Notation generalNotation) {
  const LocaleSettings& locale = localeSettings();
  const int point = section.mantissaDigits ? section.mantissaDigits : value.pointPosition;
  int nextGroupDigit = 0;
  int nextFractionDigit = point;
  bool needsSign = value.negative;

  for (const Piece& piece : section.pieces) {
    if (needsSign && (piece.kind == PieceKind::integerPart || piece.kind == PieceKind::digitGroup)) {
      text += '-';
      needsSign = false;
    }
    switch (piece.kind) {
      case PieceKind::literal:
        text += piece.text;
        break;
      case PieceKind::general:
        text += value.toGeneralText(locale.decimalSeparator, generalNotation);
        break;
      case PieceKind::integerPart:
        appendIntegerPart(text, value, point, std::max({point, piece.width, 1}),
                          section.groupsThousands ? locale.thousandsSeparator : '\0');
        break;
      case PieceKind::digitGroup:
        for (int i = 0; i < piece.maxDigits && nextGroupDigit < std::max(point, 1); i++) text += value.digitAt(nextGroupDigit++);
        break;
      case PieceKind::decimalPoint:
        text += locale.decimalSeparator;
        break;
      case PieceKind::fraction:
        for (int i = 0; i < piece.maxDigits && (i < piece.width || nextFractionDigit < value.count); i++)
          text += value.digitAt(nextFractionDigit++);
        break;
      case PieceKind::exponent: {
        const int exponent = value.isZero() ? 0 : value.pointPosition - point;
        text += piece.text;
        if (exponent < 0 || piece.showsPlus) text += exponent < 0 ? '-' : '+';
        appendPadded(text, unsigned(std::abs(exponent)), piece.width);
        break;
      }
      default:
        break;
    }
  }
}

FormattedValue DisplayFormat::formatDateTime(VnDateTime value) const {
  if (!hasDate(value) && !hasTime(value)) return formatNull();

  // A missing time is shown as midnight, whereas the parts of a missing date are left out, each with the literal behind it.
  if (!hasTime(value)) {
    value.hour = 0;
    value.minute = 0;
    value.second = 0;
    value.microseconds = 0;
  }

  const Section& section = sections_[mainSection];
  FormattedValue result{{}, section.color};
  bool isLeftOut = false;
  for (const Piece& piece : section.pieces) {
    const bool needsDate = piece.kind == PieceKind::day || piece.kind == PieceKind::month || piece.kind == PieceKind::year;
    isLeftOut = !hasDate(value) && (needsDate || (isLeftOut && piece.kind == PieceKind::literal));
    if (!isLeftOut) appendDatePiece(result.text, section, piece, value);
  }
  return result;
}

void DisplayFormat::appendDatePiece(std::string& text, const Section& section, const Piece& piece, const VnDateTime& value) {
  constexpr unsigned noon = hoursPerDay / 2;
  const bool isName = piece.width >= shortNameLength;
  switch (piece.kind) {
    case PieceKind::literal:
      text += piece.text;
      break;
    case PieceKind::day:
      if (!isName) return appendPadded(text, value.day, piece.width);
      text += nameForWidth(dayName(dayOfWeek(value)), piece.width);
      break;
    case PieceKind::month:
      if (!isName) return appendPadded(text, value.month + 1U, piece.width);
      text += nameForWidth(monthName(value.month), piece.width);
      break;
    case PieceKind::year:
      appendPadded(text, unsigned(value.year + VN_BASE_YEAR) % (piece.width == 2 ? 100 : 10000), piece.width);
      break;
    case PieceKind::hour:
      // On a twelve-hour clock, midnight and noon are 12.
      appendPadded(text, section.hasAmPm ? (value.hour + noon - 1) % noon + 1 : value.hour, piece.width);
      break;
    case PieceKind::minute:
      appendPadded(text, value.minute, piece.width);
      break;
    case PieceKind::second:
      appendPadded(text, value.second, piece.width);
      break;
    case PieceKind::subsecond: {
      const std::size_t begin = text.size();
      appendPadded(text, value.microseconds, microsecondDigits);
      text.resize(begin + std::size_t(piece.width));
      break;
    }
    case PieceKind::amPm: {
      const bool isUpperCase = piece.text == "A";
      const std::string_view marker = value.hour < noon ? (isUpperCase ? "AM" : "am") : (isUpperCase ? "PM" : "pm");
      text += marker.substr(0, std::size_t(piece.width));
      break;
    }
    default:
      break;
  }
}

DisplayFormat DisplayFormat::forEditing() const {
  DisplayFormat format = *this;
  if (kind_ != Kind::dateTime) return format;

  for (Section& section : format.sections_) {
    section.hasAmPm = false;
    for (Piece& piece : section.pieces) {
      if (piece.kind == PieceKind::amPm) {
        piece = {.kind = PieceKind::literal, .text = " "};
      } else if (piece.kind != PieceKind::literal && piece.kind != PieceKind::subsecond) {
        piece.width = piece.kind == PieceKind::year ? 4 : 2;
      }
    }
  }
  return format;
}

}  // namespace vm
