#include "platform/sqlserver/testing/formernames.h"

#include <cstdint>

#include "platform/sqlserver/storage/server.h"
#include "platform/sqlserver/storage/sqlite.h"

namespace platform::sqlserver {

void renameColumnInFile(std::string_view database, const std::string& table, const std::string& column, const std::string& newName) {
  Sqlite file(Server::find("")->databaseFile(database).string());
  file.run("ALTER TABLE " + quoteIdentifier(table) + " RENAME COLUMN " + quoteIdentifier(column) + " TO " + quoteIdentifier(newName));
  file.run("UPDATE syscolumns SET name = ? WHERE name = ?", {newName, column});

  // Connections read the system tables again when this number has changed.
  const std::int64_t version = [&] {
    PreparedStatement row = file.query("PRAGMA user_version");
    return row.step() ? row.integer(0) : 0;
  }();
  file.run("PRAGMA user_version = " + std::to_string(version + 1));
}

}  // namespace platform::sqlserver
