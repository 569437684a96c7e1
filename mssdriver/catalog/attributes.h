#pragma once
// Reads, saves and deletes the extended attributes of tables and columns: fonts, comments, labels, headings and the names of formats.
// They are stored by the name of the table, in the first two tables of attributetables.h.

#include "hostapi/database/dbcatalog.h"

namespace mss {

// These fill in what is stored and leave the rest of the record alone. They return false if the request has failed.
bool readTableAttributes(DbTransaction& block, DbTableInfo& table);
bool readColumnAttributes(DbTransaction& block, const DbTableInfo& table, DbColumnInfo& column);

// ---- Request handlers; see the DbOperation of the same name ----

void saveAttributes(DbTransaction& block);
void deleteAttributes(DbTransaction& block);
void deleteOrphanedAttributes(DbTransaction& block);

}  // namespace mss
