#pragma once
// Tells whether others have changed a database. As long as a session has an open result, SQLite shows it the database as that result sees
// it, and says nothing of later commits.

#include <array>
#include <string>

#include "platform/sqlserver/storage/sqlite.h"

namespace platform::sqlserver {

// Every commit, by whatever process, gives a database another version.
using DataVersion = std::array<unsigned char, 48>;

// Returns the version that `database`, which must be attached, has now. This does not read the file, so it takes less than a microsecond.
// A database without a write-ahead log always has the same version, because nobody can change it while it is being read.
DataVersion latestVersion(Sqlite& sqlite, const std::string& database);

}  // namespace platform::sqlserver
