#pragma once
// Asks the server for its databases and for the stored procedures that can be called in the current one.

#include <optional>
#include <string>
#include <vector>

#include "hostapi/database/dbcatalog.h"

namespace mss {

// Returns nullopt if the request has failed.
std::optional<std::vector<std::string>> readDatabaseNames(DbTransaction& block);

// ---- Request handlers; see the DbOperation of the same name ----

void listDatabases(DbTransaction& block);
void listProcedures(DbTransaction& block);

}  // namespace mss
