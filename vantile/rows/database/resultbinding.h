#pragma once
// Connects the columns of a result set to the columns of a Vantile's table, and converts the fetched values to cells.

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"
#include "vantile/rows/database/connection.h"

namespace vn {

// Says into which column of the table a column of the result set goes, and how its values are converted.
struct ColumnBinding {
  int column;
  int decimalPlaces;
  Cell (*toCell)(const DbValue& value, int decimalPlaces);
};

// Call this before a column is created or destroyed. Until the SELECT is replaced, it counts as written for the columns that there are now.
void noteColumnsOfSelect(VnTable& table);

// Returns whether the result of the table's SELECT still has a column that has been destroyed in front of others: it has more columns than
// are left of those for which the SELECT was written. The columns behind it would get each other's values.
bool returnsDestroyedColumn(std::span<const DbColumnInfo> result, const VnTable& table);

// Pairs the result's columns, in order, with the table's columns numbered in `columns`; what is left over on either side is ignored.
// Returns nullopt if the types of a pair do not match. A column bound to a long text loses its `updateWhereClause`, because the database
// cannot compare such texts.
std::optional<std::vector<ColumnBinding>> bindResult(std::span<const DbColumnInfo> result, VnTable& table, std::span<const int> columns);

// Does the same for a table that was made for the result, with one column for each of its columns.
std::optional<std::vector<ColumnBinding>> bindWholeResult(std::span<const DbColumnInfo> result, VnTable& table);

// Returns whether the texts of the column come from a long text of the database, of which the connection may fetch only the beginning.
bool holdsLongTexts(const VnColumn& column);

// Ends a SELECT whose result does not match the table's columns numbered in `columns`, and reports the first difference.
void reportColumnMismatch(VnInstance& vantile, Transaction& database, const VnTable& table, std::span<const int> columns,
                          const std::string& sql, Message title = Message::vantileError);

// Converts the fetched row; `cells[0]` is column 1. Long texts point into `result`, so they are valid only until the next fetch.
inline void readResultRow(std::span<const DbColumnInfo> result, std::span<const ColumnBinding> bindings, std::span<Cell> cells) {
  for (std::size_t i = 0; i < bindings.size(); i++)
    cells[std::size_t(bindings[i].column) - 1] = bindings[i].toCell(result[i].value, bindings[i].decimalPlaces);
}

}  // namespace vn
