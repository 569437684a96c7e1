#pragma once
// Translates a T-SQL statement into one statement of SQLite. Translation looks up all names and gives every expression a type, so it
// throws a ServerError for most mistakes before anything runs. This is the only header of the folder that other folders include.

#include <string>
#include <vector>

#include "platform/sqlserver/functions/context.h"
#include "platform/sqlserver/storage/catalog.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

// What the meaning of a statement depends on, besides its text.
struct StatementContext {
  Catalog& catalog;
  const ConnectionState& connection;

  // The table for which SET IDENTITY_INSERT is on, or null.
  const Table* identityInsertTable = nullptr;

  // Both throw a ServerError if there is no such table. The second also refuses system tables.
  const Table& requireTable(const ObjectName& name) const;
  const Table& requireUserTable(const ObjectName& name) const;
};

struct ResultColumn {
  std::string name;
  Type type;
  bool identity = false;
  bool updatable = false;
};

struct QueryTranslation {
  std::string sql{};

  // The values of ?1, ?2 and so on.
  std::vector<Datum> parameters{};

  std::vector<ResultColumn> columns{};

  // The database of a table with a locking hint, or empty.
  std::string lockedDatabase{};
};

struct ChangeTranslation {
  std::string sql{};
  std::vector<Datum> parameters{};

  // The changed table, in the catalog's cache.
  const Table* table = nullptr;

  // True if the WHERE clause contains tsequal.
  bool checksTimestamp = false;

  // For an UPDATE only: a query with the same parameters that returns one row for each row to be changed.
  std::string affectedRowsSql{};
};

QueryTranslation translate(const StatementContext& context, const Query& query);
ChangeTranslation translate(const StatementContext& context, const Insert& statement);
ChangeTranslation translate(const StatementContext& context, const Update& statement);
ChangeTranslation translate(const StatementContext& context, const Delete& statement);

// Translates the condition of a check constraint for a trigger on `table`: it tests the row NEW and has no parameters.
std::string translateCheck(const StatementContext& context, const Table& table, const Expression& condition);

// Throws the ServerError that an INSERT would meet in translating the default of `column`.
void validateDefault(const StatementContext& context, const TableColumn& column);

}  // namespace platform::sqlserver
