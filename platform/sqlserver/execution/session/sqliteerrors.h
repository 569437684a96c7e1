#pragma once
// Gives the failures of SQLite the numbers and texts of the server's errors.

#include <string>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/storage/table.h"

namespace platform::sqlserver {

// `changedTable` serves to name the violated index, and may be null. A failure without a number of its own becomes
// ErrorCode::engineFailure with SQLite's text, behind `file` if that is given. If the disk is full for a query, the text names the
// temporary files, because it writes no others.
ServerError toServerError(const SqliteFailure& failure, const Table* changedTable, const std::string& file = "");

}  // namespace platform::sqlserver
