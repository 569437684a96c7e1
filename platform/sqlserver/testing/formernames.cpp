#include "platform/sqlserver/testing/formernames.h"

#include <cstdint>

#include "platform/sqlserver/storage/server.h"
#include "platform/sqlserver/storage/sqlite.h"

namespace platform::sqlserver {
namespace {

Sqlite openFile(std::string_view database) { return Sqlite(Server::find("")->databaseFile(database).string()); }

// Connections read the system tables again when this number has changed.
void markChanged(Sqlite& file) {
  const std::int64_t version = [&] {
    PreparedStatement row = file.query("PRAGMA user_version");
    return row.step() ? row.integer(0) : 0;
  }();
  file.run("PRAGMA user_version = " + std::to_string(version + 1));
}

}  // namespace

void renameColumnInFile(std::string_view database, const std::string& table, const std::string& column, const std::string& newName) {
  Sqlite file = openFile(database);
  file.run("ALTER TABLE " + quoteIdentifier(table) + " RENAME COLUMN " + quoteIdentifier(column) + " TO " + quoteIdentifier(newName));
  file.run("UPDATE syscolumns SET name = ? WHERE name = ?", {newName, column});
  markChanged(file);
}

void replaceSourcesInFile(std::string_view database, const std::string& text) {
  Sqlite file = openFile(database);
  file.run("UPDATE syscomments SET text = ?", {text});
  markChanged(file);
}

}  // namespace platform::sqlserver
