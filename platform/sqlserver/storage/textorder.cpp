#include "platform/sqlserver/storage/textorder.h"

#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/storage/sqlite.h"

namespace platform::sqlserver {
namespace {

// For how many milliseconds another process may write to the database, or rebuild it.
constexpr int lockTimeout = 60'000;

// Finds out whether a file has its indexes in one of the former orders. An empty file has no such table.
constexpr char formerTables[] = "SELECT sql LIKE '%COLLATE tsql%' FROM sqlite_schema WHERE name = 'sysobjects'";
constexpr char formerDefinitions[] = "SELECT rowid, sql FROM sqlite_schema WHERE sql LIKE '%COLLATE tsql%'";

struct IndexDefinition {
  std::string name;
  std::string sql;
};

constexpr char allIndexes[] = "SELECT name, sql FROM sqlite_schema WHERE type = 'index' AND sql IS NOT NULL";

// The unique definitions of those that allow duplicates for the time being.
constexpr char relaxedIndexes[] =
    "SELECT s.name, 'CREATE UNIQUE' || substr(s.sql, length('CREATE ')) FROM sqlite_schema s JOIN sysindexes i ON s.name = i.id || '.' || "
    "i.name WHERE s.sql LIKE 'CREATE INDEX %' AND i.status & 2";

std::vector<IndexDefinition> indexesOf(Sqlite& database, std::string_view query) {
  std::vector<IndexDefinition> indexes;
  for (PreparedStatement row = database.query(query); row.step();) indexes.push_back({row.text(0), row.text(1)});
  return indexes;
}

// Returns false, and changes nothing, if the definition demands unique keys and there are duplicates.
bool createAgain(Sqlite& database, const IndexDefinition& index) {
  database.run("SAVEPOINT rebuilding");
  try {
    database.run("DROP INDEX " + quoteIdentifier(index.name));
    database.run(index.sql);
  } catch (const SqliteFailure& failure) {
    if (failure.code != SQLITE_CONSTRAINT_UNIQUE) throw;
    database.run("ROLLBACK TO rebuilding");
    database.run("RELEASE rebuilding");
    return false;
  }
  database.run("RELEASE rebuilding");
  return true;
}

void rebuildIndexes(Sqlite& database) {
  for (IndexDefinition& index : indexesOf(database, allIndexes)) {
    if (createAgain(database, index)) continue;
    index.sql.erase(index.sql.find(" UNIQUE"), std::string_view(" UNIQUE").size());
    createAgain(database, index);
  }
}

// Replaces the name of the former collation wherever it is not part of a constant or a name.
std::string withPresentCollation(std::string_view sql) {
  constexpr std::string_view formerClause = " COLLATE tsql";
  std::string result;
  char quote = 0;
  while (!sql.empty()) {
    if (!quote && sql.starts_with(formerClause)) {
      result += collateClause;
      sql.remove_prefix(formerClause.size());
      continue;
    }
    if (quote ? sql[0] == quote : sql[0] == '\'' || sql[0] == '"') quote = quote ? char(0) : sql[0];
    result += sql[0];
    sql.remove_prefix(1);
  }
  return result;
}

// SQLite cannot change a column's collation, but it lets a program edit the texts of which it makes its schema. The new schema version
// makes all connections read them again.
void renameCollation(Sqlite& database) {
  struct Definition {
    std::int64_t rowId;
    std::string sql;
  };
  std::vector<Definition> definitions;
  for (PreparedStatement row = database.query(formerDefinitions); row.step();) definitions.push_back({row.integer(0), row.text(1)});

  database.run("PRAGMA writable_schema = ON");
  for (const auto& [rowId, sql] : definitions) {
    database.run("UPDATE sqlite_schema SET sql = ? WHERE rowid = ?", {withPresentCollation(sql), rowId});
  }
  const std::int64_t version = [&] {
    PreparedStatement row = database.query("PRAGMA schema_version");
    return row.step() ? row.integer(0) : 0;
  }();
  database.run("PRAGMA schema_version = " + std::to_string(version + 1));
}

void restoreUniqueIndexes(Sqlite& database) {
  sqlite3_busy_timeout(database.handle(), 0);
  try {
    for (const IndexDefinition& index : indexesOf(database, relaxedIndexes)) createAgain(database, index);
  } catch (const SqliteFailure&) {
    // Another session is writing, or this one can only read. There will be other calls.
  }
}

// Texts of one code page are mostly in the present order already.
void requirePresentOrder(Sqlite& database, const std::string& file) {
  for (PreparedStatement problem = database.query("PRAGMA integrity_check"); problem.step();) {
    if (problem.text(0).find("missing from index") == std::string::npos) continue;
    throw ServerError(ErrorCode::engineFailure,
                      {"The indexes of " + file + " have to be rebuilt. Open it once as a user who can change it."});
  }
}

}  // namespace

void rebuildInTextOrder(const std::string& attachableName, const std::string& file) {
  Sqlite database(attachableName);
  sqlite3_busy_timeout(database.handle(), lockTimeout);
  const auto hasFormerOrder = [&] {
    PreparedStatement row = database.query(formerTables);
    if (!row.step())
      throw ServerError(ErrorCode::engineFailure, {file + " is empty, or no database of this server. Restore it from a backup."});
    return row.integer(0) != 0;
  };
  if (!hasFormerOrder()) return restoreUniqueIndexes(database);
  if (sqlite3_db_readonly(database.handle(), "main") != 0) return requirePresentOrder(database, file);

  database.run("BEGIN IMMEDIATE");

  // Another process may have been faster.
  if (hasFormerOrder()) {
    rebuildIndexes(database);
    renameCollation(database);
  }
  database.run("COMMIT");
}

}  // namespace platform::sqlserver
