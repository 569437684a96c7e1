#include "hostapi/masks/numberentry.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <utility>
#include <variant>

#include "hostapi/formats/digits.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/masks/maskformat.h"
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

NumberEntry::NumberEntry(EditMask mask, const std::vector<MaskPiece>& pieces, MaskKind kind)
    : mask_(std::move(mask)), format_(displayFormatOf(pieces, kind)) {
  for (const MaskPiece& piece : pieces) {
    const bool isBeforeNumber = maxIntegerDigits_ == 0 && !hasSeparator_;
    if (!piece.isPlaceholder) (isBeforeNumber ? prefixSize_ : suffixSize_) += piece.text.size();
    if (!piece.isPlaceholder || piece.text == ",") continue;

    suffixSize_ = 0;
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
  exactValue_.reset();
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
  exactValue_ = exact;
}

bool NumberEntry::pasteValue(std::string_view text) {
  const std::optional<DbValue> typed = format_ ? format_->parse(text, "", DbValue()) : std::nullopt;
  const std::optional<Decimal> exact = typed ? toExactDecimal(*typed) : std::nullopt;
  const std::optional<Decimal> rounded = exact ? exact->rescaled(decimalPlaces_) : std::nullopt;
  if (!rounded || Digits(*rounded).pointPosition > maxIntegerDigits_) return false;
  setDigits(*rounded);
  return true;
}

Decimal NumberEntry::shownNumber() const {
  return Decimal::parse((isNegative_ ? "-0" : "0") + integerDigits_ + "." + fractionDigits_).value_or(Decimal{});
}

std::string NumberEntry::displayText() const {
  if (isNull_) return isNegative_ ? "-" : "";
  return mask_.format(shownNumber());
}

// A sign alone is no number, and is refused like any other invalid text.
std::string NumberEntry::valueText() const {
  return isNull_ ? displayText() : Digits(number()).toGeneralText(localeSettings().decimalSeparator, Digits::Notation::fixed);
}

NumberEntry::NumberRange NumberEntry::numberRange(std::string_view text) const {
  if (isNull_) return {0, text.size(), text.size()};
  const std::size_t end = text.size() - suffixSize_;
  const std::size_t separator = hasSeparator_ ? text.substr(0, end).rfind(localeSettings().decimalSeparator) : text.npos;
  return {prefixSize_, std::min(separator, end), end};
}

bool NumberEntry::includesSign(const MaskSelection& selection) const {
  const std::string text = displayText();
  const std::size_t sign = numberRange(text).begin;
  return sign < text.size() && text[sign] == '-' && selection.begin <= sign && selection.end > sign;
}

NumberEntry::DigitPosition NumberEntry::positionAtOffset(std::size_t offset) const {
  const std::string text = displayText();
  const NumberRange range = numberRange(text);
  offset = std::clamp(offset, range.begin, range.end);
  if (offset > range.separator)
    return afterSeparator + std::min(countDigitsIn(text.substr(range.separator, offset - range.separator)), decimalPlaces_);
  return beforeSeparator - std::min(countDigitsIn(text.substr(offset, range.separator - offset)), integerLength());
}

MaskSelection NumberEntry::caretAt(DigitPosition position) const {
  const std::string text = displayText();
  const NumberRange range = numberRange(text);
  std::size_t offset = range.separator;
  if (position >= afterSeparator) {
    offset = std::min(offset + 1, range.end);
    for (int remaining = position - afterSeparator; remaining > 0 && offset < range.end; offset++) {
      if (isDigit(text[offset])) remaining--;
    }
  } else {
    const std::size_t firstDigit = range.begin + (includesSign({0, text.size()}) ? 1 : 0);
    for (int remaining = -position; remaining > 0 && offset > firstDigit; offset--) {
      if (isDigit(text[offset - 1])) remaining--;
    }
  }
  return {offset, offset};
}

// Digits of the fraction become zeros, and digits of the integer part are removed. Zeros that are then in front stay, because a typed digit
// may take the place before them.
void NumberEntry::eraseDigits(DigitPosition begin, DigitPosition end) {
  exactValue_.reset();
  for (DigitPosition position = std::max(begin, afterSeparator); position < end; position++) {
    fractionDigits_[std::size_t(position - afterSeparator)] = '0';
  }
  if (begin < beforeSeparator)
    integerDigits_.erase(std::size_t(integerLength() + begin), std::size_t(std::min(end, beforeSeparator) - begin));
}

bool NumberEntry::typeCharacter(std::string_view character, MaskSelection& selection) {
  const char typed = character[0];
  if (isDigit(typed)) return typeDigit(typed, selection);

  if (typed == '-') {
    const bool replaces = selection.begin != selection.end;
    eraseSelection(selection);
    const DigitPosition caret = positionAtOffset(selection.end);
    const bool wasNegative = std::exchange(isNegative_, replaces || !isNegative_);
    if (exactValue_ && wasNegative != isNegative_) exactValue_->units = -exactValue_->units;
    selection = caretAt(caret);
    return true;
  }
  if (hasSeparator_ && localeSettings().isDecimalSeparator(typed)) {
    eraseSelection(selection);
    isNull_ = false;
    selection = caretAt(afterSeparator);
    return true;
  }
  return false;
}

void NumberEntry::eraseSelection(MaskSelection& selection) {
  if (selection.begin != selection.end) erase(selection, Direction::forward);
}

bool NumberEntry::typeDigit(char digit, MaskSelection& selection) {
  const DigitPosition begin = positionAtOffset(selection.begin);
  const DigitPosition end = positionAtOffset(selection.end);
  const DigitPosition integerEnd = std::min(end, beforeSeparator);
  const bool isInFraction = begin >= afterSeparator;
  const bool isFull = isInFraction ? begin > decimalPlaces_ : integerLength() - (integerEnd - begin) >= maxIntegerDigits_;
  if (isFull) return false;

  if (includesSign(selection)) isNegative_ = false;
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
  MaskSelection erased = selection;
  if (selection.begin == selection.end && direction == Direction::forward) erased.end++;
  if (selection.begin == selection.end && direction == Direction::backward && erased.begin > 0) erased.begin--;
  if (includesSign(erased)) {
    isNegative_ = false;
    if (exactValue_) exactValue_->units = -exactValue_->units;
    if (begin == end) {
      selection = caretAt(begin);
      return;
    }
  }

  const bool erasesNextDigit = begin == end && direction == Direction::forward;
  if (erasesNextDigit) {
    end = std::min(end + 1, hasSeparator_ ? afterSeparator + decimalPlaces_ : beforeSeparator);
  } else if (begin == end) {
    begin = std::max(begin - 1, -integerLength());
  }
  eraseDigits(begin, end);
  dropLeadingZeros();

  // In the integer part the gap closes, so `end` is where the digits were. In the fraction, Delete moves on and Backspace moves back.
  selection = caretAt(end <= beforeSeparator || erasesNextDigit ? end : std::max(begin, beforeSeparator));
}

void NumberEntry::spin(double amount, const MaskSelection&) { setValue(number().toDouble() + amount); }

}  // namespace vm
