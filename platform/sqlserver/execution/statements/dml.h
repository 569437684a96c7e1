#pragma once
// Runs SELECT, INSERT, UPDATE and DELETE. Under SET FMTONLY and SET NOEXEC they are only translated, which still finds wrong names.
// All functions throw a ServerError or SqliteFailure if the statement fails.

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/execution/session/connection.h"
#include "platform/sqlserver/execution/session/resultset.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

struct QueryResult {
  std::vector<Column> columns{};

  // Null if the query was only translated.
  std::unique_ptr<ResultSet> rows{};
};

struct ChangeResult {
  long rowCount = 0;

  // The row's new timestamp, if an UPDATE with tsequal has changed exactly one row.
  std::optional<std::string> newTimestamp{};

  // The last identity value that an INSERT has stored.
  std::optional<std::int64_t> newIdentity{};
};

// The description that the client gets of a result column.
Column describeColumn(const ResultColumn& column, const ConnectionOptions& options);

QueryResult executeQuery(Connection& connection, const Query& query);
QueryResult executeQuery(Connection& connection, QueryTranslation translation);

// Takes the lock that a table hint of the query asks for. `executeQuery` does this itself.
void takeHintedLock(Connection& connection, const QueryTranslation& query);

// These return nullopt if the statement was only translated.
std::optional<ChangeResult> executeChange(Connection& connection, const Insert& statement);
std::optional<ChangeResult> executeChange(Connection& connection, const Update& statement);
std::optional<ChangeResult> executeChange(Connection& connection, const Delete& statement);

}  // namespace platform::sqlserver
