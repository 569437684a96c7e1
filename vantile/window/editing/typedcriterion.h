#pragma once
// What the user means by a text in a cell of query mode. Each value of it is read as the same text would be in a cell with data: through
// the column's list, its code table, its edit mask or its display format.

#include <optional>
#include <string>

#include "vantile/record/instance.h"
#include "vantile/rows/query/query.h"
#include "vantile/window/editing/cellposition.h"

namespace vn {

// Returns the criterion with each value in the notation that needs no format: where the column shows percentages, "> 25" becomes "> 25%".
// Returns nullopt if a cell with data would refuse one of the values. The cell must be in query mode, but not in the sort row.
std::optional<std::string> criterionOfTypedText(VnInstance& vantile, const CellPosition& cell, const std::string& text);

// Returns the criterion for the value of an edit mask. The mask has added the parts of a date and time that it does not show, such as the
// date to a time. They count only if they are those of `previous`, the criterion that the cell has had, because another cell may show them.
std::string criterionOfMaskedValue(VnInstance& vantile, const CellPosition& cell, const std::string& value,
                                   const std::optional<CriterionPeriod>& previous);

// Returns the beginning of the period, year first, without the parts of the time that the period does not name.
std::string textOfPeriod(const CriterionPeriod& period, VnValueType type);

}  // namespace vn
