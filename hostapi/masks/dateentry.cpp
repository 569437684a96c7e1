#include "hostapi/masks/dateentry.h"

#include <algorithm>
#include <optional>
#include <variant>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/isodate.h"
#include "hostapi/formats/number.h"
#include "hostapi/masks/maskformat.h"
#include "hostapi/text.h"

namespace vm {

namespace {

VnDateTime todayAtMidnight() {
  const VnDateTime now = currentDateTime();
  return *makeDateTime(now.year + VN_BASE_YEAR, now.month + 1, now.day);
}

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
  for (const MaskPiece& piece : pieces) {
    if (!piece.isPlaceholder) {
      slots_.push_back({SlotKind::literal, piece.text});
      continue;
    }

    // "mm" means minutes behind the hour and in front of the seconds.
    Unit unit = Unit(piece.text[0]);
    if (unit == Unit::month && expectsMinutes) unit = Unit::minute;
    if (unit == Unit::hour || unit == Unit::minute) expectsMinutes = unit == Unit::hour;
    if (unit == Unit::second && !fields_.empty() && fields_.back().unit == Unit::month) fields_.back().unit = Unit::minute;

    const bool isName = piece.text == "mmm";
    fields_.push_back({.unit = unit, .firstSlot = slots_.size(), .slotCount = isName ? 1 : piece.text.size()});
    slots_.insert(slots_.end(), fields_.back().slotCount, {isName ? SlotKind::monthName : SlotKind::digit});
  }
  blankSlots(0, slots_.size());
}

bool DateEntry::shows(Unit unit) const { return std::ranges::find(fields_, unit, &Field::unit) != fields_.end(); }
bool DateEntry::showsDate() const { return std::ranges::any_of(fields_, isDateUnit, &Field::unit); }
bool DateEntry::isBlank(const Field& field) const { return textOf(field).empty(); }

bool DateEntry::hasOnlyZeros() const {
  return std::ranges::all_of(
      slots_, [](const Slot& slot) { return slot.isLiteral() || slot.isBlank() || slot.text.find_first_not_of('0') == slot.text.npos; });
}

bool DateEntry::isNull() const {
  const auto isZero = [](const Slot& slot) { return slot.isLiteral() || slot.text == "0"; };
  return std::ranges::all_of(fields_, [this](const Field& field) { return isBlank(field); }) ||
         (showsDate() && std::ranges::all_of(slots_, isZero));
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

// Returns the year 0, which is invalid, for a field that holds none.
int DateEntry::readYear(const Field& field) const {
  const std::optional<int> number = readField(field);
  const std::size_t digits = textOf(field).size();
  const bool mustBeWhole = field.slotCount == fullYearDigits && field.firstSlot == fields_.front().firstSlot;
  if (!number || digits == 3 || (mustBeWhole && digits != fullYearDigits)) return 0;
  return digits == fullYearDigits ? *number : expandYear(*number);
}

// Returns a year near the old one, or else one from 1950 to 2049.
int DateEntry::expandYear(int twoDigits) const {
  const int oldYear = base_.year + VN_BASE_YEAR;
  if (twoDigits == oldYear % 100) return oldYear;
  return hasOldValue_ ? expandTwoDigitYear(twoDigits, oldYear) : expandTwoDigitYear(twoDigits);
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
  const auto* dateTime = std::get_if<VnDateTime>(&value);
  hasOldValue_ = dateTime && (kind_ == MaskKind::time || hasDate(*dateTime));
  hasTypedDateOnly_ = false;
  endTyping();
  base_ = dateTime ? *dateTime : todayAtMidnight();

  // A date without a time is at midnight.
  if (!hasTime(base_)) base_.hour = 0;

  blankSlots(0, slots_.size());
  if (dateTime) writeAllFields(base_);
}

bool DateEntry::setText(std::string_view text) {
  const DbValue oldValue = hasOldValue_ ? DbValue(base_) : DbValue();
  const std::optional<DbValue> value =
      format_ && !shows(Unit::dayOfYear) ? format_->parse(text, "", oldValue, dateKindOf(kind_)) : std::nullopt;
  if (!value || !std::holds_alternative<VnDateTime>(*value)) return false;
  setValue(*value);
  return true;
}

// Over a part of the text, its characters are typed. A text that does not follow the mask is read as a whole.
bool DateEntry::paste(std::string_view text, MaskSelection& selection) {
  const std::size_t size = displayText().size();
  const bool replacesAll = selection.begin == 0 && (selection.end == 0 || selection.end == size);
  if (!(replacesAll && setText(text))) {
    if (typeAll(text, selection)) return true;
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
  if (!hasOldValue_ && showsDate()) typed.month = typed.day = 1;
  if (hasTypedDateOnly_) typed.second = typed.microseconds = 0;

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
        typed.microseconds = number == noTimePart ? noTimePart : number * microsecondsPerUnit(textOf(field).size());
        break;
      }
    }
  }

