#pragma once
// Writes the statements with which a design environment creates and drops indexes, primary keys and foreign keys, and runs or keeps them;
// see submit(). The keys of a new table are added to its CREATE TABLE statement, which the host must have kept for that purpose.
// A request whose records are incomplete fails before it sends or keeps anything.

#include "hostapi/database/dbcatalog.h"

namespace mss {

// ---- Request handlers; see the DbOperation of the same name ----

void createIndex(DbTransaction& block);
void dropIndex(DbTransaction& block);
void appendPrimaryKey(DbTransaction& block);
void replacePrimaryKey(DbTransaction& block);
void appendForeignKeys(DbTransaction& block);
void replaceForeignKeys(DbTransaction& block);

}  // namespace mss
