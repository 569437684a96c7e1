#include "platform/sqlserver/execution/statements/dml.h"

#include <algorithm>
#include <utility>

#include "platform/sqlserver/execution/schema/tableeditor.h"
#include "platform/sqlserver/translation/translate.h"
#include "platform/sqlserver/values/clientvalues.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

ChangeResult runChange(Connection& connection, const ChangeTranslation& change) {
  Sqlite& sqlite = connection.session->sqlite();
  PreparedStatement statement = sqlite.queryBorrowing(change.sql, change.parameters);
  while (statement.step()) {}
  return {long(sqlite3_changes64(sqlite.handle()))};
}

ChangeResult runInsert(Connection& connection, const ChangeTranslation& insert) {
  // After an insert into a table without an identity column, @@identity is null.
  connection.state.lastIdentity.reset();
  ChangeResult result = runChange(connection, insert);
  result.newIdentity = connection.state.lastIdentity;
  return result;
}

bool affectsSeveralRows(Sqlite& sqlite, const ChangeTranslation& update) {
  PreparedStatement rows = sqlite.queryBorrowing(update.affectedRowsSql, update.parameters);
  return rows.step() && rows.step();
}

// SQLite checks unique keys after each row, but T-SQL when the statement ends, so that `SET id = id + 1` works. An update of several rows
// that meets a duplicate is therefore repeated without the unique indexes. Rebuilding them finds the duplicates that remain.
ChangeResult runWithDeferredKeys(Connection& connection, const ChangeTranslation& update) {
  Sqlite& sqlite = connection.session->sqlite();
  try {
    return runChange(connection, update);
  } catch (const SqliteFailure& failure) {
    if (failure.code != SQLITE_CONSTRAINT_UNIQUE) throw;
    connection.session->restartWrite();
    if (!affectsSeveralRows(sqlite, update)) throw;
  }

  const Table table = *update.table;
  for (const Index& index : table.indexes) {
    if (index.isUnique()) dropSqliteIndex(sqlite, table, index);
  }
  ChangeResult result = runChange(connection, update);
  for (const Index& index : table.indexes) {
    if (index.isUnique()) createSqliteIndex(sqlite, table, index);
  }
  return result;
}

ChangeResult runUpdate(Connection& connection, const ChangeTranslation& update) {
  ChangeResult result = runWithDeferredKeys(connection, update);
  if (update.checksTimestamp && result.rowCount == 1)
    result.newTimestamp = storeTimestamp(connection.session->callContext().lastTimestamp).value;
  return result;
}

// The statement is translated under the write lock, so that no other session can alter its tables before it runs.
template <typename Change>
std::optional<ChangeResult> translateAndRun(Connection& connection, const Change& statement,
                                            ChangeResult (*run)(Connection&, const ChangeTranslation&)) {
  Session& session = *connection.session;
  if (!connection.options.runsStatements()) {
    session.catalog().revalidateCache();
    translate(connection.statementContext(), statement);
    return std::nullopt;
  }

  ChangeResult result;
  session.write(connection.state.databaseOr(statement.table.database), [&] {
    const ChangeTranslation change = translate(connection.statementContext(), statement);
    try {
      result = run(connection, change);
    } catch (const SqliteFailure& failure) {
      // Handling the failure may clear the catalog's cache, so the table is copied.
      const Table table = *change.table;
      throw session.handleFailure(failure, &table);
    }
  });
  return result;
}

}  // namespace

// SQLite has no locks on rows, so a locking hint takes the write lock of the whole database.
void takeHintedLock(Connection& connection, const QueryTranslation& query) {
  if (!query.lockedDatabase.empty()) connection.session->lockForTransaction(query.lockedDatabase);
}

Column describeColumn(const ResultColumn& column, const ConnectionOptions& options) {
  const Type& type = column.type;
  return {.name = CodePage::active().fromUtf8(column.name),
          .token = typeInfo(type.kind).resultToken,
          .userType = typeInfo(type.kind).userType,
          .length = type.isLargeObject() ? int(options.textSize) : type.length,
          .precision = type.precision,
          .scale = type.scale,
          .nullable = type.nullable,
          .identity = column.identity,
          .updatable = column.updatable && canBeNamed(column.name)};
}

QueryResult executeQuery(Connection& connection, const Query& query) {
  connection.session->prepareToRead();
  return executeQuery(connection, translate(connection.statementContext(), query));
}

QueryResult executeQuery(Connection& connection, QueryTranslation translation) {
  Session& session = *connection.session;
  const ConnectionOptions& options = connection.options;

  QueryResult result;
  for (const ResultColumn& column : translation.columns) result.columns.push_back(describeColumn(column, options));
  if (!options.runsStatements()) return result;

  takeHintedLock(connection, translation);
  session.prepareToOpenResult();
  result.rows = std::make_unique<ResultSet>(session.sqlite(), std::move(translation), std::min(options.textLimit, options.textSize));
  return result;
}

std::optional<ChangeResult> executeChange(Connection& connection, const Insert& statement) {
  return translateAndRun(connection, statement, runInsert);
}

std::optional<ChangeResult> executeChange(Connection& connection, const Update& statement) {
  return translateAndRun(connection, statement, runUpdate);
}

std::optional<ChangeResult> executeChange(Connection& connection, const Delete& statement) {
  return translateAndRun(connection, statement, runChange);
}

}  // namespace platform::sqlserver