  // What the mask hides of a fraction belongs to what it shows of the second.
  const auto fraction = std::ranges::find(fields_, Unit::fraction, &Field::unit);
  const int hidden =
      fraction == fields_.end() ? int(base_.microseconds) : int(base_.microseconds) % microsecondsPerUnit(fraction->slotCount);
  const bool isSameSecond =
      typed.second == base_.second && (fraction == fields_.end() || typed.microseconds == int(base_.microseconds) - hidden);
  if (fraction == fields_.end() && !isSameSecond) typed.microseconds = 0;
  if (fraction != fields_.end() && isSameSecond) typed.microseconds += hidden;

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

std::string DateEntry::toUnambiguousText(const TypedValue& value) const {
  const std::string date = isoDateText(value.year, value.month, value.day);
  const bool isMidnight = value.hour == 0 && value.minute == 0 && value.second == 0 && value.microseconds == 0;
  const bool showsTime = !std::ranges::all_of(fields_, isDateUnit, &Field::unit);
  if (kind_ == MaskKind::date || (isMidnight && !showsTime)) return date;

  const std::string time = preciseTimeText(value.hour, value.minute, value.second, value.microseconds);
  return kind_ == MaskKind::time ? time : date + " " + time;
}

std::string DateEntry::valueText() const {
  if (isNull()) return {};

  const DateKind dateKind = dateKindOf(kind_);
  const std::string unambiguous = toUnambiguousText(typedValue());
  if (parseDateTime(UserText(unambiguous), dateKind)) return unambiguous;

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
  const bool isInvalidYear = field->unit == Unit::year && (typedPart.slotCount == 3 || field == fields_.begin());
  if (!number || isInvalidYear || field->unit == Unit::fraction || !(isAfterTyping || isBlank(rest))) return false;

  writeField(*field, field->unit == Unit::year ? expandYear(*number) : *number);
  skipLiterals(field->end(), selection);
  return true;
}

bool DateEntry::typeFullYear(std::string_view character, MaskSelection& selection) {
  const Field& last = fields_.back();
  const bool isBehindYear = last.unit == Unit::year && last.slotCount == 2 && slotAtOffset(selection.begin) >= last.end();
  if (!isBehindYear || !isTypingOn(selection) || !isDigit(character.front()) || textOf(last).size() == fullYearDigits) return false;

  slots_[last.end() - 1].text += character;
  skipLiterals(last.end(), selection);
  return true;
}

bool DateEntry::typeCharacter(std::string_view character, MaskSelection& selection) {
  const bool isSeparator = std::string_view(" ./-:,").find(character) != std::string_view::npos;
  if (isSeparator && typeSeparator(selection)) return true;
  if (typeFullYear(character, selection)) return true;

  // Whoever goes on from the field before types the whole field anew, perhaps with fewer digits, and so does who types in front of a whole
  // year.
  const std::vector<Slot> previous = slots_;
  const std::size_t slot = nextEditableSlot(slotAtOffset(selection.begin));
  const auto field = std::ranges::find(fields_, slot, &Field::firstSlot);
  const bool isWholeYear =
      selection.isCaret() && field != fields_.end() && field->unit == Unit::year && textOf(*field).size() == fullYearDigits;
  const bool goesOn = field != fields_.end() && field != fields_.begin() && isTypingOn(selection);
  const bool isTypedAnew = (goesOn || isWholeYear) && isDigit(character.front());
  if (isTypedAnew) blankSlots(slot, field->end());
  const bool isAccepted = SlotEntry::typeCharacter(character, selection);
  if (!isAccepted || (isTypedAnew && isBlank(*field))) {
    slots_ = previous;
    return isAccepted;
  }

  const auto isTypedTime = [slot](const Field& each) { return !isDateUnit(each.unit) && each.firstSlot <= slot && slot < each.end(); };
  if (std::ranges::any_of(fields_, isTypedTime)) hasTypedDateOnly_ = false;

  // With the first digit of a date, the time is midnight until it is typed.
  const auto hasText = [this](const Field& each) { return !isBlank(each); };
  if (std::ranges::count_if(fields_, hasText) == 1) {
    for (const Field& each : fields_) {
      if (isDateUnit(each.unit) || !isBlank(each)) continue;
      writeField(each, 0);
      hasTypedDateOnly_ = showsDate();
    }
  }
  return true;
}

void DateEntry::erase(MaskSelection& selection, Direction direction) {
  // The last slot may hold the end of a full year.
  const bool isBackspace = selection.begin == selection.end && direction == Direction::backward;
  std::string& yearEnd = slots_[fields_.back().end() - 1].text;
  if (isBackspace && slotAtOffset(selection.end) >= fields_.back().end() && yearEnd.size() > 1 && fields_.back().unit == Unit::year) {
    yearEnd.pop_back();
    endTyping();
    selection = caretBeforeSlot(fields_.back().end());
    return;
  }
  SlotEntry::erase(selection, direction);

  // The zeros that remain beside a part that has been erased are those of midnight.
  if (hasOnlyZeros() && std::ranges::any_of(fields_, [this](const Field& field) { return isBlank(field); })) blankSlots(0, slots_.size());
}

// Returns the last field that begins at or before the offset, or else the first field.
const DateEntry::Field& DateEntry::fieldAtOffset(std::size_t offset) const {
  const std::size_t slot = slotAtOffset(offset);
  const auto found = std::find_if(fields_.rbegin(), fields_.rend(), [slot](const Field& field) { return field.firstSlot <= slot; });
  return found == fields_.rend() ? fields_.front() : *found;
}

// A blank field counts on from the date that was set last, or from today. Fractions of a second do not spin.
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

    // Two digits of a year stand for all four.
    const bool isYear = unit == Unit::year && typed.year != 0;
    const int number = isYear ? typed.year : readField(field).value_or(numberForField(field, base_));
    const int remainder = (number - first + amount % count) % count;
    writeField(field, first + (remainder < 0 ? remainder + count : remainder));
  }
}

void DateEntry::spin(double amount, const MaskSelection& selection) {
  endTyping();
  if (isNull()) return writeAllFields(currentDateTime());
  spinField(fieldAtOffset(selection.end), int(amount));

  // One month after 31 January is the last day of February.
  const TypedValue typed = typedValue();
  for (const Field& field : fields_) {
    if (field.unit == Unit::day && !isBlank(field)) writeField(field, std::min(typed.day, daysInMonth(typed.year, typed.month)));
  }
}

}  // namespace vm
