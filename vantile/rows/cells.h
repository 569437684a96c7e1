#pragma once
// Converts the values of the database to cells, and compares cells.

#include "hostapi/database/dbblock.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

// Converts a value to a cell. A cell with a long text points into `value` and must not outlive it.
Cell cellOf(const DbValue& value);

// Compares two values of a column of the given type. Two nulls are equal.
bool cellsEqual(const Cell& a, const Cell& b, VnValueType type);

}  // namespace vn
