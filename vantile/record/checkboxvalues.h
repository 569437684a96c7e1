#pragma once
// A check box makes the code table of its column from the values of its states.

#include "vantile/record/editstyles.h"

namespace vn {

// Returns false for a box that has been given no value yet. Its column keeps the code table that it had.
inline bool hasValues(const VnCheckBox& box) { return !box.on.empty() || !box.off.empty() || !box.other.empty(); }

}  // namespace vn
