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

// Returns the numbers, counted from 1, of the columns that appear in SELECT, INSERT and UPDATE statements.
std::vector<int> databaseColumns(const VnTable& table);

// Returns for each column of a SELECT the number of the table's column that takes its values, or 0 if none does. `names` are the names that
// the SELECT gives to its columns, which may be empty. The columns are paired in order, unless their names show that the SELECT has another
// order, leaves out some or has others in between. Returns nullopt if the names contradict the order without replacing it.
std::optional<std::vector<int>> pairSelectedColumns(std::span<const std::string> names, const VnTable& table);

// Says into which column of the table a column of the result set goes, and how its values are converted.
struct ColumnBinding {
  // The index of the result's column.
  std::size_t source;

  int column;
  int decimalPlaces;
  Cell (*toCell)(const DbValue& value, int decimalPlaces);
};

// Pairs the result's columns, in order, with the table's columns numbered in `columns`; what is left over on either side is ignored, and so
// is a column of the result with the number 0.
// Returns nullopt if the types of a pair do not match. A column bound to a long text loses its `updateWhereClause`, because the database
// cannot compare such texts.
std::optional<std::vector<ColumnBinding>> bindResult(std::span<const DbColumnInfo> result, VnTable& table, std::span<const int> columns);

// Does the same for the result of the table's own SELECT, with the columns of pairSelectedColumns.
std::optional<std::vector<ColumnBinding>> bindSelect(std::span<const DbColumnInfo> result, VnTable& table);

// Does the same for a table that was made for the result, with one column for each of its columns.
std::optional<std::vector<ColumnBinding>> bindWholeResult(std::span<const DbColumnInfo> result, VnTable& table);

// Returns whether the texts of the column come from a long text of the database, of which the connection may fetch only the beginning.
bool holdsLongTexts(const VnColumn& column);

// Ends a SELECT whose result does not match the table's columns numbered in `columns`, and reports the first difference.
void reportColumnMismatch(VnInstance& vantile, Transaction& database, const VnTable& table, std::span<const int> columns,
                          const std::string& sql, Message title = Message::vantileError);

// Does the same if `bindSelect` has failed.
void reportSelectMismatch(VnInstance& vantile, Transaction& database, const VnTable& table, const std::string& sql);

// Converts the fetched row; `cells[0]` is column 1. Long texts point into `result`, so they are valid only until the next fetch.
inline void readResultRow(std::span<const DbColumnInfo> result, std::span<const ColumnBinding> bindings, std::span<Cell> cells) {
  for (const ColumnBinding& binding : bindings)
    cells[std::size_t(binding.column) - 1] = binding.toCell(result[binding.source].value, binding.decimalPlaces);
}

}  // namespace vn
