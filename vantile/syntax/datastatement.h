#pragma once
// The "data(" statement, which gives a Vantile its initial rows: data("Ann", 12.5, 2024-02-28, "Bo", null, null).
// The values fill the columns from left to right and row by row. Computed columns and blob columns are skipped.

#include <string>

#include "vantile/record/table.h"
#include "vantile/record/value.h"
#include "vantile/syntax/context.h"

namespace vn {

// Parses the values up to the closing parenthesis into VnTable::data.
bool parseDataRows(SyntaxContext& context);

// Returns an item as a value of a data statement, whatever the locale settings. What has no literal is written as null: timestamps,
// infinities and not-a-numbers.
std::string dataLiteral(const Cell& item, VnValueType type);

}  // namespace vn
