#pragma once
// The mask entry for dates and times. Its slots are grouped into fields such as the month or the hour. Whatever the mask has no field for
// is taken from the value that was set last, or else is today's date, or the first month and day if the mask shows another part of the
// date.

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/masks/slotentry.h"
#include "hostapi/masks/typedrun.h"
#include "include/kqvm80.h"

namespace vm {

class DateEntry : public SlotEntry {
 public:
  DateEntry(const std::vector<MaskPiece>& pieces, MaskKind kind);

  std::unique_ptr<MaskEntry> clone() const override { return std::make_unique<DateEntry>(*this); }

  // Also takes a text that valueText() has returned, which may lack parts of the time.
  void setValue(const DbValue& value) override;

  // A valid value is written with the year first, which parses in every locale, and without the parts of the time that have not been typed.
  // For an invalid one, the text is certain not to parse.
  std::string valueText() const override;

  // Separators may be typed between the parts, or left out.
  bool typeCharacter(std::string_view character, MaskSelection& selection) override;
  bool isStorable() const override { return !refusedText() && !endsInPartOfField() && (isNull() || isValid()); }
  std::optional<std::string> refusedText() const override;

  // A year of three digits.
  std::optional<std::string> incompleteText() const override;
  void caretMoved() override { endRun(); }
  void erase(MaskSelection& selection, Direction direction) override;
  void eraseOverwritten(const MaskEntry& typed, const MaskSelection& selection, const MaskSelection& typedSelection) override;
  bool paste(std::string_view text, MaskSelection& selection) override;

  // Behind 19 or 20, the year may go on. The entry is not full then, so that the rest of 2025 does not get into the next cell.
  bool isFull(const MaskSelection& selection) const override;
  void skipWhenFull() override { skipsWhenFull_ = true; }
  void searchAnyYear() override { searchesAnyYear_ = true; }

  // The field wraps around without carrying into the others. A null entry is set to the current date and time instead.
  bool spin(double amount, const MaskSelection& selection) override;

 private:
  // Except for minutes, the value is the letter that the mask uses.
  enum class Unit : char { year = 'y', month = 'm', day = 'd', dayOfYear = 'j', hour = 'h', minute = 'i', second = 's', fraction = 'f' };
  static DateUnit dateUnitOf(Unit unit);
  static bool isDateUnit(Unit unit) { return unit == Unit::year || unit == Unit::month || unit == Unit::day || unit == Unit::dayOfYear; }

  struct Field {
    Unit unit;
    std::size_t firstSlot;
    std::size_t slotCount;

    std::size_t end() const { return firstSlot + slotCount; }
  };

  // The numbers as they have been typed, which need not make a valid date or time.
  struct TypedValue {
    int year;
    int month;  // from 1
    int day;
    int hour;
    int minute;
    int second;
    int microseconds = 0;
  };

  // Returns the pieces with a field of four digits for a year whose century is a part of the mask, as in "dd.mm.20yy".
  std::vector<MaskPiece> withWholeYear(std::vector<MaskPiece> pieces);

  bool hasTimeToType() const { return smallestUnit_ <= DateUnit::day; }
  bool shows(Unit unit) const;
  bool showsDate() const;
  bool showsTime() const;

  // Returns whether there is no value: all fields are blank, or a date is complete but has only zeros.
  bool isNull() const;
  bool hasOnlyZeros() const;
  bool isBlank(const Field& field) const;

  // Returns the characters of a field without the blanks around them.
  std::string textOf(const Field& field) const;

  // Returns nullopt if the field is blank or has a gap.
  std::optional<int> readField(const Field& field) const;
  int fullYear(int twoDigits) const;

  // Returns whether a year with fewer digits can be a day: in front of "-mm-dd", 05 in 05-03-27 is not clear.
  bool needsFullYear(const Field& field) const;
  int readYear(const Field& field) const;
  void writeField(const Field& field, int number);
  static int numberForField(const Field& field, const VnDateTime& value);
  void writeAllFields(const VnDateTime& value);
  TypedValue typedValue() const;

  // What the mask hides stays, but a fraction belongs to its second: whoever types 10:00:00 does not mean 10:00:00.123.
  void dropHiddenFraction(TypedValue& typed) const;
  bool isValid() const { return isValid(typedValue()); }
  bool isValid(const TypedValue& value) const;
  std::string toUnambiguousText(const TypedValue& value) const;
  std::string timeText(const TypedValue& value) const;
  const Field& fieldAtOffset(std::size_t offset) const;
  std::size_t endOfPart(std::size_t slot) const override;

