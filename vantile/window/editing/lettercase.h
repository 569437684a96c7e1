#pragma once
// The letter case into which a column turns whatever is typed or pasted, as with "edit.case=upper". It does not change the texts of a list,
// so that "WIEN" still means the entry "Wien".

#include <string>

#include "vantile/record/instance.h"
#include "vantile/window/editing/cellposition.h"

namespace vn {

// Converts a typed text to the letter case of the current column.
std::string inCaseOfColumn(VnInstance& vantile, std::string text);

// Returns the displayed text or the value of the cell's list that differs from `text` only by the letter case of the column. Returns the
// text itself if the list has it, if it has nothing like it, or if several entries are possible.
std::string spellingInList(const VnInstance& vantile, const CellPosition& cell, const std::string& text);

}  // namespace vn
