#pragma once
// Which columns of a table have items of their own.

#include <cstddef>
#include <vector>

#include "vantile/record/table.h"

namespace vn {

// Returns whether SQL statements, data statements and imports have a value for the column. Computed, dropped and blob columns have none.
inline bool isDataColumn(const VnColumn& column) { return !column.compute && !column.dropped && column.type.type != VnValueType::blob; }

// Returns the numbers of these columns, counted from 1.
inline std::vector<int> dataColumnsOf(const VnTable& table) {
  std::vector<int> columns;
  for (std::size_t i = 0; i < table.columns.size(); i++)
    if (isDataColumn(table.columns[i])) columns.push_back(int(i) + 1);
  return columns;
}

}  // namespace vn