  // The parts of the time that have not been typed show zeros.
  std::size_t writtenEnd() const override;

  // Returns whether the digits before the caret are those of one field, and no separator follows them yet. In 2010-05-05, which does not
  // follow a mask with the day in front, the first separator comes too late.
  bool mayTypeSeparator(std::string_view character, const MaskSelection& selection) const;

  // Returns whether people write the character between these fields. In 8,25 it is not the separator of a time but that of a number.
  bool separates(std::string_view character, const Field& before, const Field& behind) const;

  // Returns whether a year has been typed behind a separator where the mask has other fields: 12/2025 is not the 20th of December.
  bool hasYearInOtherFields() const;

  // Returns whether digits beside those of the year can belong to it: 03052019 can end with the year 2019 or at 19 o'clock, 0305271020 can
  // be 03-05-27 10:20, and a digit of the year is missing or doubled in 5.3.202 and 5.3.20266.
  bool hasUnclearYear() const;

  // Returns whether digits without separators end within a field: 215 can be 2:15 and 21:5. So does 2 in front of
  // an old year, and 20 in front of 1918.
  bool endsInPartOfField() const;

  // Returns whether the text ends with digits that can be a year although the mask shows none: 4.12.2026 is not 20:26, and 4.12.20 not
  // 20:00.
  bool endsWithHiddenYear() const;
  bool typeOver(std::string_view character, MaskSelection& selection);
  void countKey(std::string_view character, const MaskSelection& selection);
  void endRun();
  void forgetDigits();
  void forgetTypedParts();

  // The mask shows zeros for the parts of a time that have not been typed. A caret behind them moves to where the typed text ends.
  void returnToAddedZeros(MaskSelection& selection) const;

  // Ends a field of which only the first digits have been typed, as the point does in "5.3.2025". Behind a complete field, the caret has
  // already skipped the separator. Returns false if there is nothing to end.
  bool typeSeparator(MaskSelection& selection);

  // Returns the field of a year with two places that ends before the caret, or null.
  const Field* shortYearBefore(const MaskSelection& selection) const;

  // Takes the last two digits of a year that is typed with four although the mask shows two. Returns false if the character is none of
  // them.
  bool typeFullYear(std::string_view character, MaskSelection& selection);

  // Where a time follows the year, four digits may also be its last two and the hour. The character that comes next decides: the minutes in
  // 05.03.200815 or the colon in 05.03.2008:15.
  void moveHourOutOfYear(std::string_view character, MaskSelection& selection);

  bool canSpin(const Field& field) const;
  void spinField(const Field& field, int amount);

  // Takes a whole date or time. Returns false if the text is none.
  bool setText(std::string_view text);
  bool lacksSeparator(std::string_view text) const;

  const MaskKind kind_;
  const std::optional<DisplayFormat> format_;
  std::vector<Field> fields_;

  // The first two digits of all years, if they are a part of the mask.
  std::optional<int> century_;

  // Supplies the parts that have no field, and the century of an unchanged two-digit year.
  VnDateTime base_;

  // The base is the value that was set, and not today's date.
  bool hasOldValue_ = false;

  // The smallest part that has been typed or set. The parts of the time behind it are zero meanwhile.
  DateUnit smallestUnit_ = DateUnit::microsecond;

  bool skipsWhenFull_ = false;
  bool searchesAnyYear_ = false;

  // The keys since the caret was placed: the digits since the last separator, how many of them stood before the beginning of a field where
  // the person has taken back a key, whether there is a separator before the digits, how many are behind them, and the field in which the
  // last digit is.
  TypedRun run_;
  std::string typedDigits_;
  std::size_t separatedDigits_ = 0;
  bool hasSeparatorBefore_ = false;
  std::size_t typedSeparators_ = 0;

  // The digits have gone on from the date into the time.
  bool hasRunIntoTime_ = false;

  // The keys have begun in front of an old year. A single digit there, or 20 alone in front of four, may be meant for the old ones.
  bool replacesYear_ = false;
  std::optional<Field> lastTypedField_;
};

}  // namespace vm
