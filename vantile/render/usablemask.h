#pragma once
// Whether a column with the edit style "editmask" is edited through its mask. Without a valid one it shows its format, and is edited like a
// plain column.

#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"

namespace vn {

// Returns whether the column has a mask that is valid on the evaluation's row, or choices in place of one.
bool canUseMask(const VnColumnObject& column, Evaluation& evaluation);

}  // namespace vn
