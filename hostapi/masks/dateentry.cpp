#include "hostapi/masks/dateentry.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <optional>
#include <variant>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/isodate.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/masks/maskformat.h"
#include "hostapi/text.h"

namespace vm {

namespace {

VnDateTime todayAtMidnight() {
  const VnDateTime now = currentDateTime();
  return *makeDateTime(now.year + VN_BASE_YEAR, now.month + 1, now.day);
}

int currentYear() { return currentDateTime().year + VN_BASE_YEAR; }

// Returns whether the digits are those of a year that people write in full, or its first two.
bool beginsWithCentury(std::string_view digits) { return digits.starts_with("19") || digits.starts_with("20"); }

// Returns whether people write this character between the parts of a date or time.
bool isDateMark(std::string_view character) { return std::string_view(" ./-:,").find(character) != std::string_view::npos; }

// The value of the last digit of a fraction of a second that has this many digits.
int microsecondsPerUnit(std::size_t digits) {
  int microseconds = 1;
  for (std::size_t i = digits; i < microsecondDigits; i++) microseconds *= 10;
  return microseconds;
}

// A month that does not exist has as many days as the shortest.
int daysInMonth(int year, int month) {
  constexpr int shortestMonth = 28;
  int days = maxDaysPerMonth;
  while (days > shortestMonth && !makeDateTime(year, month, days)) days--;
  return days;
}

}  // namespace

DateEntry::DateEntry(const std::vector<MaskPiece>& pieces, MaskKind kind)
    : kind_(kind), format_(displayFormatOf(pieces, kind)), base_(todayAtMidnight()) {
  bool expectsMinutes = false;
  for (const MaskPiece& piece : withWholeYear(pieces)) {
    if (!piece.isPlaceholder) {
      slots_.push_back({SlotKind::literal, piece.text});
      continue;
    }

    // "mm" means minutes if it is the first after the hour or directly in front of the seconds.
    Unit unit = Unit(piece.text[0]);
    if (unit == Unit::month && expectsMinutes) unit = Unit::minute;
    if (unit == Unit::hour || unit == Unit::minute) expectsMinutes = unit == Unit::hour;
    if (unit == Unit::second && !fields_.empty() && fields_.back().unit == Unit::month && fields_.back().slotCount == 2)
      fields_.back().unit = Unit::minute;

    const bool isName = piece.text == "mmm";
    fields_.push_back({.unit = unit, .firstSlot = slots_.size(), .slotCount = isName ? 1 : piece.text.size()});
    slots_.insert(slots_.end(), fields_.back().slotCount, {isName ? SlotKind::monthName : SlotKind::digit});
  }
  blankSlots(0, slots_.size());
}

std::vector<MaskPiece> DateEntry::withWholeYear(std::vector<MaskPiece> pieces) {
  const auto isDigitAt = [&](std::size_t index) { return !pieces[index].isPlaceholder && isDigit(pieces[index].text.front()); };
  for (std::size_t i = 2; i < pieces.size(); i++) {
    if (pieces[i].text != "yy" || !pieces[i].isPlaceholder || !isDigitAt(i - 1) || !isDigitAt(i - 2)) continue;
    century_ = parseLeadingInteger(pieces[i - 2].text + pieces[i - 1].text);
    pieces[i].text = "yyyy";
    pieces.erase(pieces.begin() + std::ptrdiff_t(i) - 2, pieces.begin() + std::ptrdiff_t(i));
    break;
  }
  return pieces;
}

DateUnit DateEntry::dateUnitOf(Unit unit) {
  switch (unit) {
    case Unit::year:
      return DateUnit::year;
    case Unit::month:
      return DateUnit::month;
    case Unit::day:
    case Unit::dayOfYear:
      return DateUnit::day;
    case Unit::hour:
      return DateUnit::hour;
    case Unit::minute:
      return DateUnit::minute;
    case Unit::second:
      return DateUnit::second;
    case Unit::fraction:
      return DateUnit::microsecond;
  }
  return DateUnit::microsecond;
}

bool DateEntry::shows(Unit unit) const { return std::ranges::find(fields_, unit, &Field::unit) != fields_.end(); }
bool DateEntry::showsDate() const { return std::ranges::any_of(fields_, isDateUnit, &Field::unit); }
bool DateEntry::showsTime() const { return !std::ranges::all_of(fields_, isDateUnit, &Field::unit); }
bool DateEntry::isBlank(const Field& field) const { return textOf(field).empty(); }

bool DateEntry::hasOnlyZeros() const {
  return std::ranges::all_of(
      slots_, [](const Slot& slot) { return slot.isLiteral() || slot.isBlank() || slot.text.find_first_not_of('0') == slot.text.npos; });
}

bool DateEntry::isNull() const {
  const auto isEmpty = [this](const Field& field) { return isBlank(field); };
  const bool isComplete = std::ranges::none_of(slots_, [](const Slot& slot) { return !slot.isLiteral() && slot.isBlank(); });

  // In "yy", 00 is the year 2000.
  const bool hasSeveralDateParts = std::ranges::count_if(fields_, [](const Field& field) { return isDateUnit(field.unit); }) > 1;
  return std::ranges::all_of(fields_, isEmpty) || (hasSeveralDateParts && isComplete && hasOnlyZeros());
}

std::string DateEntry::textOf(const Field& field) const {
  std::string text;
  for (std::size_t i = field.firstSlot; i < field.end(); i++) text += slots_[i].text;
  return std::string(trimSurroundingBlanks(text));
}

std::optional<int> DateEntry::readField(const Field& field) const {
  const std::string text = textOf(field);
  if (slots_[field.firstSlot].kind == SlotKind::monthName) {
    const std::optional<int> month = findMonth(text);
    return month ? std::optional(*month + 1) : std::nullopt;
  }
  if (text.empty() || !std::ranges::all_of(text, isDigit)) return std::nullopt;
  return parseLeadingInteger(text);
}

int DateEntry::fullYear(int twoDigits) const {
  if (century_) return *century_ * 100 + twoDigits;
  return hasOldValue_ ? expandTwoDigitYear(twoDigits, base_.year + VN_BASE_YEAR) : expandTwoDigitYear(twoDigits);
}

bool DateEntry::needsFullYear(const Field& field) const {
  return field.slotCount == fullYearDigits && !century_ && &field == &fields_.front() && fields_.size() > 1 && isDateUnit(fields_[1].unit);
}

// Returns the year 0, which is invalid, for a field that holds none.
int DateEntry::readYear(const Field& field) const {
  const std::optional<int> number = readField(field);
  const std::size_t digits = textOf(field).size();
  if (!number || digits == 3) return 0;
  const int baseYear = base_.year + VN_BASE_YEAR;
  if (digits == fullYearDigits) {
    const bool isSlip = field.slotCount < fullYearDigits && *number / 100 != baseYear / 100 && isSlipOfShortYear(*number, std::nullopt);
    const bool isOfMask = !century_ || *number / 100 == *century_;

    // 050327 in "mm/yyyy" is not May of the year 327.
    const bool isUsual = isOfMask && !textOf(field).starts_with('0');
    return (isUsual || *number == baseYear) && !isSlip ? *number : 0;
  }
  if (needsFullYear(field)) return 0;
  if (field.slotCount == fullYearDigits) return fullYear(*number);

  return *number == baseYear % 100 ? baseYear : fullYear(*number);
}

// Leading digits that do not fit are dropped, which makes a year two digits long.
void DateEntry::writeField(const Field& field, int number) {
  if (slots_[field.firstSlot].kind == SlotKind::monthName) {
    slots_[field.firstSlot].text = monthAbbreviation(number - 1);
    return;
  }
  for (std::size_t i = field.slotCount; i-- > 0; number /= 10) {
    slots_[field.firstSlot + i].text = char('0' + number % 10);
  }
}

int DateEntry::numberForField(const Field& field, const VnDateTime& value) {
  switch (field.unit) {
    case Unit::year:
      return value.year + VN_BASE_YEAR;
    case Unit::month:
      return value.month + 1;
    case Unit::day:
      return value.day;
    case Unit::dayOfYear:
      return dayOfYear(value);
    case Unit::hour:
      return value.hour;
    case Unit::minute:
      return value.minute;
    case Unit::second:
      return value.second;
    case Unit::fraction:
      return int(value.microseconds) / microsecondsPerUnit(field.slotCount);
  }
  return 0;
}

void DateEntry::writeAllFields(const VnDateTime& value) {
  for (const Field& field : fields_) writeField(field, numberForField(field, value));
}

void DateEntry::setValue(const DbValue& value) {
  const auto* const text = std::get_if<std::string>(&value);
  const auto written = text ? readDateTime(UserText(*text), dateKindOf(kind_), DateOrder::yearMonthDay) : std::nullopt;
  const auto* const dateTime = written ? &written->value : std::get_if<VnDateTime>(&value);
  hasOldValue_ = dateTime && (kind_ == MaskKind::time || hasDate(*dateTime));
  smallestUnit_ = written ? written->smallestUnit : DateUnit::microsecond;
  endTyping();
  endRun();
  base_ = dateTime ? *dateTime : todayAtMidnight();

  // A date without a time is at midnight.
  if (!hasTime(base_)) base_.hour = 0;

  blankSlots(0, slots_.size());
  if (dateTime) writeAllFields(base_);
}

bool DateEntry::setText(std::string_view text) {
  // The format would take an empty text for the unchanged one of the old value.
  if (text.empty()) return false;

  const DbValue oldValue = hasOldValue_ ? DbValue(base_) : DbValue();
  const std::optional<DbValue> value =
      format_ && !shows(Unit::dayOfYear) ? format_->parse(text, "", oldValue, dateKindOf(kind_)) : std::nullopt;
  if (!value || !std::holds_alternative<VnDateTime>(*value)) return false;
  setValue(*value);

  const std::optional<WrittenDateTime> written = format_->readDateTime(text, dateKindOf(kind_));
  if (written) smallestUnit_ = written->smallestUnit;
  return true;
}

// Keys fill the mask without separators. But if a whole text has some of them, a missing one can be a slip, unless its digits fill the
// parts exactly: 24.1227 is clear, and 24.127 is not.
bool DateEntry::lacksSeparator(std::string_view text) const {
  const auto isSamePart = [](char a, char b) { return (isDigit(a) && isDigit(b)) || (isAsciiLetter(a) && isAsciiLetter(b)); };
  long writtenParts = 0;
  for (std::size_t i = 0; i < text.size(); i++) {
    const bool isInPart = isDigit(text[i]) || isAsciiLetter(text[i]);
    writtenParts += isInPart && (i == 0 || !isSamePart(text[i - 1], text[i]));
  }
  const long filledParts = std::ranges::count_if(fields_, [this](const Field& field) { return !isBlank(field); });
  std::size_t places = 0;
  for (const Field& field : fields_) places += isBlank(field) ? 0 : field.slotCount;
  const bool isExact = std::size_t(std::ranges::count_if(text, isDigit)) == places;
  return writtenParts > 1 && writtenParts < filledParts && !isExact;
}

// Over a part of the text, its characters are typed. A text that does not follow the mask is read as a whole.
bool DateEntry::paste(std::string_view text, MaskSelection& selection) {
  const std::size_t size = displayText().size();
  const bool replacesAll = selection.begin == 0 && (selection.end == 0 || selection.end == size);
  if (!(replacesAll && setText(text))) {
    const std::vector<Slot> previous = slots_;
    const MaskSelection caret = selection;
    endRun();
    if (typeAll(text, selection) && !refusedText() && !(replacesAll && lacksSeparator(text))) return true;

    slots_ = previous;
    selection = caret;
    endTyping();
    endRun();
    if (!setText(text)) return false;
  }
  selection = {size, size};
  return true;
}

DateEntry::TypedValue DateEntry::typedValue() const {
  // These are no valid parts of any date or time.
  constexpr int noDatePart = 0;
  constexpr int noTimePart = -1;

  TypedValue typed{base_.year + VN_BASE_YEAR, base_.month + 1, base_.day, base_.hour, base_.minute, base_.second, int(base_.microseconds)};
  if (!hasOldValue_ && showsDate()) {
    // A day needs its month.
    typed.month = shows(Unit::day) ? noDatePart : 1;
    typed.day = 1;
  }

  // 29 February need not be a day of the current year.
  constexpr int leapYear = 2024;
  if (searchesAnyYear_ && showsDate()) typed.year = leapYear;

  // Whoever types a day without its time means midnight, also in the parts that the mask hides.
  if (hasTimeToType() && showsTime()) typed.hour = typed.minute = typed.second = typed.microseconds = 0;

  std::optional<int> typedDayOfYear;
  for (const Field& field : fields_) {
    const int number = readField(field).value_or(isDateUnit(field.unit) ? noDatePart : noTimePart);
    switch (field.unit) {
      case Unit::year:
        typed.year = readYear(field);
        break;
      case Unit::month:
        typed.month = number;
        break;
      case Unit::day:
        typed.day = number;
        break;
      case Unit::dayOfYear:
        typedDayOfYear = number;
        break;
      case Unit::hour:
        typed.hour = number;
        break;
      case Unit::minute:
        typed.minute = number;
        break;
      case Unit::second:
        typed.second = number;
        break;
      case Unit::fraction: {
        // Its digits count from the left, so that 5 is a half.
        const int hidden = int(base_.microseconds) % microsecondsPerUnit(field.slotCount);
        typed.microseconds = number == noTimePart ? noTimePart : number * microsecondsPerUnit(textOf(field).size()) + hidden;
        break;
      }
    }
  }
  dropHiddenFraction(typed);

  // The day of the year is resolved last, because it depends on the year. One that the year does not have makes the date invalid.
  const auto newYear = typedDayOfYear ? makeDateTime(typed.year, 1, 1) : std::nullopt;
  if (const auto date = newYear ? addDays(*newYear, *typedDayOfYear - 1) : std::nullopt) {
    const bool isSameYear = date->year == newYear->year;
    typed.month = isSameYear ? date->month + 1 : 0;
    typed.day = isSameYear ? date->day : 0;
  }

  // A hidden 31 becomes the last day of a shorter month.
  if (!typedDayOfYear && !shows(Unit::day)) typed.day = std::min(typed.day, daysInMonth(typed.year, typed.month));
  return typed;
}

void DateEntry::dropHiddenFraction(TypedValue& typed) const {
  if (!shows(Unit::second)) return;

  const auto fraction = std::ranges::find(fields_, Unit::fraction, &Field::unit);
  const int shownUnit = fraction == fields_.end() ? microsecondsPerSecond : microsecondsPerUnit(fraction->slotCount);
  const bool isSameTime = typed.hour == base_.hour && typed.minute == base_.minute && typed.second == base_.second &&
                          typed.microseconds / shownUnit == int(base_.microseconds) / shownUnit;
  if (!isSameTime && typed.microseconds > 0) typed.microseconds -= typed.microseconds % shownUnit;
}

std::string DateEntry::toUnambiguousText(const TypedValue& value) const {
  const std::string date = isoDateText(value.year, value.month, value.day);
  const bool isMidnight = value.hour == 0 && value.minute == 0 && value.second == 0 && value.microseconds == 0;
  if (kind_ == MaskKind::date || (kind_ == MaskKind::dateTime && isMidnight && (!showsTime() || hasTimeToType()))) return date;

  return kind_ == MaskKind::time ? timeText(value) : date + " " + timeText(value);
}

std::string DateEntry::timeText(const TypedValue& value) const {
  constexpr std::size_t sizeWithMinutes = 5;
  constexpr std::size_t sizeWithSeconds = 8;
  const std::string text = preciseTimeText(value.hour, value.minute, value.second, value.microseconds);
  if (value.microseconds != 0) return text;
  if (smallestUnit_ < DateUnit::second && shows(Unit::second) && value.second == 0) return text.substr(0, sizeWithMinutes);
  return smallestUnit_ <= DateUnit::second && shows(Unit::fraction) ? text.substr(0, sizeWithSeconds) : text;
}

bool DateEntry::isValid(const TypedValue& value) const {
  return parseDateTime(UserText(toUnambiguousText(value)), dateKindOf(kind_)).has_value();
}

std::string DateEntry::valueText() const {
  if (const std::optional<std::string> refused = refusedText()) return *refused;
  if (isNull()) return {};
  if (endsInPartOfField()) return run_.typedText();

  const DateKind dateKind = dateKindOf(kind_);
  const std::string unambiguous = toUnambiguousText(typedValue());
  if (isValid()) return unambiguous;

  // The error message should quote what the user sees, unless that would pass for another, valid date in the locale's order.
  const std::string displayed = displayText();
  return parseDateTime(UserText(displayed), dateKind) ? unambiguous : displayed;
}

bool DateEntry::typeSeparator(MaskSelection& selection) {
  // On a month's name, only the literal behind it goes on.
  const std::size_t caret = slotAtOffset(selection.begin);
  const bool isAtName = caret < slots_.size() && slots_[caret].kind == SlotKind::monthName;
  if (selection.begin != selection.end || isAtName) return false;

  const bool isAfterTyping = isTypingOn(selection);
  const auto isEntered = [caret](const Field& field) { return field.firstSlot < caret && caret < field.end(); };
  const auto field = std::ranges::find_if(fields_, isEntered);
  if (field == fields_.end()) return isAfterTyping && caret > 0 && slots_[caret - 1].isLiteral();

  const Field typedPart{field->unit, field->firstSlot, caret - field->firstSlot};
  const Field rest{field->unit, caret, field->end() - caret};
  const std::optional<int> number = readField(typedPart);
  const bool isYearOfThreeDigits = field->unit == Unit::year && typedPart.slotCount == 3;
  if (!number || isYearOfThreeDigits || field->unit == Unit::fraction || !(isAfterTyping || isBlank(rest))) return false;

  writeField(*field, field->unit == Unit::year ? fullYear(*number) : *number);
  skipLiterals(field->end(), selection);
  return true;
}

const DateEntry::Field* DateEntry::shortYearBefore(const MaskSelection& selection) const {
  const std::size_t caret = slotAtOffset(selection.begin);
  const auto isBeforeCaret = [&](const Field& field) {
    return field.unit == Unit::year && field.slotCount == 2 && field.end() <= caret && caret <= nextEditableSlot(field.end());
  };
  const auto year = std::ranges::find_if(fields_, isBeforeCaret);
  return year == fields_.end() ? nullptr : &*year;
}

bool DateEntry::typeFullYear(std::string_view character, MaskSelection& selection) {
  const Field* const year = shortYearBefore(selection);
  if (!year || isCorrectingPart() || !isTypingOn(selection) || !isDigit(character.front())) return false;

  const std::string digits = textOf(*year);
  if (digits.size() == fullYearDigits || digits.starts_with('0') || typedSeparators_ > 0) return false;

  // Other digits than those of a century begin the next part, and so do all digits if the person types no separators.
  const bool isLast = year == &fields_.back();
  const bool isTypedAlone = typedDigits_.size() == digits.size();
  if (isLast ? skipsWhenFull_ : isDateUnit(year[1].unit) || !beginsWithCentury(digits) || !isTypedAlone) return false;

  slots_[year->end() - 1].text += character;
  skipLiterals(year->end(), selection);
  return true;
}

void DateEntry::moveHourOutOfYear(std::string_view character, MaskSelection& selection) {
  const Field* const year = shortYearBefore(selection);
  if (!year || year == &fields_.back() || typedSeparators_ > 0 || !isTypingOn(selection)) return;

  const std::string digits = textOf(*year);
  const bool continuesTime = character == ":" ? digits.size() > 2 : isDigit(character.front()) && digits.size() == fullYearDigits;
  if (!continuesTime) return;

  slots_[year->end() - 1].text.resize(1);
  skipLiterals(year->end(), selection);
  blankSlots(year[1].firstSlot, year[1].end());
  for (const char digit : digits.substr(2)) SlotEntry::typeCharacter({&digit, 1}, selection);
}

bool DateEntry::isFull(const MaskSelection& selection) const {
  const Field* const year = shortYearBefore(selection);
  const bool mayGoOn = year && textOf(*year).size() == 2 && beginsWithCentury(textOf(*year));

  // In 12.122.2026, the third digit has got into the year, and the point behind it does not end the date.
  const bool isClosed = typedSeparators_ > 0 ? slots_.back().isLiteral() : !awaitsClosingMark(run_.takenKeys());
  return SlotEntry::isFull(selection) && !mayGoOn && isClosed;
}

void DateEntry::forgetDigits() {
  typedDigits_.clear();
  separatedDigits_ = 0;
}

void DateEntry::endRun() {
  run_ = {};
  forgetTypedParts();
}

void DateEntry::forgetTypedParts() {
  forgetDigits();
  hasSeparatorBefore_ = false;
  hasRunIntoTime_ = false;
  replacesYear_ = false;
  typedSeparators_ = 0;
  lastTypedField_.reset();
}

std::optional<std::string> DateEntry::refusedText() const {
  const bool isRefused =
      run_.hasRefusedText() || hasOnlyMarks(run_.takenKeys()) || hasYearInOtherFields() || hasUnclearYear() || endsWithHiddenYear();
  return isRefused ? std::optional(textAround(run_, /*typesPartsAnew=*/true)) : std::nullopt;
}

std::optional<std::string> DateEntry::incompleteText() const {
  constexpr std::size_t incompleteYearDigits = 3;
  const bool isIncomplete = std::ranges::any_of(
      fields_, [&](const Field& field) { return field.unit == Unit::year && textOf(field).size() == incompleteYearDigits; });
  return isIncomplete ? std::optional(writtenText()) : std::nullopt;
}

bool DateEntry::hasYearInOtherFields() const {
  if (!hasSeparatorBefore_ || !lastTypedField_) return false;
  const auto isYear = [](std::string_view digits) { return digits.size() == fullYearDigits && beginsWithCentury(digits); };

  // In "yyyy-mm-dd hh:mm", the year of 31.12.2022 would be the day and the hour.
  const std::string& keys = run_.takenKeys();
  if (hasRunIntoTime_ && typedSeparators_ == 0 && lastTypedField_->unit == Unit::hour)
    return isYear(std::string_view(keys).substr(keys.find_last_not_of("0123456789") + 1));

  return isYear(typedDigits_) && isDateUnit(lastTypedField_->unit) && textOf(*lastTypedField_) != typedDigits_;
}

bool DateEntry::hasUnclearYear() const {
  const auto year = std::ranges::find(fields_, Unit::year, &Field::unit);
  if (year == fields_.end() || century_ || run_.takenKeys().empty()) return false;

  const std::string& keys = run_.takenKeys();
  const std::string digits = textOf(*year);
  const bool endsInTime = lastTypedField_ && !isDateUnit(lastTypedField_->unit) && hasRunIntoTime_ && typedSeparators_ == 0;
  const std::size_t runBegin = keys.find_last_not_of("0123456789") + 1;
  const std::string_view lastRun = std::string_view(keys).substr(runBegin);
  if (endsInTime && runBegin > 0 && lastRun.starts_with(digits) && lastRun.size() % 2 == 1) return true;

  if (year->slotCount < fullYearDigits) {
    const bool endsWithHour = endsInTime && lastTypedField_->unit == Unit::hour && year->end() < lastTypedField_->firstSlot;
    return endsWithHour && digits.size() == 2 && beginsWithCentury(digits) && textOf(*lastTypedField_).size() == 2;
  }

  // 122526 is not December 2526. But 9999 stands for a date without an end.
  const std::size_t begin = digits.size() < fullYearDigits ? keys.npos : keys.find(digits);
  if (begin == keys.npos || beginsWithCentury(digits) || digits == std::to_string(maxYear)) return false;
  const std::size_t end = begin + fullYearDigits;
  return (begin > 0 && isDigit(keys[begin - 1])) || (end < keys.size() && isDigit(keys[end]));
}

bool DateEntry::endsInPartOfField() const {
  if (!lastTypedField_ || typedSeparators_ > 0 || lastTypedField_->unit == Unit::fraction) return false;
  const std::string text = textOf(*lastTypedField_);
  const std::size_t digits = text.size();
  const bool isYear = lastTypedField_->unit == Unit::year;
  const bool isCentury = lastTypedField_->slotCount == fullYearDigits && digits == 2 && beginsWithCentury(text);
  if (isYear && replacesYear_ && (digits == 1 || isCentury)) return true;

  const bool isPart = isYear ? digits == 1 : digits < lastTypedField_->slotCount;
  return isPart && typedDigits_.size() - separatedDigits_ > digits;
}

bool DateEntry::endsWithHiddenYear() const {
  if (!lastTypedField_ || !hasSeparatorBefore_ || typedSeparators_ > 0 || !showsDate() || shows(Unit::year)) return false;
  if (lastTypedField_->unit == Unit::minute) return typedDigits_.size() == fullYearDigits && beginsWithCentury(typedDigits_);

  // Behind a blank, two digits are the hour.
  const std::string& keys = run_.takenKeys();
  return lastTypedField_->unit == Unit::hour && typedDigits_.size() == 2 && keys.size() > 2 && keys[keys.size() - 3] != ' ';
}

bool DateEntry::separates(std::string_view character, const Field& before, const Field& behind) const {
  const auto isCharacter = [&](const Slot& slot) { return slot.text == character; };
  if (std::any_of(slots_.begin() + std::ptrdiff_t(before.end()), slots_.begin() + std::ptrdiff_t(behind.firstSlot), isCharacter))
    return true;

  // Behind 05.03.208, the colon shows that the 8 is the hour.
  const char mark = character.front();
  const bool holdsHour = textOf(before).size() > before.slotCount;
  if (isDateUnit(before.unit) && !isDateUnit(behind.unit)) return mark == ' ' || (mark == ':' && holdsHour);
  if (isDateUnit(before.unit)) return mark != ':' || holdsHour;
  if (isDateUnit(behind.unit)) return true;

  // In hh:mm:ss.ff, the last number of 1:07:34:13 can be the seconds.
  const bool isDecimalPoint = mark == '.' || mark == ',';
  return mark == ' ' || (behind.unit == Unit::fraction ? isDecimalPoint : localeSettings().isTimeSeparator(mark));
}

bool DateEntry::mayTypeSeparator(std::string_view character, const MaskSelection& selection) const {
  const std::size_t caret = slotAtOffset(selection.begin);
  const auto last = std::find_if(fields_.rbegin(), fields_.rend(), [caret](const Field& field) { return field.firstSlot < caret; });
  if (last == fields_.rend()) return true;

  if (needsFullYear(*last) && caret < last->end()) return false;

  // The blank in "05.03.20266 14:30" does not stand behind the hour, but shows that a digit of the date is one too many.
  if (hasRunIntoTime_ && character == " ") return false;
  if (hasYearInOtherFields() || (last != fields_.rbegin() && !separates(character, *last, *std::prev(last)))) return false;

  // A whole date may be typed without separators in front of the time.
  std::size_t digits = last->unit == Unit::year ? fullYearDigits : last->slotCount;
  if (last != fields_.rbegin() && isDateUnit(last->unit) && !isDateUnit(std::prev(last)->unit)) {
    std::size_t dateDigits = 0;
    for (const Field& field : fields_) dateDigits += isDateUnit(field.unit) ? field.slotCount : 0;
    if (typedDigits_.size() == dateDigits) digits = dateDigits;
  }
  const std::size_t literals = nextEditableSlot(last->end()) - last->end();
  return typedDigits_.size() - separatedDigits_ <= digits && typedSeparators_ < std::max<std::size_t>(literals, 1);
}

std::size_t DateEntry::writtenEnd() const {
  const auto isAdded = [this](const Field& field) {
    return !isDateUnit(field.unit) && dateUnitOf(field.unit) > smallestUnit_ && !isBlank(field);
  };
  const auto added = std::ranges::find_if(fields_, isAdded);
  return added == fields_.end() ? slots_.size() : added->firstSlot;
}

void DateEntry::returnToAddedZeros(MaskSelection& selection) const {
  const bool isAtEnd = selection.isCaret() && selection.end == displayText().size();
  if (isAtEnd && writtenEnd() < slots_.size()) selection = caretBehindText(writtenEnd());
}

bool DateEntry::typeCharacter(std::string_view typedCharacter, MaskSelection& selection) {
  const std::string character = withOrdinaryBlanks(typedCharacter);
  returnToAddedZeros(selection);
  if (!run_.continueAt(selection, displayText())) {
    forgetTypedParts();
    beginRun(selection);
  }

  // A blank in front of the date separates nothing, nor does one behind a separator, as in 5. 3. 2025.
  const bool isBehindSeparator = typedSeparators_ > 0 && !run_.takenKeys().ends_with(' ') && !mayTypeSeparator(character, selection);
  const bool isLeadingBlank = character == " " && (selection.begin == 0 || isBehindSeparator);
  const bool isSeparator = isDateMark(character) && !isLeadingBlank;
  const bool isTaken = !run_.isBlocked() && (!isSeparator || mayTypeSeparator(character, selection)) && typeOver(character, selection);
  if (isTaken) countKey(character, selection);

  if (isTaken || (isLeadingBlank && !run_.isBlocked())) {
    run_.add(character, selection);
  } else {
    run_.refuse(character, selection, isDateMark(character));
  }
  return isTaken;
}

void DateEntry::countKey(std::string_view character, const MaskSelection& selection) {
  if (isDateMark(character)) {
    typedSeparators_++;
    endCorrection();
    return;
  }
  const bool hasSeparatorInFront = typedSeparators_ > 0;
  if (hasSeparatorInFront || !isDigit(character.front())) {
    forgetDigits();
    hasSeparatorBefore_ = true;
  }
  typedSeparators_ = 0;

  const std::size_t caret = slotAtOffset(selection.begin);
  const auto last = std::find_if(fields_.rbegin(), fields_.rend(), [caret](const Field& field) { return field.firstSlot < caret; });
  const std::optional<Field> typedField = last == fields_.rend() ? std::nullopt : std::optional(*last);

  // Between the date and the time nobody needs a separator.
  if (typedField && lastTypedField_ && isDateUnit(typedField->unit) != isDateUnit(lastTypedField_->unit)) {
    hasRunIntoTime_ = !hasSeparatorInFront;
    forgetDigits();
  }
  if (isDigit(character.front())) typedDigits_ += character;
  lastTypedField_ = typedField;
}

bool DateEntry::typeOver(std::string_view character, MaskSelection& selection) {
  moveHourOutOfYear(character, selection);
  if (isDateMark(character) && typeSeparator(selection)) return true;
  if (typeFullYear(character, selection)) return true;

  // Whoever goes on from the field before types the whole field anew, perhaps with fewer digits. So does whoever types in front of a year:
  // 27 in front of 2018 is not 2718.
  const std::vector<Slot> previous = slots_;
  const std::size_t slot = nextEditableSlot(slotAtOffset(selection.begin));
  const auto field = std::ranges::find(fields_, slot, &Field::firstSlot);
  const bool isInFrontOfYear = field != fields_.end() && field->unit == Unit::year && selection.isCaret() && !slots_[slot].isBlank();
  const bool goesOn = isTypingOn(selection) && field != fields_.end() && field != fields_.begin();
  const bool isTypedAnew = (goesOn || isInFrontOfYear) && !leavesCorrectedPart(selection) && isDigit(character.front());
  if (isTypedAnew) blankSlots(slot, field->end());
  replacesYear_ |= isTypedAnew && !goesOn;
  const bool isAccepted = SlotEntry::typeCharacter(character, selection);
  const auto typedField = std::ranges::find_if(fields_, [slot](const Field& each) { return each.firstSlot <= slot && slot < each.end(); });
  const DateUnit typedUnit = typedField == fields_.end() ? DateUnit::year : dateUnitOf(typedField->unit);
  if (isAccepted && isDigit(character.front())) smallestUnit_ = std::max(smallestUnit_, typedUnit);
  if (!isAccepted || (isTypedAnew && isBlank(*field))) {
    slots_ = previous;
    return isAccepted;
  }

  // With the first digit of a date, the time is midnight until it is typed.
  const auto hasText = [this](const Field& each) { return !isBlank(each); };
  if (std::ranges::count_if(fields_, hasText) == 1) {
    for (const Field& each : fields_) {
      if (!isDateUnit(each.unit) && isBlank(each)) writeField(each, 0);
    }
    smallestUnit_ = typedUnit;
  }
  return true;
}

void DateEntry::erase(MaskSelection& selection, Direction direction) {
  endRun();

  // The last slot of a year may hold the end of a full one. Before a time, the person types such a year anew.
  const bool isBackspace = selection.begin == selection.end && direction == Direction::backward;
  const Field* const year = isBackspace ? shortYearBefore(selection) : nullptr;
  if (year && textOf(*year).size() > 2) {
    const bool isLast = year == &fields_.back();
    isLast ? slots_[year->end() - 1].text.pop_back() : blankSlots(year->firstSlot, year->end());
    endTyping();
    selection = caretBeforeSlot(isLast ? year->end() : year->firstSlot);
    return;
  }
  SlotEntry::erase(selection, direction);

  // The zeros that remain beside an erased date are those of midnight.
  const auto isEmptyOrTime = [this](const Field& field) { return !isDateUnit(field.unit) || isBlank(field); };
  if (showsDate() && hasOnlyZeros() && std::ranges::all_of(fields_, isEmptyOrTime)) blankSlots(0, slots_.size());
}

// Whoever takes back the first digit of a field sees the separator in front of it, and goes on as if it were typed.
void DateEntry::eraseOverwritten(const MaskEntry& typed, const MaskSelection& selection, const MaskSelection& typedSelection) {
  SlotEntry::eraseOverwritten(typed, selection, typedSelection);
  const bool isAtBeginOfField = std::ranges::find(fields_, slotAtOffset(selection.begin), &Field::firstSlot) != fields_.end();
  if (isAtBeginOfField) separatedDigits_ = typedDigits_.size();
}

std::size_t DateEntry::endOfPart(std::size_t slot) const {
  const auto field = std::ranges::find_if(fields_, [slot](const Field& each) { return slot < each.end(); });
  return field == fields_.end() ? slots_.size() : field->end();
}

// Returns the last field that begins at or before the offset, or else the first field.
const DateEntry::Field& DateEntry::fieldAtOffset(std::size_t offset) const {
  const std::size_t slot = slotAtOffset(offset);
  const auto found = std::find_if(fields_.rbegin(), fields_.rend(), [slot](const Field& field) { return field.firstSlot <= slot; });
  return found == fields_.rend() ? fields_.front() : *found;
}

bool DateEntry::canSpin(const Field& field) const {
  if (isStorable()) return true;
  if (refusedText()) return false;

  // Whoever has typed the 31st before its month can go on from a shorter one.
  TypedValue typed = typedValue();
  if (field.unit == Unit::month && typed.day <= maxDaysPerMonth) typed.day = std::min(typed.day, daysInMonth(typed.year, typed.month));

  // In a cell that was empty, the years begin with the current one.
  if (field.unit == Unit::year && isBlank(field) && !hasOldValue_) typed.year = currentYear();
  return isValid(typed);
}

// Fractions of a second do not spin.
void DateEntry::spinField(const Field& field, int amount) {
  const TypedValue typed = typedValue();
  const struct {
    Unit unit;
    int first;
    int count;
  } ranges[] = {{Unit::year, 1, maxYear},
                {Unit::month, 1, monthsPerYear},
                {Unit::day, 1, daysInMonth(typed.year, typed.month)},
                {Unit::dayOfYear, 1, maxDaysPerYear},
                {Unit::hour, 0, hoursPerDay},
                {Unit::minute, 0, minutesPerHour},
                {Unit::second, 0, secondsPerMinute}};

  for (const auto& [unit, first, count] : ranges) {
    if (unit != field.unit) continue;
    const int remainder = (readField(field).value_or(first) - first + amount % count) % count;
    writeField(field, first + (remainder < 0 ? remainder + count : remainder));
  }
}

bool DateEntry::spin(double amount, const MaskSelection& selection) {
  const Field& field = fieldAtOffset(selection.end);
  if (!canSpin(field)) return false;

  endTyping();
  endRun();
  if (isNull() || !isDateUnit(field.unit)) smallestUnit_ = DateUnit::microsecond;
  if (isNull()) {
    writeAllFields(currentDateTime());
    return true;
  }

  if (field.unit == Unit::year && isBlank(field)) {
    writeField(field, currentYear());
    return true;
  }

  for (const Field& each : fields_) {
    if (each.unit == Unit::year) writeField(each, readYear(each));
  }
  const int year = readYear(field);
  spinField(field, int(amount));

  // The next step goes on from this year, of which the mask may show only two digits.
  if (field.unit == Unit::year && field.slotCount < fullYearDigits && year > 0) base_.year = year + int(amount) - VN_BASE_YEAR;

  // One month after 31 January is the last day of February.
  const TypedValue typed = typedValue();
  for (const Field& each : fields_) {
    if (each.unit == Unit::day) writeField(each, std::min(typed.day, daysInMonth(typed.year, typed.month)));
  }
  return true;
}

}  // namespace vm
