#pragma once
// The columns of a result as those of the table.

#include <optional>
#include <span>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "vantile/record/columns.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

inline bool isDatabaseColumn(const VnColumn& column) {  // its value is read and written with those of the other columns
  return !column.compute && !column.dropped && column.type.type != VnValueType::blob;
}

std::vector<int> databaseColumns(const VnTable& table);

// Numbers as columns of these types hold them.
std::optional<Decimal> exactDecimal(double number);              // nothing: it has too many digits
VnDateTime restrictToType(VnValueType type, VnDateTime moment);  // a date has no time, a time no date

struct ColumnBinding {
  int column;  // of the table, from 1
  int places;  // of a decimal
  Cell (*read)(const DbValue& value, int places);
};
// Pairs them in order. Nothing: one does not fit. A column whose text is too long to be compared leaves the WHERE clauses for good.
std::optional<std::vector<ColumnBinding>> bindResult(std::span<const DbColumnInfo> result, VnTable& table, std::span<const int> columns);

inline void readResultRow(std::span<const DbColumnInfo> result, std::span<const ColumnBinding> bindings,
                          std::span<Cell> cells) {  // [0]: column 1
  for (std::size_t i = 0; i < bindings.size(); i++)
    cells[std::size_t(bindings[i].column) - 1] = bindings[i].read(result[i].value, bindings[i].places);
}

}  // namespace vn
