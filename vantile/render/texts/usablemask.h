#pragma once
// Whether a column with the edit style "editmask" is edited through its mask. Without a valid one it shows its format, and is edited like a
// plain column.

#include <string_view>

#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"
#include "vantile/record/table.h"

namespace vn {

// Returns whether a column of this type can be edited through a mask while it has this format. The mask must be valid. A mask for numbers
// writes 5 as "5%", and so does not count if the cell shows a format that writes 0.05 like that.
bool isUsableMask(std::string_view mask, std::string_view format, const VnColumnObject& column, VnValueType type);

// Returns whether the column has a usable mask on the evaluation's row, or a code table whose entries replace the mask.
bool canUseMask(const VnColumnObject& column, Evaluation& evaluation);

}  // namespace vn
