#pragma once
// Texts that a program or a file gives for an item.

#include <optional>
#include <string_view>

#include "hostapi/database/dbblock.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/table.h"

namespace vn {

// Returns the value for the text, or nullopt if the column cannot hold it.
//
// A column of texts takes the text as it is. A plain value is the value itself, whatever the cells show: a number as the user's settings
// write it, and a date or time as "2025-03-05 08:15:30.25". Anything else is read as if it had been typed into an empty cell of the column,
// whose format is that of the evaluation's row, except that a percentage needs its sign.
std::optional<DbValue> parseGivenText(std::string_view text, const VnColumn& column, Evaluation& evaluation);

// Returns nullopt if the text is no plain value, or none that the column can hold. This is the quick way for files with many rows.
std::optional<DbValue> parsePlainText(std::string_view text, VnColumnType type);

}  // namespace vn
