#pragma once
// Compares values with the texts that a definition gives for them, such as those of code tables, radio buttons and check boxes. They are
// compared as values, so that neither the locale settings nor the column's display format has an influence.

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "hostapi/formats/texts.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

// The text that stands for the null value in a cell and in a definition. Its case does not matter.
inline constexpr std::string_view nullValueText = "null!";
bool isNullValueText(std::string_view text);

// Returns a key that two values share if they are equal in a column of this type. The blanks at the
// end of a text do not count, because the database pads texts of a fixed length. Null has the key of the empty text.
std::string valueKey(const Cell& value, VnValueType type);

// Return the key of the value that a text stands for, or nullopt if it is no value of the type.
std::optional<std::string> valueKey(vm::ProgramText text, VnValueType type);
std::optional<std::string> valueKey(vm::UserText text, VnValueType type);

// Returns the values of texts that a definition lists for a column of this type, such as the codes of a table. They were written together,
// so they all have the same order of day and month and the same decimal separator. Texts that are no value of the type give nullopt.
// Numbers keep their fraction, even if the column holds whole numbers.
std::vector<std::optional<DbValue>> parseWrittenValues(std::span<const std::string> written, VnColumnType type);

// Returns what a user would type for a value that a definition writes as `written`. It is the text itself unless that has another meaning,
// or none, under the locale settings. For example, "0.5" becomes "0,5" where a comma is the decimal separator.
std::string typedText(const std::string& written, const DbValue& value, VnColumnType type);
std::string typedText(const std::string& written, VnColumnType type);

// Returns the text without the blanks with which the database has padded it to the length of its column.
std::string_view withoutPadding(std::string_view text, VnColumnType type);

// Does the same for a cell, whose type stays. A long text is still that of `value`.
Cell withoutPadding(const Cell& value, VnColumnType type);

}  // namespace vn
