#pragma once
// Converts a text, in the notation of users or of programs, to a value of a column's type, and back.

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/database/dbblock.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/texts.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

enum class NumberParsing {
  // The whole text must be a number whose digits before the point the column can hold. A decimal is rounded to the column's places, and a
  // column of whole numbers cuts off the fraction.
  strict,
  // The text is read as far as it is a number, and the number is clamped to the column's range. A decimal that does not fit becomes null.
  lenient
};

// Returns nullopt if the text is not a value of the type. For a type that is neither numeric nor a date or time, the result is the text
// itself, whatever its length.
std::optional<DbValue> parseValue(vm::UserText text, VnColumnType type, NumberParsing parsing);

// A text that is no valid value in the notation for programs, such as "0,5" in a file, is read in the user's notation.
std::optional<DbValue> parseValue(vm::ProgramText text, VnColumnType type, NumberParsing parsing);

// Does the same for a value in the definition itself, which is the same under all settings. A number may be written like "1,250.5", "5.5%"
// or "$12", always with a decimal point and with commas between thousands. Any other text is read as far as it is a number.
std::optional<DbValue> parseDefinedValue(std::string_view text, VnColumnType type);

// Returns which parts the values of a date or time column have.
vm::DateKind dateKindOf(VnValueType type);

// An item as it is shown while a person edits it.
struct ShownItem {
  std::string text{};

  // The format that has written the text. It is nullopt if the text is the value itself.
  std::optional<vm::DisplayFormat> format{};

  // The text comes from a list or a code table instead of the format, which still reads what is typed over it.
  bool isListText = false;
};

// Returns the value that a person means who has changed `shown`, the text of `oldValue`, to `text`. A text that does not follow the format
// is read in the user's notation. Returns nullopt if it is no value of the type.
std::optional<DbValue> parseEditedText(std::string_view text, const ShownItem& shown, const DbValue& oldValue, VnColumnType type);

// Rounds a decimal to the places of its column. A number that would then have too many digits keeps its own places, as in retrieved
// rows.
Decimal roundToPlaces(const Decimal& number, int places);

// Returns the number as a value of a numeric column: without its fraction for long and ulong, and rounded to the column's places for
// decimal. Returns nullopt if the column cannot hold it.
std::optional<DbValue> numberValue(double number, VnColumnType type);

// The text of the value without any format, for users. Dates are written year first, and a missing one is left out. A null value is empty.
std::string rawText(const Cell& value, VnValueType type);

// Returns the decimal with the shortest digits that denote the number, or nullopt if a Decimal cannot hold that many.
std::optional<Decimal> exactDecimal(double number);

// Drops what the column cannot hold: the end of a long text, the time of a date, the date of a time, and by rounding the decimals beyond
// its places. Returns false for an invalid value.
bool fitToColumn(DbValue& value, VnColumnType type);

}  // namespace vn
