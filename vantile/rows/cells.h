#pragma once
// Converts the values of the database to cells, and compares cells.

#include <span>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

// Converts a value to a cell. A cell with a long text points into `value` and must not outlive it.
Cell cellOf(const DbValue& value);

// Converts the values of a row. Missing ones are null. Long texts are not copied, so the cells must not outlive `values`.
std::vector<Cell> cellsOf(std::span<const DbValue> values, int columnCount);

// Compares two values of a column of the given type. Two nulls are equal.
bool cellsEqual(const Cell& a, const Cell& b, VnValueType type);

}  // namespace vn
