#include "platform/sqlserver/storage/textorder.h"

#include <cstdint>
#include <vector>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/storage/sqlite.h"

namespace platform::sqlserver {
namespace {

// For how many milliseconds another process may write to the database.
constexpr int lockTimeout = 60'000;

// The id in the header of a file that tells that its indexes have been rebuilt: "tsql".
constexpr std::int64_t rebuiltFileId = 0x7473716c;

// Only the tables of older files name this collation.
constexpr char usesFormerCollation[] = "SELECT sql LIKE '%COLLATE tsql%' FROM sqlite_schema WHERE name = 'sysobjects'";

bool isRebuilt(Sqlite& database) {
  PreparedStatement id = database.query("PRAGMA application_id");
  return id.step() && id.integer(0) == rebuiltFileId;
}

// Returns false if a unique index has texts that are equal now. It stays as it is.
bool rebuildIndexes(Sqlite& database) {
  std::vector<std::string> names;
  for (PreparedStatement index = database.query("SELECT name FROM sqlite_schema WHERE type = 'index'"); index.step();)
    names.push_back(index.text(0));

  bool isComplete = true;
  for (const std::string& name : names) {
    try {
      database.run("REINDEX " + quoteIdentifier(name));
    } catch (const SqliteFailure& failure) {
      if (failure.code != SQLITE_CONSTRAINT_UNIQUE) throw;
      isComplete = false;
    }
  }
  return isComplete;
}

}  // namespace

void sortIndexesAgain(const std::string& attachableName, const std::string& file) {
  Sqlite database(attachableName);
  sqlite3_busy_timeout(database.handle(), lockTimeout);
  {
    PreparedStatement isFormer = database.query(usesFormerCollation);
    if (!isFormer.step())
      throw ServerError(ErrorCode::engineFailure, {file + " is empty, or no database of this server. Restore it from a backup."});
    if (isFormer.integer(0) == 0) return;
  }
  if (isRebuilt(database) || sqlite3_db_readonly(database.handle(), "main") != 0) return;

  // Another process may have been faster.
  database.run("BEGIN IMMEDIATE");
  if (!isRebuilt(database) && rebuildIndexes(database)) database.run("PRAGMA application_id = " + std::to_string(rebuiltFileId));
  database.run("COMMIT");
}

}  // namespace platform::sqlserver
