#pragma once
// Creates, alters and drops a table. Every step changes both the table in SQLite and its rows in the system tables, so an editor must be
// used inside Session::write. The functions throw a ServerError for a definition that is wrong or not supported.

#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/storage/catalog.h"
#include "platform/sqlserver/syntax/ast.h"
#include "platform/sqlserver/translation/translate.h"

namespace platform::sqlserver {

class TableEditor {
 public:
  // Edits an existing user table, which the user must own.
  static TableEditor open(const StatementContext& context, const ObjectName& name);

  // Creates a table with these columns.
  static TableEditor create(const StatementContext& context, const ObjectName& name, const std::vector<ColumnDefinition>& columns);

  // The existing rows get null in the new column.
  void addColumn(const ColumnDefinition& definition);

  // SQLite carries the indexes and the triggers of constraints over to the new name.
  void renameTable(const std::string& newName);
  void renameColumn(const std::string& oldName, const std::string& newName);

  // A key or check that one of the existing rows violates is refused.
  void addConstraint(const ConstraintDefinition& constraint);
  void dropConstraint(const std::string& name);

  // `status` is a combination of Index::Status.
  void addIndex(const std::string& name, std::vector<std::string> columns, int status);
  void dropIndex(const std::string& name);

  // Drops the table with its constraints.
  void dropTable();

 private:
  TableEditor(const StatementContext& context, Table table);

  void recordColumn(const ColumnDefinition& definition);

  // Adds the default of a column of `table_` to the system tables, except for syscolumns, and returns its id.
  int recordDefault(const TableColumn& column, const std::string& name);

  void removeIndex(const std::string& name);
  void recordIndex(const Index& index);
  void recordHeap();
  void forgetIndex(int number);
  std::vector<int> constraintIds() const;

  void addUniqueKey(const ConstraintDefinition& constraint);
  void addDefault(const ConstraintDefinition& constraint);
  void addCheck(const ConstraintDefinition& constraint);
  void addForeignKey(const ConstraintDefinition& constraint);

  // Adds a constraint to sysobjects and sysconstraints and returns its id. An empty name is replaced by a generated one.
  // `columnNumber` is that of a default's column, and 0 for other constraints.
  int recordConstraint(ConstraintKind kind, const std::string& name, int columnNumber = 0);
  std::string unusedConstraintName(std::string_view prefix) const;

  StatementContext context_;
  Catalog& catalog_;
  Sqlite& sqlite_;

  // This is a copy, which the editor keeps up to date as it goes. The catalog reloads the table for the next statement.
  Table table_;
  std::string schema_;
};

// These two change only SQLite's index and leave the system tables alone. Creating a unique index over duplicates throws a ServerError.
void createSqliteIndex(Sqlite& sqlite, const Table& table, const Index& index);
void dropSqliteIndex(Sqlite& sqlite, const Table& table, const Index& index);

}  // namespace platform::sqlserver
