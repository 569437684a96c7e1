#pragma once
// The format in which a column shows its dates and times. Whatever a person or a program writes for the column is read in the same order,
// so that 05.03.2025 is in March where the cells show dd.mm.yyyy, whatever the user's settings are.

#include <optional>

#include "hostapi/formats/displayformat.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/table.h"

namespace vn {

// Returns the format of the column's edit mask or else its display format, evaluated on the evaluation's row. Returns nullopt if it has
// neither, and for columns of other types; texts are then read as the user's settings say.
std::optional<vm::DisplayFormat> dateFormatOf(const VnColumn& column, Evaluation& evaluation);

// Does the same for one of several objects that show a column of this type.
std::optional<vm::DisplayFormat> dateFormatOf(const VnColumnObject& object, VnValueType type, Evaluation& evaluation);

}  // namespace vn
