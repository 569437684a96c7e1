#include "hostapi/masks/numberentry.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
#include <tuple>
#include <utility>
#include <variant>

#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/masks/maskformat.h"
#include "hostapi/text.h"

namespace vm {

namespace {

using PieceKind = DisplayFormat::PieceKind;

std::optional<Digits> toDigits(const DbValue& value) {
  if (const auto* decimal = std::get_if<Decimal>(&value)) return Digits(*decimal);
  if (const auto* integer = std::get_if<std::int64_t>(&value)) return Digits(Decimal{*integer, 0});
  const auto* number = std::get_if<double>(&value);
  return number && std::isfinite(*number) ? std::optional(Digits(*number)) : std::nullopt;
}

std::string toValueText(const Digits& digits) { return digits.toGeneralText(localeSettings().decimalSeparator, Digits::Notation::fixed); }

bool hasDigit(std::string_view text) { return std::ranges::any_of(text, isDigit); }

std::string withoutThousandsSeparators(std::string text) {
  std::erase_if(text, [](char c) { return localeSettings().isThousandsSeparator(c); });
  return text;
}

}  // namespace

NumberEntry::NumberEntry(const std::vector<MaskPiece>& pieces, MaskKind kind, NumberCheck fits)
    : format_(displayFormatOf(pieces, kind)), fits_(std::move(fits)) {
  std::string literals;
  for (const MaskPiece& piece : pieces) {
    if (!piece.isPlaceholder) {
      literals += piece.text;
      continue;
    }

    const bool isFirstPlaceholder = integerPlaces_ == 0 && !hasSeparator_;
    (isFirstPlaceholder ? prefix_ : innerLiterals_) += std::exchange(literals, {});
    if (piece.text == ".") {
      hasSeparator_ = true;
    } else if (piece.text != ",") {
      (hasSeparator_ ? decimalPlaces_ : integerPlaces_)++;
    }
  }
}

void NumberEntry::setValue(const DbValue& value) {
  clear();
  exactValue_ = toDigits(value);
  if (!exactValue_) return;

  Digits shown = *exactValue_;
  shown.round(shown.pointPosition + decimalPlaces_);
  if (shown.isZero()) shown.pointPosition = 0;
  if (shown.negative && !shown.isZero()) typed_ = "-";

  // These are the digits that the display format writes, except for the zero of a number that has none before the point.
  int integerDigits = std::max(shown.pointPosition, 0);
  int place = shown.pointPosition;
  std::string fraction;
  for (const DisplayFormat::Piece& piece : format_->sections().front().pieces) {
    if (piece.kind == PieceKind::integerPart && integerDigits > 0) integerDigits = std::max(integerDigits, piece.width);
    if (piece.kind != PieceKind::fraction) continue;
    for (int i = 0; i < piece.maxDigits && (i < piece.width || place < shown.count); i++) fraction += shown.digitAt(place++);
  }
  for (int i = integerDigits; i > 0; i--) typed_ += shown.digitAt(shown.pointPosition - i);
  typed_ += "." + fraction;
  takenIntegerPlaces_ = std::max(integerPlaces_, integerDigits);
}

void NumberEntry::clear() {
  plainText_.reset();
  typed_.clear();
  exactValue_.reset();
  takenIntegerPlaces_ = integerPlaces_;
}

void NumberEntry::showNext(Layout& layout) const {
  layout.text += typed_[layout.offsets.size()];
  layout.offsets.push_back(layout.text.size() - 1);
}

// Shows the digits before the point that belong to one piece of the format, and the sign in front of the first one.
void NumberEntry::showDigits(Layout& layout, const DisplayFormat::Piece& piece, bool groupsThousands) const {
  if (isNegative() && layout.offsets.empty()) showNext(layout);
  const bool isFirstPiece = layout.offsets.size() == integerBegin();
  if (isFirstPiece) layout.firstDigit = layout.text.size();

  const int typedDigits = int(pointIndex() - layout.offsets.size());
  if (piece.kind == PieceKind::digitGroup) {
    if (isFirstPiece && typedDigits == 0) layout.text += '0';
    for (int i = 0; i < std::min(piece.maxDigits, typedDigits); i++) showNext(layout);
    return;
  }

  const char separator = groupsThousands ? localeSettings().thousandsSeparator : '\0';
  for (int remaining = std::max({typedDigits, piece.width, 1}); remaining > 0; remaining--) {
    if (remaining > typedDigits) {
      layout.text += '0';
    } else {
      showNext(layout);
    }
    if (separator != '\0' && remaining > 1 && remaining % 3 == 1) layout.text += separator;
  }
}

// Writes the number as the display format does, but with each digit as it has been typed.
NumberEntry::Layout NumberEntry::layOut() const {
  Layout layout;
  const std::size_t point = pointIndex();
  if (point == typed_.npos) {
    if (isNegative()) showNext(layout);
    layout.firstDigit = layout.typedEnd = layout.numberEnd = layout.text.size();
    return layout;
  }

  const DisplayFormat::Section& section = format_->sections().front();
  for (const DisplayFormat::Piece& piece : section.pieces) {
    if (piece.kind == PieceKind::literal) {
      layout.text += piece.text;
      continue;
    }

    int addedZeros = 0;
    if (piece.kind == PieceKind::decimalPoint) {
      layout.offsets.push_back(layout.text.size());
      layout.text += localeSettings().decimalSeparator;
    } else if (piece.kind == PieceKind::fraction) {
      for (int i = 0; i < piece.maxDigits && layout.offsets.size() < typed_.size(); i++) showNext(layout);
      addedZeros = std::max(piece.width - int(typed_.size() - point - 1), 0);
    } else {
      showDigits(layout, piece, section.groupsThousands);
    }
    layout.typedEnd = layout.text.size();
    layout.text.append(std::size_t(addedZeros), '0');
    layout.numberEnd = layout.text.size();
  }
  if (layout.offsets.size() == point) layout.offsets.push_back(layout.numberEnd);
  return layout;
}

// A number without digits, such as a sign alone, is no number, and is refused like any other invalid text.
std::string NumberEntry::valueText() const {
  if (plainText_) {
    const std::optional<DbValue> number = numberInPlainText();
    return number ? toValueText(*toDigits(*number)) : *plainText_;
  }
  if (exactValue_) return toValueText(*exactValue_);
  const std::size_t point = pointIndex();
  if (point == typed_.npos) return typed_;

  std::string integer = typed_.substr(integerBegin(), point - integerBegin());
  std::string fraction = typed_.substr(point + 1);
  integer.erase(0, integer.find_first_not_of('0'));
  fraction.erase(fraction.find_last_not_of('0') + 1);
  if (integer.empty() && fraction.empty()) return "0";

  std::string text = isNegative() ? "-" : "";
  text += integer.empty() ? "0" : integer;
  return fraction.empty() ? text : text + localeSettings().decimalSeparator + fraction;
}

std::size_t NumberEntry::indexAt(std::size_t offset) {
  const Layout layout = layOut();
  if (hasSeparator_ && offset > layout.typedEnd && layout.numberEnd > layout.typedEnd)
    typed_.append(std::min(offset, layout.numberEnd) - layout.typedEnd, '0');

  const auto next = std::ranges::lower_bound(layout.offsets, offset);
  if (next != layout.offsets.end()) return std::size_t(next - layout.offsets.begin());
  return hasSeparator_ || isNull() ? typed_.size() : std::min(typed_.find('.'), typed_.size());
}

MaskSelection NumberEntry::caretAt(std::size_t index) const {
  const Layout layout = layOut();
  const std::size_t offset = index < layout.offsets.size() ? layout.offsets[index] : layout.typedEnd;
  return {offset, offset};
}

std::string NumberEntry::writtenText(std::size_t caret) const {
  const Layout layout = layOut();
  const bool hasWrittenPoint = !typed_.ends_with('.') || caret > layout.offsets.back();
  return layout.text.substr(0, std::max(caret, hasWrittenPoint ? layout.typedEnd : layout.offsets.back()));
}

void NumberEntry::typeMisplaced(std::string_view character, MaskSelection& selection) {
  std::string text = plainText_ ? *plainText_ : writtenText(selection.end);
  text.replace(selection.begin, selection.end - selection.begin, character);
  setPlainText(std::move(text));
  selection.begin += character.size();
  selection.end = selection.begin;
}

void NumberEntry::setPlainText(std::string text) {
  const std::optional<DbValue> value = readWhole(text);
  if (value) setValue(*value);
  if (!value || !layOut().text.starts_with(text)) {
    plainText_ = std::move(text);
    return;
  }

  // The decimals that the mask adds have not been typed.
  const std::size_t point = text.find(localeSettings().decimalSeparator);
  const std::size_t decimals = point == text.npos ? 0 : text.size() - point - 1;
  typed_.resize(std::min(typed_.size(), pointIndex() + 1 + decimals));
}

std::optional<DbValue> NumberEntry::numberInPlainText() const {
  const std::optional<DbValue> value = readWhole(*plainText_);
  if (!value) return std::nullopt;

  NumberEntry number(*this);
  number.setValue(*value);
  return withoutThousandsSeparators(number.displayText()).starts_with(*plainText_) ? value : std::nullopt;
}

bool NumberEntry::isStorable() const {
  if (plainText_) return numberInPlainText().has_value();
  return pointIndex() == typed_.npos || fits_(valueText());
}

bool NumberEntry::typeCharacter(std::string_view character, MaskSelection& selection) {
  const bool replacesAll = selection.begin == 0 && selection.end == displayText().size();
  const bool isInPlainText = plainText_ && !replacesAll;
  if (!isInPlainText && typeAsNumber(character, selection)) return true;

  // The separator of the settings can be a no-break blank, for which people type an ordinary one.
  const LocaleSettings& settings = localeSettings();
  const char typed = character.front();
  const char shownMark = settings.isThousandsSeparator(typed) ? settings.thousandsSeparator
                         : settings.isDecimalSeparator(typed) ? settings.decimalSeparator
                                                              : '\0';
  const std::string shown = shownMark ? std::string(1, shownMark) : std::string(character);
  if (!isInPlainText && shown != character && typeAsNumber(shown, selection)) return true;

  const bool isMark = shownMark || std::string_view(".,-()").find(typed) != std::string_view::npos;
  const bool isTaken = isMark || (isInPlainText && isDigit(typed));
  if (isTaken) typeMisplaced(shown, selection);
  return isTaken;
}

bool NumberEntry::typeAsNumber(std::string_view character, MaskSelection& selection) {
  const std::tuple previous(plainText_, typed_, takenIntegerPlaces_, exactValue_);
  std::size_t caret = selection.begin;
  if (plainText_) {
    clear();
    caret = 0;
  } else if (!selection.isCaret()) {
    caret = caretAt(removeRange(selection.begin, selection.end)).end;
  }

  if (!typeAtCaret(character, caret)) {
    std::tie(plainText_, typed_, takenIntegerPlaces_, exactValue_) = previous;
    return false;
  }
  selection = {caret, caret};
  return true;
}

bool NumberEntry::typeAtCaret(std::string_view character, std::size_t& caret) {
  if (typeLiteral(character, caret)) return true;

  const char typed = character.front();
  std::size_t index = indexAt(caret);
  if (isDigit(typed)) {
    if (!typeDigit(typed, index)) return false;
  } else if (typed == '-') {
    if (!typeSign(index)) return false;
  } else if (!hasSeparator_ || !localeSettings().isDecimalSeparator(typed) || !typeDecimalSeparator(index)) {
    return false;
  }
  caret = caretAt(index).end;
  return true;
}

// The literals of the mask and the thousands separators can be typed where they stand, and those between the digits anywhere behind the
// first digit, because the next digits move them. A zero that the mask has added does not separate the caret from the words behind the
// number.
bool NumberEntry::typeLiteral(std::string_view character, std::size_t& caret) {
  if (isNull() && character != " " && prefix_.starts_with(character)) {
    typed_ = ".";
    caret = character.size();
    return true;
  }

  const Layout layout = layOut();
  if (caret > layout.firstDigit && innerLiterals_.find(character) != innerLiterals_.npos) return true;

  const bool isBehindDigits = !isNull() && caret >= layout.typedEnd && caret < layout.numberEnd && !isDigit(character.front());
  const std::size_t offset = isBehindDigits ? layout.numberEnd : caret;
  const bool isPartOfNumber = std::ranges::binary_search(layout.offsets, offset) && offset < layout.numberEnd;
  const bool isAddedZero = offset >= layout.firstDigit && offset < layout.numberEnd && layout.text[offset] == '0';
  if (isPartOfNumber || isAddedZero || !std::string_view(layout.text).substr(offset).starts_with(character)) return false;
  caret = offset + character.size();
  return true;
}

// Before the point, a zero in front gives way to the digit if all places are taken.
bool NumberEntry::typeDigit(char digit, std::size_t& caret) {
  if (pointIndex() == typed_.npos) typed_ += '.';
  caret = std::max(caret, integerBegin());
  const std::size_t point = pointIndex();
  if (caret > point) {
    const bool isTaken = int(typed_.size() - point - 1) >= decimalPlaces_;
    if (isTaken && caret == typed_.size()) return false;
    if (isTaken) typed_.erase(caret, 1);
  } else if (int(point - integerBegin()) >= takenIntegerPlaces_ && typed_[integerBegin()] == '0') {
    typed_.erase(integerBegin(), 1);
    if (caret > integerBegin()) caret--;
  }
  typed_.insert(caret++, 1, digit);
  takenIntegerPlaces_ = std::max(takenIntegerPlaces_, int(pointIndex() - integerBegin()));
  exactValue_.reset();
  return true;
}

// It can only stand behind the digits before the point.
bool NumberEntry::typeDecimalSeparator(std::size_t& caret) {
  if (pointIndex() == typed_.npos) typed_ += '.';
  if (caret != pointIndex()) return false;
  caret++;
  return true;
}

// It can only stand in front of the number.
bool NumberEntry::typeSign(std::size_t& caret) {
  if (isNegative() || caret > 0) return false;
  typed_.insert(0, 1, '-');
  caret = 1;
  if (exactValue_) exactValue_->negative = true;
  return true;
}

void NumberEntry::removeCharacter(std::size_t index) {
  if (typed_[index] == '.') return;
  const bool isSign = typed_[index] == '-';
  typed_.erase(index, 1);
  if (!isSign) {
    exactValue_.reset();
  } else if (exactValue_) {
    exactValue_->negative = false;
  }
}

std::size_t NumberEntry::removeRange(std::size_t begin, std::size_t end) {
  if (begin == 0 && end >= layOut().text.size()) {
    clear();
    return 0;
  }
  const std::size_t first = indexAt(begin);
  const std::vector<std::size_t> offsets = layOut().offsets;
  for (std::size_t index = offsets.size(); index-- > first;) {
    if (offsets[index] < end) removeCharacter(index);
  }
  return first;
}

std::size_t NumberEntry::eraseNext(std::size_t offset, Direction direction) {
  const std::size_t caret = indexAt(offset);
  const Layout layout = layOut();

  // A zero that the mask has added cannot be erased.
  const bool isForward = direction == Direction::forward;
  const std::size_t erasedOffset = isForward ? offset : std::max<std::size_t>(offset, 1) - 1;
  const bool isAddedZero = erasedOffset >= layout.firstDigit && erasedOffset < layout.numberEnd && layout.text[erasedOffset] == '0' &&
                           !std::ranges::binary_search(layout.offsets, erasedOffset);
  if (isAddedZero || caret == (isForward ? typed_.size() : 0)) return caret;

  const std::size_t erased = isForward ? caret : caret - 1;
  const bool isPoint = typed_[erased] == '.';
  removeCharacter(erased);
  return isForward && isPoint && hasSeparator_ ? caret + 1 : erased;
}

void NumberEntry::erase(MaskSelection& selection, Direction direction) {
  const std::size_t end = direction == Direction::forward ? displayText().size() : 0;
  if (selection.isCaret() && selection.end == end) return;

  if (plainText_) {
    if (selection.isCaret() && direction == Direction::forward) selection.end = std::min(selection.end + 1, plainText_->size());
    if (selection.isCaret() && direction == Direction::backward) selection.begin -= std::min<std::size_t>(selection.begin, 1);
    std::string text = *plainText_;
    text.erase(selection.begin, selection.end - selection.begin);
    selection.end = selection.begin;
    if (text.empty()) {
      clear();
    } else {
      setPlainText(std::move(text));
    }
    return;
  }
  const bool isCaret = selection.begin == selection.end;
  const std::size_t caret = isCaret ? eraseNext(selection.end, direction) : removeRange(selection.begin, selection.end);

  // Nothing is left once the digits before the point have gone and only zeros follow.
  const std::size_t point = pointIndex();
  const bool isLastDigitErased =
      point == typed_.npos || (caret <= point && point == integerBegin() && typed_.find_first_not_of('0', point + 1) == typed_.npos);
  if (isLastDigitErased) clear();
  selection = isNull() ? MaskSelection() : caretAt(caret);
}

std::optional<DbValue> NumberEntry::readWhole(std::string_view text) const {
  const std::optional<DbValue> value = format_->parse(text, "", DbValue());
  const std::optional<Digits> digits = value ? toDigits(*value) : std::nullopt;
  const bool isShown = digits && digits->count - digits->pointPosition <= decimalPlaces_;
  return isShown && fits_(toValueText(*digits)) ? value : std::nullopt;
}

// The text is read with what remains around the selection.
bool NumberEntry::paste(std::string_view text, MaskSelection& selection) {
  const std::string shown = displayText();
  const std::string before = withoutThousandsSeparators(shown.substr(0, selection.begin));
  const std::string after = shown.substr(selection.end);
  const std::optional<DbValue> value = readWhole(before + std::string(text) + withoutThousandsSeparators(after));
  if (!value || !hasDigit(text)) return false;

  setValue(*value);
  const std::size_t size = displayText().size();
  const std::size_t caret = size - std::min(after.size(), size);
  selection = {caret, caret};
  return true;
}

bool NumberEntry::isFull(const MaskSelection& selection) const {
  const std::size_t point = pointIndex();
  if (plainText_ || point == typed_.npos || selection.end < layOut().typedEnd) return false;
  return decimalPlaces_ > 0 ? int(typed_.size() - point - 1) >= decimalPlaces_ : int(point - integerBegin()) >= integerPlaces_;
}

void NumberEntry::spin(double amount, const MaskSelection&) {
  if (!isStorable()) return;
  const std::string number = toNumberLiteral(UserText(valueText())).value_or("0");
  const std::optional<Decimal> exact = Decimal::parse(number);
  const std::optional<Decimal> step = exact ? Decimal{std::int64_t(amount), 0}.rescaled(exact->scale) : std::nullopt;

  // Beyond this step the sum could overflow.
  constexpr std::uint64_t maxStep = 1'000'000'000'000'000'000;
  DbValue sum = parseNumber(ProgramText(number)).value_or(0) + amount;
  if (step && step->magnitude() <= maxStep) sum = Decimal{exact->units + step->units, exact->scale};

  const std::optional<Digits> digits = toDigits(sum);
  if (digits && fits_(toValueText(*digits))) setValue(sum);
}

}  // namespace vm
