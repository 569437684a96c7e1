#pragma once
// Asks the server for the primary key and the foreign keys of a table, and for the tables that refer to it. These requests never fail:
// if the server cannot be asked, their result is 0.

#include "hostapi/database/dbcatalog.h"

namespace mss {

// ---- Request handlers; see the DbOperation of the same name ----

void hasPrimaryKey(DbTransaction& block);
void listKeyColumns(DbTransaction& block);
void primaryKey(DbTransaction& block);
void listForeignKeys(DbTransaction& block);
void listReferencingTables(DbTransaction& block);

}  // namespace mss
