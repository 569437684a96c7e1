#pragma once
// A check box makes the code table of its column from the values of its states. Each entry has the text of the box, which stands for none
// of the values, so other fields of the column show the values.

#include "vantile/record/editstyles.h"
#include "vantile/record/table.h"

namespace vn {

// Returns false for a box that has been given no value yet. Its column keeps the code table that it had.
inline bool hasValues(const VnCheckBox& box) { return !box.on.empty() || !box.off.empty() || !box.other.empty(); }

// Replaces the column's code table by that of the box.
void makeCodeTable(VnColumn& column, const VnCheckBox& box);

// Returns false if an application has replaced the code table afterwards.
bool hasCodeTableOfCheckBox(const VnColumn& column);

}  // namespace vn
