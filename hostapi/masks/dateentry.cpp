#include "hostapi/masks/dateentry.h"

#include <algorithm>
#include <optional>
#include <variant>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/isodate.h"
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

}  // namespace

DateEntry::DateEntry(const std::vector<MaskPiece>& pieces, MaskKind kind)
    : kind_(kind), format_(displayFormatOf(pieces, kind)), base_(todayAtMidnight()) {
  bool expectsMinutes = false;
  for (const MaskPiece& piece : pieces) {
    if (!piece.isPlaceholder) {
      slots_.push_back({SlotKind::literal, piece.text});
      continue;
    }

    // The first "mm" after the hour means minutes.
    Unit unit = Unit(piece.text[0]);
    if (unit == Unit::month && expectsMinutes) unit = Unit::minute;
    if (unit == Unit::hour || unit == Unit::minute) expectsMinutes = unit == Unit::hour;

    const bool isName = piece.text == "mmm";
    fields_.push_back({.unit = unit, .firstSlot = slots_.size(), .slotCount = isName ? 1 : piece.text.size()});
    slots_.insert(slots_.end(), fields_.back().slotCount, {isName ? SlotKind::monthName : SlotKind::dateDigit});
  }
  blankSlots(0, slots_.size());
}

bool DateEntry::isBlank() const {
  return std::ranges::all_of(slots_, [](const Slot& slot) { return slot.isLiteral() || slot.text == slot.blankText(); });
}

bool DateEntry::isShortYear(const Field& field) const {
  constexpr std::size_t fullYearDigits = 4;
  if (field.unit != Unit::year || field.slotCount != fullYearDigits) return false;
  const Slot* const digits = &slots_[field.firstSlot];
  return !digits[0].isBlank && !digits[1].isBlank && digits[2].isBlank && digits[3].isBlank;
}

// A blank field gives 0.
int DateEntry::readField(const Field& field) const {
  const Slot& first = slots_[field.firstSlot];
  if (first.kind == SlotKind::monthName) return findMonth(first.text).value_or(-1) + 1;

  int number = 0;
  for (std::size_t i = 0; i < field.slotCount; i++) number = number * 10 + (slots_[field.firstSlot + i].text[0] - '0');
  return number;
}

