#include "platform/sqlserver/execution/session/sqliteerrors.h"

#include <gtest/gtest.h>

#include <string>

namespace platform::sqlserver {
namespace {

// Fails as SQLite does when it finds no room for the rows of a statement.
void failOnFullDisk(sqlite3_context* context, int /*count*/, sqlite3_value** /*arguments*/) {
  sqlite3_result_error_code(context, SQLITE_FULL);
}

std::string messageFor(Sqlite& sqlite, const char* statement) {
  try {
    sqlite.run(statement);
  } catch (const SqliteFailure& failure) {
    return toServerError(failure, /*changedTable=*/nullptr, "sales.db").text;
  }
  return "";
}

TEST(SqliteErrors, FullDiskIsThatOfTheFileWhichTheStatementWrites) {
  Sqlite sqlite(":memory:");
  sqlite3_create_function(sqlite.handle(), "fail", 0, SQLITE_UTF8, nullptr, failOnFullDisk, nullptr, nullptr);
  sqlite.run("CREATE TABLE t(a)");
  EXPECT_EQ(messageFor(sqlite, "INSERT INTO t VALUES (fail())"), "Database engine: sales.db: The disk is full.");
  EXPECT_EQ(messageFor(sqlite, "SELECT fail()"), "Database engine: temporary files: The disk is full.");
}

}  // namespace
}  // namespace platform::sqlserver
