#include "hostapi/masks/numberentry.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <utility>
#include <variant>

#include "hostapi/formats/digits.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"

namespace vm {

namespace {

// Returns nullopt if the value is no number or has too many digits.
std::optional<Decimal> toExactDecimal(const DbValue& value) {
  if (const auto* decimal = std::get_if<Decimal>(&value)) return *decimal;
  if (const auto* integer = std::get_if<std::int64_t>(&value)) return Decimal{*integer, 0};

  const auto* number = std::get_if<double>(&value);
  const auto literal = number ? toNumberLiteral(UserText(formatGeneralNumber(*number))) : std::nullopt;
  return literal ? Decimal::parse(*literal) : std::nullopt;
}

int countDigitsIn(std::string_view text) { return int(std::ranges::count_if(text, isDigit)); }

}  // namespace

NumberEntry::NumberEntry(EditMask mask, const std::vector<MaskPiece>& pieces) : mask_(std::move(mask)) {
  for (const MaskPiece& piece : pieces) {
    if (!piece.isPlaceholder || piece.text == ",") continue;
    if (piece.text == ".") {
      hasSeparator_ = true;
    } else if (hasSeparator_) {
      decimalPlaces_++;
    } else {
      maxIntegerDigits_++;
    }
  }
  setNull();
}

void NumberEntry::setNull() {
  isNull_ = true;
  isNegative_ = false;
  integerDigits_.clear();
  fractionDigits_.assign(std::size_t(decimalPlaces_), '0');
}

void NumberEntry::setDigits(const Decimal& value) {
  const Digits digits(value);
  setNull();
  isNull_ = false;
  isNegative_ = digits.negative;
  for (int i = 0; i < digits.pointPosition; i++) integerDigits_ += digits.digitAt(i);
  for (int i = 0; i < decimalPlaces_; i++) fractionDigits_[std::size_t(i)] = digits.digitAt(digits.pointPosition + i);
}

void NumberEntry::dropLeadingZeros() { integerDigits_.erase(0, integerDigits_.find_first_not_of('0')); }

void NumberEntry::setValue(const DbValue& value) {
  if (std::holds_alternative<std::monostate>(value)) return setNull();

  const Decimal exact = toExactDecimal(value).value_or(Decimal{});
  setDigits(exact.rescaled(decimalPlaces_).value_or(exact));
}

Decimal NumberEntry::number() const {
  return Decimal::parse((isNegative_ ? "-0" : "0") + integerDigits_ + "." + fractionDigits_).value_or(Decimal{});
}

std::string NumberEntry::displayText() const { return isNull_ ? "" : mask_.format(number()); }

std::string NumberEntry::valueText() const {
  return isNull_ ? "" : Digits(number()).toGeneralText(localeSettings().decimalSeparator, Digits::Notation::fixed);
}

std::size_t NumberEntry::separatorOffset(std::string_view text) const {
  return hasSeparator_ ? std::min(text.rfind(localeSettings().decimalSeparator), text.size()) : text.size();
}

NumberEntry::DigitPosition NumberEntry::positionAtOffset(std::size_t offset) const {
  const std::string text = displayText();
  const std::size_t separator = separatorOffset(text);
  if (offset > separator) return afterSeparator + std::min(countDigitsIn(text.substr(separator, offset - separator)), decimalPlaces_);
  return beforeSeparator - std::min(countDigitsIn(text.substr(offset, separator - offset)), integerLength());
}

MaskSelection NumberEntry::caretAt(DigitPosition position) const {
  const std::string text = displayText();
  std::size_t offset = separatorOffset(text);
  if (position >= afterSeparator) {
    offset = std::min(offset + 1, text.size());
    for (int remaining = position - afterSeparator; remaining > 0 && offset < text.size(); offset++) {
      if (isDigit(text[offset])) remaining--;
    }
  } else {
    // Literals after the last digit, such as "%", stay to the right of the caret.
    while (offset > 0 && !isDigit(text[offset - 1])) offset--;
    for (int remaining = -position; remaining > 0 && offset > 0; offset--) {
      if (isDigit(text[offset - 1])) remaining--;
    }
  }
  return {offset, offset};
}

// Digits of the fraction become zeros, and digits of the integer part are removed.
void NumberEntry::eraseDigits(DigitPosition begin, DigitPosition end) {
  for (DigitPosition position = std::max(begin, afterSeparator); position < end; position++) {
    fractionDigits_[std::size_t(position - afterSeparator)] = '0';
  }
  if (begin < beforeSeparator)
    integerDigits_.erase(std::size_t(integerLength() + begin), std::size_t(std::min(end, beforeSeparator) - begin));
  dropLeadingZeros();
}

bool NumberEntry::typeCharacter(std::string_view character, MaskSelection& selection) {
  const char typed = character[0];
  if (isDigit(typed)) return typeDigit(typed, selection);

  if (typed == '-' && !isNull_) {
    const DigitPosition caret = positionAtOffset(selection.end);
    isNegative_ = !isNegative_;
    selection = caretAt(caret);
    return true;
  }
  if (hasSeparator_ && localeSettings().isDecimalSeparator(typed)) {
    isNull_ = false;
    selection = caretAt(afterSeparator);
    return true;
  }
  return false;
}

bool NumberEntry::typeDigit(char digit, MaskSelection& selection) {
  const DigitPosition begin = positionAtOffset(selection.begin);
  const DigitPosition end = positionAtOffset(selection.end);
  const DigitPosition integerEnd = std::min(end, beforeSeparator);
  const bool isInFraction = begin >= afterSeparator;
  const bool isFull = isInFraction ? begin > decimalPlaces_ : integerLength() - (integerEnd - begin) >= maxIntegerDigits_;
  if (isFull) return false;

  isNull_ = false;
  eraseDigits(begin, end);
  if (isInFraction) {
    fractionDigits_[std::size_t(begin - afterSeparator)] = digit;
    selection = caretAt(begin + 1);
    return true;
  }

  const int digitsAfterCaret = std::min(-integerEnd, integerLength());
  integerDigits_.insert(std::size_t(integerLength() - digitsAfterCaret), 1, digit);
  dropLeadingZeros();
  selection = caretAt(-digitsAfterCaret);
  return true;
}

void NumberEntry::erase(MaskSelection& selection, Direction direction) {
  if (selection.begin == 0 && selection.end >= displayText().size()) {
    selection = {};
    setNull();
    return;
  }

  DigitPosition begin = positionAtOffset(selection.begin);
  DigitPosition end = positionAtOffset(selection.end);
  const bool erasesNextDigit = begin == end && direction == Direction::forward;
  if (erasesNextDigit) {
    end = std::min(end + 1, hasSeparator_ ? afterSeparator + decimalPlaces_ : beforeSeparator);
  } else if (begin == end) {
    begin = std::max(begin - 1, -integerLength());
  }
  eraseDigits(begin, end);

  // In the integer part the gap closes, so `end` is where the digits were. In the fraction, Delete moves on and Backspace moves back.
  selection = caretAt(end <= beforeSeparator || erasesNextDigit ? end : std::max(begin, beforeSeparator));
}

void NumberEntry::spin(double amount, const MaskSelection&) { setValue(number().toDouble() + amount); }

}  // namespace vm
