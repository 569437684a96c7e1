#pragma once
// What the database says about the columns of the table that an update writes. Columns are numbered from 1.

#include <vector>

#include "hostapi/database/transaction.h"
#include "vantile/rows/sql/rowsql.h"

namespace vn {

// Returns the columns that the table has, or none if the database does not describe it.
std::vector<DbColumnInfo> describeUpdateTable(Transaction& database, const RowSqlBuilder& builder);

// Returns those of the columns that the database itself computes from others, so that nobody can write them.
std::vector<int> findComputedColumns(Transaction& database, const RowSqlBuilder& builder, const std::vector<int>& columns);

}  // namespace vn
