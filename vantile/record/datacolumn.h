#pragma once
// Which columns of a table have items of their own.

#include "vantile/record/table.h"

namespace vn {

// Returns whether SQL statements, data statements and imports have a value for the column. Computed, dropped and blob columns have none.
inline bool isDataColumn(const VnColumn& column) { return !column.compute && !column.dropped && column.type.type != VnValueType::blob; }

}  // namespace vn
