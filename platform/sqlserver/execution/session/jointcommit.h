#pragma once
// SQLite commits the databases of one transaction one after the other. These functions make sure beforehand that each of them can be
// written, and find out afterwards which of them are committed if one fails all the same.

#include <cstdint>
#include <string>

#include "platform/sqlserver/storage/sqlite.h"

namespace platform::sqlserver {

// Writes the changes of the open transaction to the logs of all databases, where they do not count before the commit. Nobody may be
// reading a result. After a failure, the transaction can only be rolled back.
void writeChangesToLogs(Sqlite& sqlite);

// Reserves the disk space that the commit still needs in the log of `database`, and waits until the disk has stored the log. Call this
// after writeChangesToLogs.
void prepareLogForCommit(Sqlite& sqlite, const std::string& database);

// Marks the open transaction in `database`. `mark` is a random number.
void markTransaction(Sqlite& sqlite, const std::string& database, std::int64_t mark);

// Returns whether the latest marked transaction that `database` has committed is this one.
bool hasCommittedMark(Sqlite& sqlite, const std::string& database, std::int64_t mark);

}  // namespace platform::sqlserver
