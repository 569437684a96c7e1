#include "hostapi/masks/numberentry.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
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

}  // namespace

NumberEntry::NumberEntry(const std::vector<MaskPiece>& pieces, MaskKind kind, NumberCheck fitOf)
    : format_(displayFormatOf(pieces, kind)), fitOf_(std::move(fitOf)) {
  std::string literals;
  for (const MaskPiece& piece : pieces) {
    if (!piece.isPlaceholder) {
      literals += piece.text;
      continue;
    }

    const bool isFirstPlaceholder = integerPlaces_ == 0 && !hasSeparator_;
    const bool separatesThousands = section().groupsThousands && !isFirstPlaceholder && !hasSeparator_ && piece.text != ".";
    if (!separatesThousands) (isFirstPlaceholder ? prefix_ : innerLiterals_) += literals;
    literals.clear();
    if (piece.text == ".") {
      hasSeparator_ = true;
    } else if (piece.text != ",") {
      (hasSeparator_ ? decimalPlaces_ : integerPlaces_)++;
    }
  }
}

// Where a mark of the mask separates thousands, as in "# ##0.00", the user's separator can be typed, too.
bool NumberEntry::isThousandsSeparator(char c) const {
  const LocaleSettings& locale = localeSettings();
  const std::string separator = thousandsSeparator();
  return locale.isThousandsSeparator(c) || (separator.size() == 1 && isSameSeparator(c, separator[0]) && !locale.isDecimalSeparator(c));
}

std::string NumberEntry::thousandsSeparator() const {
  const char separator = localeSettings().thousandsSeparator;
  if (section().groupsThousands) return section().separatorInFrontOf(digitsPerGroup);
  return separator == '\0' ? std::string() : std::string(1, separator);
}

std::string NumberEntry::withoutThousandsSeparators(std::string text) const {
  std::erase_if(text, [this](char c) { return isThousandsSeparator(c); });
  return text;
}

void NumberEntry::setValue(const DbValue& value) {
  clear();
  run_ = {};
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
  for (const DisplayFormat::Piece& piece : section().pieces) {
    if (piece.kind == PieceKind::integerPart && integerDigits > 0) integerDigits = std::max(integerDigits, piece.width);
    if (piece.kind != PieceKind::fraction) continue;
    for (int i = 0; i < piece.maxDigits && (i < piece.width || place < shown.count); i++) fraction += shown.digitAt(place++);
  }
  for (int i = integerDigits; i > 0; i--) typed_ += shown.digitAt(shown.pointPosition - i);
  typed_ += "." + fraction;
  takenIntegerPlaces_ = std::max(integerPlaces_, integerDigits);
}

void NumberEntry::clear() {
  erasesOverPoint_ = false;
  typed_.clear();
  exactValue_.reset();
  takenIntegerPlaces_ = integerPlaces_;
  groupDigits_.reset();
}

void NumberEntry::clearDigits() {
  const std::string sign = isNegative() ? "-" : "";
  clear();
  typed_ = sign;
}

bool NumberEntry::showsDigit() const {
  const Layout layout = layOut();
  return hasDigit(std::string_view(layout.text).substr(layout.firstDigit, layout.numberEnd - layout.firstDigit));
}

void NumberEntry::showNext(Layout& layout) const {
  layout.text += typed_[layout.offsets.size()];
  layout.offsets.push_back(layout.text.size() - 1);
}

// Shows the digits before the point that belong to one piece of the format, and the sign in front of the first one.
void NumberEntry::showDigits(Layout& layout, const DisplayFormat::Piece& piece) const {
  if (isNegative() && layout.offsets.empty()) showNext(layout);
  const bool isFirstPiece = layout.offsets.size() == integerBegin();
  if (isFirstPiece) layout.firstDigit = layout.text.size();

  const int typedDigits = int(pointIndex() - layout.offsets.size());
  if (piece.kind == PieceKind::digitGroup) {
    if (isFirstPiece && typedDigits == 0) layout.text += '0';
    for (int i = 0; i < std::min(piece.maxDigits, typedDigits); i++) showNext(layout);
    return;
  }

  // An incomplete group appears as it has been typed.
  const int openDigits = hasIncompleteGroup() ? *groupDigits_ : 0;
  for (int remaining = std::max(typedDigits, piece.width); remaining > 0; remaining--) {
    if (remaining > typedDigits) {
      layout.text += '0';
    } else {
      showNext(layout);
    }
    const int digitsBehind = remaining - 1 - openDigits;
    const bool isInFrontOfTypedGroup = openDigits > 0 && digitsBehind >= 0 && digitsBehind % digitsPerGroup == 0;
    if (openDigits == 0) layout.text += section().separatorInFrontOf(digitsBehind);
    if (isInFrontOfTypedGroup) layout.text += thousandsSeparator();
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

  for (const DisplayFormat::Piece& piece : section().pieces) {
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
      showDigits(layout, piece);
    }
    layout.typedEnd = layout.text.size();
    layout.text.append(std::size_t(addedZeros), '0');
    layout.numberEnd = layout.text.size();
  }
  if (layout.offsets.size() == point) layout.offsets.push_back(layout.numberEnd);
  return layout;
}