// Leading digits that do not fit are dropped, which makes a year two digits long.
void DateEntry::writeField(const Field& field, int number) {
  if (slots_[field.firstSlot].kind == SlotKind::monthName) {
    slots_[field.firstSlot].text = monthAbbreviation(number - 1);
    slots_[field.firstSlot].isBlank = false;
    return;
  }
  for (std::size_t i = field.slotCount; i-- > 0; number /= 10) {
    slots_[field.firstSlot + i].text = char('0' + number % 10);
    slots_[field.firstSlot + i].isBlank = false;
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
  isNull_ = !dateTime;
  hasOldValue_ = dateTime && hasDate(*dateTime);
  continuedAt_.reset();
  base_ = dateTime ? *dateTime : todayAtMidnight();

  blankSlots(0, slots_.size());
  if (dateTime) writeAllFields(*dateTime);
}

bool DateEntry::pasteValue(std::string_view text) {
  const bool showsDayOfYear = std::ranges::find(fields_, Unit::dayOfYear, &Field::unit) != fields_.end();
  const DateKind kind = dateKindOf(kind_);
  const DbValue oldValue = hasOldValue_ ? DbValue(base_) : DbValue();
  const std::optional<DbValue> value = format_ && !showsDayOfYear ? format_->parse(text, "", oldValue, kind) : std::nullopt;
  if (!value || !std::holds_alternative<VnDateTime>(*value)) return false;
  setValue(*value);
  return true;
}

DateEntry::TypedValue DateEntry::typedValue() const {
  TypedValue typed{base_.year + VN_BASE_YEAR, base_.month + 1, base_.day, base_.hour, base_.minute, base_.second, int(base_.microseconds)};
  std::optional<int> typedDayOfYear;
  for (const Field& field : fields_) {
    const int number = readField(field);
    switch (field.unit) {
      case Unit::year:
        if (isShortYear(field)) {
          typed.year = expandTwoDigitYear(number / 100);
        } else if (field.slotCount > 2) {
          typed.year = number;
        } else if (number != typed.year % 100) {
          typed.year = hasOldValue_ ? expandTwoDigitYear(number, typed.year) : expandTwoDigitYear(number);
        }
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
      case Unit::fraction:
        typed.microseconds = number * microsecondsPerUnit(field.slotCount) + int(base_.microseconds) % microsecondsPerUnit(field.slotCount);
        break;
    }
  }

  // The day of the year is resolved last, because it depends on the year. One that the year does not have makes the date invalid.
  const auto newYear = typedDayOfYear ? makeDateTime(typed.year, 1, 1) : std::nullopt;
  if (const auto date = newYear ? addDays(*newYear, *typedDayOfYear - 1) : std::nullopt) {
    const bool isSameYear = date->year == newYear->year;
    typed.month = isSameYear ? date->month + 1 : 0;
    typed.day = isSameYear ? date->day : 0;
  }
  return typed;
}

std::string DateEntry::toUnambiguousText(const TypedValue& value) const {
  const std::string date = isoDateText(value.year, value.month, value.day);
  if (kind_ == MaskKind::date) return date;

  const std::string time = preciseTimeText(value.hour, value.minute, value.second, value.microseconds);
  return kind_ == MaskKind::time ? time : date + " " + time;
}

std::string DateEntry::valueText() const {
  // A time that is all zeros is midnight, but such a date is null.
  if (isNull_ || (kind_ != MaskKind::time && isBlank())) return {};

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
  if (continuedAt_ != selection.begin || isAtName) return false;

  const auto isEntered = [caret](const Field& field) { return field.firstSlot < caret && caret < field.firstSlot + field.slotCount; };
  const auto field = std::ranges::find_if(fields_, isEntered);
  if (field == fields_.end()) return caret > 0 && slots_[caret - 1].isLiteral();
  if (field->unit == Unit::fraction) return false;

  const std::size_t typedDigits = caret - field->firstSlot;
  const int number = readField({field->unit, field->firstSlot, typedDigits});
  writeField(*field, field->unit == Unit::year && typedDigits == 2 ? expandTwoDigitYear(number) : number);
  selection = caretBeforeSlot(nextEditableSlot(field->firstSlot + field->slotCount));
  continuedAt_ = selection.begin;
  return true;
}

bool DateEntry::typeCharacter(std::string_view character, MaskSelection& selection) {
  const bool isSeparator = std::string_view(" ./-:,").find(character) != std::string_view::npos;
  if (isSeparator && typeSeparator(selection)) return true;

  // Whoever goes on from the fields before types the whole year anew, perhaps with two digits.
  const std::size_t begin = slotAtOffset(selection.begin);
  const auto isYearAhead = [begin](const Field& field) { return field.unit == Unit::year && field.firstSlot == begin; };
  const auto year = std::ranges::find_if(fields_, isYearAhead);
  const std::vector<Slot> previous = slots_;
  if (year != fields_.end() && year != fields_.begin() && continuedAt_ == selection.begin && isDigit(character.front()))
    blankSlots(begin, begin + year->slotCount);

  if (!SlotEntry::typeCharacter(character, selection)) {
    slots_ = previous;
    return false;
  }
  isNull_ = false;
  continuedAt_ = selection.begin;
  return true;
}

void DateEntry::erase(MaskSelection& selection, Direction direction) {
  SlotEntry::erase(selection, direction);
  continuedAt_.reset();
  isNull_ = isBlank();
}

// An invalid month gives the length of the shortest.
int DateEntry::daysInTypedMonth() const {
  constexpr int shortestMonth = 28;
  const TypedValue typed = typedValue();
  int days = maxDaysPerMonth;
  while (days > shortestMonth && !makeDateTime(typed.year, typed.month, days)) days--;
  return days;
}

// Returns the last field that begins at or before the offset, or else the first field.
const DateEntry::Field& DateEntry::fieldAtOffset(std::size_t offset) const {
  const std::size_t slot = slotAtOffset(offset);
  const auto found = std::find_if(fields_.rbegin(), fields_.rend(), [slot](const Field& field) { return field.firstSlot <= slot; });
  return found == fields_.rend() ? fields_.front() : *found;
}

// Fractions of a second do not spin.
void DateEntry::spinField(const Field& field, int amount) {
  const struct {
    Unit unit;
    int first;
    int count;
  } ranges[] = {{Unit::year, 1, maxYear},           {Unit::month, 1, monthsPerYear},
                {Unit::day, 1, daysInTypedMonth()}, {Unit::dayOfYear, 1, maxDaysPerYear},
                {Unit::hour, 0, hoursPerDay},       {Unit::minute, 0, minutesPerHour},
                {Unit::second, 0, secondsPerMinute}};

  for (const auto& [unit, first, count] : ranges) {
    if (unit != field.unit) continue;
    const int remainder = (readField(field) - first + amount % count) % count;
    writeField(field, first + (remainder < 0 ? remainder + count : remainder));
  }
}

void DateEntry::spin(double amount, const MaskSelection& selection) {
  continuedAt_.reset();
  if (isNull_) {
    isNull_ = false;
    writeAllFields(currentDateTime());
    return;
  }
  spinField(fieldAtOffset(selection.end), int(amount));

  // One month after 31 January is the last day of February.
  for (const Field& field : fields_) {
    if (field.unit == Unit::day) writeField(field, std::min(readField(field), daysInTypedMonth()));
  }
}

}  // namespace vm
