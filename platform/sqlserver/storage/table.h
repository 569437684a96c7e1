#pragma once
// The description of a table with its columns and indexes, and the names under which SQLite knows them.

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/values/types.h"

namespace platform::sqlserver {

// The database in which a login starts, and the user that the administrator is in every database.
constexpr char masterDatabase[] = "master";
constexpr char databaseOwner[] = "dbo";

// The name by which translated SQL refers to SQLite's row id. No column may have this name.
constexpr char rowIdColumn[] = "_rowid_";

struct TableColumn {
  std::string name;
  Type type;
  bool identity = false;

  // The source text of the default in parentheses, or empty.
  std::string defaultText{};

  // The column's definition in a CREATE TABLE statement of SQLite.
  std::string sqlDefinition() const;
};

struct Index {
  // The bits of sysindexes.status.
  enum Status { unique = 2, clustered = 16, primaryKey = 2048, uniqueConstraint = 4096 };

  // The values of sysindexes.indid. A table without a clustered index has a row with `heapNumber` in its place.
  enum Number { heapNumber = 0, clusteredNumber = 1, firstNonclusteredNumber = 2 };

  int number = heapNumber;
  int status = 0;
  std::string name{};
  std::vector<std::string> columns{};

  bool isUnique() const { return (status & unique) != 0; }
  bool isPrimaryKey() const { return (status & primaryKey) != 0; }
  bool belongsToConstraint() const { return (status & (primaryKey | uniqueConstraint)) != 0; }
};

struct CreateView;

// A table or a view.
struct Table {
  std::string database{};  // in lower case
  std::string owner{};
  std::string name{};
  int id = 0;
  bool isSystemTable = false;
  std::vector<TableColumn> columns{};
  std::vector<Index> indexes{};

  // The statement that has created the view, or null for a table. A view exists only in the system tables, not in SQLite.
  std::shared_ptr<const CreateView> viewDefinition{};

  bool isView() const { return viewDefinition != nullptr; }

  // These return null if the table has no such column.
  const TableColumn* findColumn(std::string_view columnName) const;
  const TableColumn* identityColumn() const;
  const TableColumn* timestampColumn() const;

  // Throws a ServerError if the table has no such column.
  const TableColumn& requireColumn(std::string_view columnName) const;

  // The column's position counted from 1, as in syscolumns.colid. Throws a ServerError if the table has no such column.
  int columnNumber(std::string_view columnName) const;

  // The quoted name in SQLite, with its schema ("_sales"."part") and without it. Triggers and indexes need the second form.
  std::string sqlName() const;
  std::string unqualifiedSqlName() const;

  // The name in SQLite without quotes. It includes the owner, unless that is dbo.
  std::string storedName() const;

  // The name of an index in SQLite, like 7.part_pk, and the same quoted and with its schema. The table's id is part of the name because
  // index names are unique per table in T-SQL but per database in SQLite.
  std::string storedIndexName(const Index& index) const;
  std::string sqlIndexName(const Index& index) const;

  // The error for a duplicate key in `index`.
  ServerError duplicateKeyError(const Index& index) const;
};

// The schema name under which a database is attached to SQLite, like _sales, and the same in quotes.
std::string schemaName(std::string_view database);
std::string quotedSchema(std::string_view database);

// Throws a ServerError if a new database, table, column, index or constraint cannot have this name.
void checkNewName(std::string_view name);

}  // namespace platform::sqlserver
