#pragma once
// What the database says about the columns of the table that an update writes. Columns are numbered from 1.

#include <string_view>
#include <vector>

#include "hostapi/database/transaction.h"
#include "vantile/rows/database/rowsql.h"

namespace vn {

// Returns the columns that the table has, or none if the database does not describe it.
std::vector<DbColumnInfo> describeUpdateTable(Transaction& database, const RowSqlBuilder& builder);

// Returns the columns that the database itself computes from others, so that nobody can write them.
std::vector<int> findComputedColumns(Transaction& database, const RowSqlBuilder& builder);

// Returns the columns whose texts the server reads as dates with a time zone.
std::vector<int> findDatesWithZone(Transaction& database, const RowSqlBuilder& builder);

// Returns whether a text begins with a date in digits that does not have its year in front, such as 03.04.2026. A server reads that in the
// order of its login's language, which need not be the user's.
bool beginsWithUnclearDate(std::string_view text);

}  // namespace vn
