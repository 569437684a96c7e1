#pragma once
// The mask entry for dates and times. Its slots are grouped into fields such as the month or the hour. Whatever the mask has no field for
// is taken from the value that was set last, or else is today's date, or the first month and day if the mask shows another part of the
// date.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/masks/slotentry.h"
#include "include/kqvm80.h"

namespace vm {

class DateEntry : public SlotEntry {
 public:
  DateEntry(const std::vector<MaskPiece>& pieces, MaskKind kind);
  std::unique_ptr<MaskEntry> clone() const override { return std::make_unique<DateEntry>(*this); }

  void setValue(const DbValue& value) override;

  // A valid value is written with the year first, which parses in every locale. For an invalid one, the text is certain not to parse.
  std::string valueText() const override;

  bool typeCharacter(std::string_view character, MaskSelection& selection) override;
  void erase(MaskSelection& selection, Direction direction) override;
  bool paste(std::string_view text, MaskSelection& selection) override;

  // The field wraps around without carrying into the others. A null entry is set to the current date and time instead.
  void spin(double amount, const MaskSelection& selection) override;

 private:
  // Except for minutes, the value is the letter that the mask uses.
  enum class Unit : char { year = 'y', month = 'm', day = 'd', dayOfYear = 'j', hour = 'h', minute = 'i', second = 's', fraction = 'f' };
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

  bool shows(Unit unit) const;
  bool showsDate() const;

  // Returns whether there is no value: all places are blank, or all are zeros where a date belongs.
  bool isNull() const;
  bool hasOnlyZeros() const;
  bool isBlank(const Field& field) const;

  // Returns the characters of a field without the blanks around them.
  std::string textOf(const Field& field) const;

  // Returns nullopt if the field is blank or has a gap.
  std::optional<int> readField(const Field& field) const;
  int readYear(const Field& field) const;
  int expandYear(int twoDigits) const;
  void writeField(const Field& field, int number);
  static int numberForField(const Field& field, const VnDateTime& value);
  void writeAllFields(const VnDateTime& value);
  TypedValue typedValue() const;
  std::string toUnambiguousText(const TypedValue& value) const;
  const Field& fieldAtOffset(std::size_t offset) const;

  // Ends a field of which only the first digits have been typed, as the point does in "5.3.2025". Behind a complete field, the caret has
  // already skipped the separator. Returns false if there is nothing to end.
  bool typeSeparator(MaskSelection& selection);

  // Takes the last two digits of a year that is typed with four although the mask shows two. Returns false if the character is none of
  // them.
  bool typeFullYear(std::string_view character, MaskSelection& selection);
  void spinField(const Field& field, int amount);

  // Takes a whole date or time. Returns false if the text is none.
  bool setText(std::string_view text);

  const MaskKind kind_;
  const std::optional<DisplayFormat> format_;
  std::vector<Field> fields_;

  // Supplies the parts that have no field, and the century of an unchanged two-digit year.
  VnDateTime base_;

  // The base is the value that was set, and not today's date.
  bool hasOldValue_ = false;

  // A date has been typed without a time, which is midnight then.
  bool hasTypedDateOnly_ = false;
};

}  // namespace vm
