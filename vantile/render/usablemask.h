#pragma once
// Whether a column with the edit style "editmask" is edited through its mask. Without a valid one it shows its format, and is edited like a
// plain column.

#include <string_view>

#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"
#include "vantile/record/table.h"

namespace vn {

// Returns whether a mask for numbers writes "5%" for 5 while the format beside it, which the cell shows, writes it for 0.05.
bool isAnotherPercentage(std::string_view mask, const VnColumnObject& column, std::string_view format, VnValueType type);

// Returns whether the column has a mask that is valid on the evaluation's row, or choices in place of one. A mask that shows another
// percentage than the format does not count.
bool canUseMask(const VnColumnObject& column, Evaluation& evaluation);

}  // namespace vn
