#pragma once
// Translates a T-SQL statement into one statement of SQLite. Translation looks up all names and gives every expression a type, so it
// throws a ServerError for most mistakes before anything runs. This is the only header of the folder that other folders include.

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/sqlserver/functions/context.h"
#include "platform/sqlserver/storage/catalog.h"
#include "platform/sqlserver/storage/rights.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

// The owner of the view or procedure in which a statement stands. Names without an owner mean this user's objects before those of dbo, and
// whoever may use the view or procedure needs no privileges for this user's objects.
struct Definer {
  std::string database;  // in lower case
  std::string owner;

  // True if the statement runs in another database than this one. Names without a database then mean the system tables there, but all other
  // tables are those of the definer.
  bool runsElsewhere = false;
};

// What the meaning of a statement depends on, besides its text.
struct StatementContext {
  Catalog& catalog;
  const ConnectionState& connection;

  // The table for which SET IDENTITY_INSERT is on, or null.
  const Table* identityInsertTable = nullptr;

  // The variables of the running batch or procedure, or null.
  const Variables* variables = nullptr;

  std::optional<Definer> definer{};
  Rights rights{catalog, connection.actingLoginId()};

  // These complete the name with its database and owner. They throw a ServerError if the login has no user in that database.
  std::optional<CatalogObject> findObject(const ObjectName& name) const;
  const Table* findTable(const ObjectName& name) const;
  std::shared_ptr<const Procedure> findProcedure(const ObjectName& name) const;

  // Both throw a ServerError if there is no such table. The second also refuses system tables and views.
  const Table& requireTable(const ObjectName& name) const;
  const Table& requireUserTable(const ObjectName& name) const;

  // True if the user or the definer owns the table, or the user is dbo.
  bool needsNoPrivilegeFor(const Table& table) const;

  // These throw a ServerError unless the user has the privilege. Without `column`, the privilege for any one column will do.
  void requireRight(Action action, const Table& table, const TableColumn* column = nullptr) const;
  void requireRight(Action action, const CatalogObject& object) const;

  // These throw a ServerError unless the user is the owner or dbo, who alone may alter or drop an object and grant privileges for it.
  void requireOwnership(const Table& table) const;
  void requireOwnership(const CatalogObject& object) const;

  // The owner of the object that the statement `creation` is about to create. Throws a ServerError if the user may not use that
  // statement, or names another owner without being dbo.
  std::string ownerOfNew(const ObjectName& name, Action creation) const;
};

struct ResultColumn {
  std::string name;
  Type type;
  bool identity = false;
  bool updatable = false;
};

// The tables of a statement, in the catalog's cache, by their aliases in the translated SQL.
using TableAliases = std::map<std::string, const Table*>;

struct QueryTranslation {
  std::string sql{};

  // The values of ?1, ?2 and so on.
  std::vector<Datum> parameters{};

  std::vector<ResultColumn> columns{};

  // The database of a table with a locking hint, or empty.
  std::string lockedDatabase{};

  TableAliases tableAliases{};
};

struct ValueTranslation {
  Type type{};

  // The value, if it is known without running anything. Otherwise `sql` is a query for it.
  std::optional<Datum> constant{};
  std::string sql{};
  std::vector<Datum> parameters{};
};

struct ChangeTranslation {
  std::string sql{};
  std::vector<Datum> parameters{};
  TableAliases tableAliases{};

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

// Translates a value or condition that stands outside any query. A condition is an integer: 1, 0 or null.
ValueTranslation translate(const StatementContext& context, const Expression& expression);

// Translates the condition of a check constraint for a trigger on `table`: it tests the row NEW and has no parameters.
std::string translateCheck(const StatementContext& context, const Table& table, const Expression& condition);

// Throws the ServerError that an INSERT would meet in translating the default of `column`.
void validateDefault(const StatementContext& context, const TableColumn& column);

}  // namespace platform::sqlserver
