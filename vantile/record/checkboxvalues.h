#pragma once
// A check box makes a code table for its column from the values of its states, if the column has none of its own. Each entry has the text
// of the box, which stands for none of the values.

#include "vantile/record/editstyles.h"
#include "vantile/record/table.h"

namespace vn {

// Returns false for a box that has been given no value yet. Its column keeps the code table that it had.
inline bool hasValues(const VnCheckBox& box) { return !box.on.empty() || !box.off.empty() || !box.other.empty(); }

// Gives the column the code table of the box, unless it has one that no check box has made.
void makeCodeTable(VnColumn& column, const VnCheckBox& box);

bool hasCodeTableOfCheckBox(const VnColumn& column);

}  // namespace vn