// A text that is no number is passed on as it has been typed, to be refused.
std::string NumberEntry::valueText() const {
  if (const std::optional<std::string> refused = refusedText()) return *refused;
  return incompleteText().value_or(numberText());
}

std::string NumberEntry::writtenText() const {
  const Layout layout = layOut();
  const std::size_t point = pointIndex();
  const bool endsInPoint = typed_.ends_with('.');
  return layout.text.substr(0, endsInPoint ? layout.offsets[point] : layout.typedEnd);
}

std::optional<std::string> NumberEntry::refusedText() const {
  if (!run_.hasRefusedText()) return std::nullopt;
  const std::string written = writtenText();
  return run_.typedText() + written.substr(std::min(run_.caret(), written.size()));
}

std::string NumberEntry::numberText() const {
  if (isNull()) return {};
  if (lacksDigits()) return displayText();
  if (exactValue_) return toValueText(*exactValue_);
  const std::size_t point = pointIndex();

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

void NumberEntry::regroup(MaskSelection& selection) {
  const Layout previous = layOut();
  groupDigits_.reset();
  const Layout layout = layOut();
  for (std::size_t* const offset : {&selection.begin, &selection.end}) {
    const auto next = std::size_t(std::ranges::lower_bound(previous.offsets, *offset) - previous.offsets.begin());
    const std::size_t oldOffset = next < previous.offsets.size() ? previous.offsets[next] : previous.text.size();
    const std::size_t newOffset = next < layout.offsets.size() ? layout.offsets[next] : layout.text.size();
    *offset = *offset + newOffset - oldOffset;
  }
}

bool NumberEntry::typeCharacter(std::string_view character, MaskSelection& selection) {
  erasesOverPoint_ = false;
  const std::optional<int> previousGroupDigits = groupDigits_;
  MaskSelection typedOver = selection;
  if (!run_.continueAt(selection, displayText())) regroup(typedOver);

  if (!run_.isBlocked() && typeOver(character, typedOver)) {
    selection = typedOver;
    run_.add(character, selection);
    return true;
  }

  groupDigits_ = previousGroupDigits;
  if (!run_.isBlocked() && mayLeaveOut(character, selection)) {
    run_.add(character, selection);
  } else {
    const bool isSeparator = std::string_view(".,' ").find(character) != std::string_view::npos || isThousandsSeparator(character.front());
    run_.refuse(character, selection, isSeparator && isBehindDigits(selection));
  }
  return false;
}

bool NumberEntry::isBehindDigits(const MaskSelection& selection) const {
  const std::size_t lastDigit = typed_.find_last_of("0123456789");
  return lastDigit == typed_.npos || layOut().offsets[lastDigit] < selection.end;
}

bool NumberEntry::mayLeaveOut(std::string_view character, const MaskSelection& selection) const {
  if (character == " " || character == "+") return selection.begin == 0;

  const std::size_t point = pointIndex();
  const bool hasAllDecimals = hasSeparator_ && point != typed_.npos && int(typed_.size() - point - 1) >= decimalPlaces_;
  return isDigit(character.front()) && hasAllDecimals && selection.begin == selection.end && selection.end == layOut().typedEnd;
}

bool NumberEntry::typeOver(std::string_view character, MaskSelection& selection) {
  const std::string previous = typed_;
  const int previousPlaces = takenIntegerPlaces_;
  const std::optional<Digits> previousExactValue = exactValue_;
  std::size_t caret = selection.begin;
  if (!selection.isCaret()) caret = caretAt(removeRange(selection.begin, selection.end)).end;

  const bool isTaken = typeAtCaret(character, caret);
  if (!isTaken || (typed_ != previous && fit() == NumberFit::none)) {
    typed_ = previous;
    takenIntegerPlaces_ = previousPlaces;
    exactValue_ = previousExactValue;
    return false;
  }
  selection = {caret, caret};
  return true;
}

bool NumberEntry::typeAtCaret(std::string_view character, std::size_t& caret) {
  const char typed = character.front();

  // A blank can separate thousands, or the number from the words behind it. The next key decides.
  if (groupDigits_ == 0 && !isDigit(typed) && isThousandsSeparator(' ')) {
    groupDigits_.reset();
    if (!typeLiteral(" ", caret)) return false;
  }
  if (isThousandsSeparator(typed) && typeThousandsSeparator(caret)) return true;
  if (typeLiteral(character, caret)) return true;
  if (isDigit(typed) && run_.hasBegun() && !isNull() && caret > layOut().numberEnd) return false;

  // Behind the zeros that the mask adds, the separator begins the decimals.
  const bool isSeparator = hasSeparator_ && localeSettings().isDecimalSeparator(typed);
  if (isSeparator && typed_.ends_with('.')) caret = std::min(caret, layOut().typedEnd);

  const bool isInFront = caret <= layOut().firstDigit || (pointIndex() == 0 && caret <= layOut().offsets[0]);
  std::size_t index = indexAt(caret);
  if (isDigit(typed)) {
    const bool isInFrontOfSign = isNegative() && index == 0;
    if (isInFrontOfSign || !typeDigit(typed, index)) return false;
  } else if (typed == '-') {
    // Behind a digit a hyphen is a slip, or belongs to a price without cents, such as "14,-".
    if (!isInFront || !typeSign(index)) return false;
  } else if (typed_ == "-" && !isNumber(UserText("-" + std::string(character) + "5"))) {
    // "-,50" is a price below one in some countries, and not a negative one.
    return false;
  } else if (!isSeparator || !typeDecimalSeparator(index)) {
    return false;
  }
  caret = caretAt(index).end;
  return true;
}

// A zero in front of the number may have given way to the digit behind it, but the person has typed it.
bool NumberEntry::beginsWithZero() const {
  const std::string text = run_.typedText();
  const std::size_t firstDigit = text.find_first_of("0123456789", text.starts_with(prefix_) ? prefix_.size() : 0);
  return typed_[integerBegin()] == '0' || (firstDigit != text.npos && text[firstDigit] == '0');
}

// The separator can stand behind the digits before the point, if they do not begin with 0. There may be three of them since the last
// separator, or up to three since the person has begun to type. Others have been grouped by the mask.
bool NumberEntry::typeThousandsSeparator(std::size_t caret) {
  const std::size_t point = pointIndex();
  if (point == typed_.npos || !innerLiterals_.empty() || caret != layOut().offsets[point]) return false;

  const int digits = int(point - integerBegin());
  const bool areGrouped = !run_.hasBegun() && section().groupsThousands;
  const bool endsGroup = groupDigits_ ? *groupDigits_ == digitsPerGroup : digits <= digitsPerGroup || areGrouped;
  if (digits == 0 || beginsWithZero() || !endsGroup) return false;
  groupDigits_ = 0;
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

  const bool isInFrontOfPoint = !isNull() && pointIndex() + 1 == typed_.size() && caret == layout.offsets[pointIndex()];
  const bool canEndNumber = !isDigit(character.front()) && !(isInFrontOfPoint && localeSettings().isDecimalSeparator(character.front()));
  const bool isBehindDigits = !isNull() && (isInFrontOfPoint || caret >= layout.typedEnd) && caret < layout.numberEnd;
  const std::size_t offset = isBehindDigits && canEndNumber ? layout.numberEnd : caret;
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
  if (groupDigits_ && caret <= point && (*groupDigits_)++ == digitsPerGroup) return false;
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

// It is refused in the decimal places and behind an incomplete group. Between the digits before the point it makes decimals of those behind
// it, unless the person has typed others.
bool NumberEntry::typeDecimalSeparator(std::size_t& caret) {
  if (pointIndex() == typed_.npos) typed_ += '.';
  const std::size_t point = pointIndex();
  if (caret > point + 1 || groupDigits_.value_or(digitsPerGroup) != digitsPerGroup) return false;
  if (caret < point) {
    if (point + 1 < typed_.size() || int(point - caret) > decimalPlaces_) return false;
    typed_.erase(point, 1);
    typed_.insert(caret, 1, '.');
    exactValue_.reset();
  }
  groupDigits_.reset();
  caret = pointIndex() + 1;
  return true;
}

bool NumberEntry::typeSign(std::size_t& caret) {
  if (isNegative()) return false;
  typed_.insert(0, 1, '-');
  caret++;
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
  const Layout layout = layOut();
  for (std::size_t index = layout.offsets.size(); index-- > first;) {
    if (layout.offsets[index] < end) removeCharacter(index);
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
  if (isPoint && isForward) erasesOverPoint_ = true;
  removeCharacter(erased);
  return isForward && isPoint && hasSeparator_ ? caret + 1 : erased;
}

void NumberEntry::erase(MaskSelection& selection, Direction direction) {
  run_ = {};
  regroup(selection);
  const Layout shown = layOut();
  const bool isForward = direction == Direction::forward;
  const std::size_t numberBegin = isNegative() ? shown.offsets.front() : shown.firstDigit;
  const bool hasNothingToErase = isForward ? selection.end >= shown.numberEnd : selection.end <= numberBegin;
  if (selection.isCaret() && hasNothingToErase) {
    if (!isNull() && !showsDigit()) clearDigits();
    if (isNull()) selection = {};
    return;
  }

  // Zeros that the mask has added count as erased, too, but not the decimal separator, which stays as long as a digit is in front of it.
  const std::string_view shownText = shown.text;
  const std::size_t erasedBegin = selection.isCaret() && !isForward ? selection.begin - 1 : selection.begin;
  const std::size_t erasedSize = selection.isCaret() ? 1 : selection.end - selection.begin;
  const bool erasesShownDigit = hasDigit(shownText.substr(erasedBegin, erasedSize));
  const std::size_t shownPoint = pointIndex() == typed_.npos ? shown.firstDigit : shown.offsets[pointIndex()];
  const bool beginsWithPoint = !hasDigit(shownText.substr(shown.firstDigit, shownPoint - shown.firstDigit));
  const auto previousDigits = std::ranges::count_if(typed_, isDigit);
  const std::size_t caret = selection.isCaret() ? eraseNext(selection.end, direction) : removeRange(selection.begin, selection.end);
  const bool hasErasedDigit = erasesShownDigit || std::ranges::count_if(typed_, isDigit) < previousDigits;

  // Nothing is left once the digits before the point have gone and only zeros follow.
  const std::size_t point = pointIndex();
  const bool hasOnlyZeros = caret <= point && point == integerBegin() && typed_.find_first_not_of('0', point + 1) == typed_.npos;
  if ((hasErasedDigit || beginsWithPoint) && (hasOnlyZeros || (erasesOverPoint_ && !hasDigit(typed_)))) clearDigits();
  selection = isNull() ? MaskSelection() : caretAt(caret);
}

// The text is read with what remains around the selection, by the mask or in the user's notation.
bool NumberEntry::paste(std::string_view text, MaskSelection& selection) {
  const std::string shown = displayText();
  const std::string before = withoutThousandsSeparators(shown.substr(0, selection.begin));
  const std::string after = shown.substr(selection.end);
  const std::string whole = before + std::string(text) + withoutThousandsSeparators(after);
  const std::optional<DbValue> value = format_->parse(whole, "", DbValue());
  const std::optional<Digits> digits = value ? toDigits(*value) : std::nullopt;

  // The mask must show all decimal places.
  if (!digits || !hasDigit(text) || digits->count - digits->pointPosition > decimalPlaces_) return false;

  const auto* const decimal = std::get_if<Decimal>(&*value);
  if (decimalPlaces_ == 0 && decimal && canMeanThousands(*decimal)) return false;

  // A text with more digits than a Decimal holds has been read as a double, which may have lost some.
  const bool isExact =
      !std::holds_alternative<double>(*value) || significantDigits(whole).ends_with(significantDigits(toValueText(*digits)));
  if (!isExact || fitOf_(toValueText(*digits)) != NumberFit::exact) return false;
  setValue(*value);
  const std::size_t size = displayText().size();
  const std::size_t caret = size - std::min(after.size(), size);
  selection = {caret, caret};
  return true;
}

bool NumberEntry::isFull(const MaskSelection& selection) const {
  const std::size_t point = pointIndex();
  if (point == typed_.npos || hasIncompleteGroup() || selection.end < layOut().typedEnd) return false;
  return decimalPlaces_ > 0 ? int(typed_.size() - point - 1) >= decimalPlaces_ : int(point - integerBegin()) >= integerPlaces_;
}

bool NumberEntry::spin(double amount, const MaskSelection&) {
  if (!isStorable()) return false;

  const std::string number = toNumberLiteral(UserText(numberText())).value_or("0");
  const std::optional<Decimal> exact = Decimal::parse(number);
  const std::optional<Decimal> step = exact ? Decimal{std::int64_t(amount), 0}.rescaled(exact->scale) : std::nullopt;

  // Beyond this step the sum could overflow.
  constexpr std::uint64_t maxStep = 1'000'000'000'000'000'000;
  DbValue sum = parseNumber(ProgramText(number)).value_or(0) + amount;
  if (step && step->magnitude() <= maxStep) sum = Decimal{exact->units + step->units, exact->scale};

  const std::optional<Digits> digits = toDigits(sum);
  if (digits && fitOf_(toValueText(*digits)) == NumberFit::exact) setValue(sum);
  return true;
}

}  // namespace vm
