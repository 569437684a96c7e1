#pragma once
// Gives the failures of SQLite the numbers and texts of the server's errors.

#include <filesystem>
#include <string>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/storage/table.h"

namespace platform::sqlserver {

// `changedTable` serves to name the violated index, and may be null. A failure without a number of its own becomes
// ErrorCode::engineFailure with SQLite's text, behind `file` if that is given. For a full disk it names `temporaryFiles` instead if the
// statement has written no others.
ServerError toServerError(const SqliteFailure& failure, const Table* changedTable, const std::string& file = "");

constexpr char temporaryFiles[] = "temporary files";

// After a change of `database` has failed because a disk is full, returns whether that was the disk of SQLite's temporary files, and not
// the one of `folder`, where the database is.
bool isOnlyTemporaryDiskFull(Sqlite& sqlite, const std::string& database, const std::filesystem::path& folder);

}  // namespace platform::sqlserver
