#pragma once
// The columns of the pending result and its rows.

#include "mssdriver/connection.h"

namespace mss {

constexpr int noRow = 1, converted = 2, noResult = 3;  // return codes

void describeResult(DbConnection& connection);  // fills its columns and binds them as they are
bool readRow(DbTransaction& block);             // into the values of the columns; false: none, or failed, as the return code says

// Requests
void describeColumns(DbTransaction& block);  // arg1 0: the statement was sent to be described only and ends here
void bindColumns(DbTransaction& block);      // to the value types that the host has asked for
void fetch(DbTransaction& block);
void fetchNext(DbTransaction& block);  // goes on to the next result behind the last row

}  // namespace mss
