#pragma once
// Describes the columns of the pending result set and fetches its rows, converting each value from the client library's representation to
// the DbValue that the host has asked for.

#include "hostapi/database/dbblock.h"
#include "mssdriver/connection.h"

namespace mss {

// Fills the connection's columns from the pending result set and binds each to the value type that suits its server type.
void describeResult(DbConnection& connection);

// Reads the next row into the values of the connection's columns. Returns false after the last row and on failure; the block's return
// code shows which of the two it was.
bool readRow(DbTransaction& block);

// ---- Request handlers; see the DbOperation of the same name ----

void describeColumns(DbTransaction& block);
void bindColumns(DbTransaction& block);
void fetch(DbTransaction& block);
void fetchOrAdvance(DbTransaction& block);

}  // namespace mss
