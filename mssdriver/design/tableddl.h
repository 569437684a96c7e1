#pragma once
// Writes the statements with which a design environment creates, extends, renames and drops tables, and runs or keeps them; see submit().
// Names and defaults are written as the host gives them, so the host must quote a name that is not plain.

#include "hostapi/database/dbcatalog.h"

namespace mss {

// ---- Request handlers; see the DbOperation of the same name ----

void createTable(DbTransaction& block);
void addColumns(DbTransaction& block);
void dropTable(DbTransaction& block);
void renameTable(DbTransaction& block);
void renameColumn(DbTransaction& block);
void replaceDefaults(DbTransaction& block);

}  // namespace mss
