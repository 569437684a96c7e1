#include "platform/sqlserver/execution/statements/ddl.h"

#include <functional>

#include "platform/sqlserver/execution/schema/tableeditor.h"

namespace platform::sqlserver {
namespace {

void writeDatabaseOf(Connection& connection, const ObjectName& table, const std::function<void(const StatementContext&)>& work) {
  connection.session->write(connection.state.databaseOr(table.database), [&] { work(connection.statementContext()); });
}

}  // namespace

void executeDefinition(Connection& connection, const CreateTable& statement) {
  writeDatabaseOf(connection, statement.table, [&](const StatementContext& context) {
    TableEditor editor = TableEditor::create(context, statement.table, statement.columns);
    for (const ConstraintDefinition& constraint : statement.constraints) editor.addConstraint(constraint);
  });
}

void executeDefinition(Connection& connection, const AddToTable& statement) {
  writeDatabaseOf(connection, statement.table, [&](const StatementContext& context) {
    TableEditor editor = TableEditor::open(context, statement.table);
    for (const ColumnDefinition& column : statement.columns) editor.addColumn(column);
    for (const ConstraintDefinition& constraint : statement.constraints) editor.addConstraint(constraint);
  });
}

void executeDefinition(Connection& connection, const DropConstraints& statement) {
  writeDatabaseOf(connection, statement.table, [&](const StatementContext& context) {
    TableEditor editor = TableEditor::open(context, statement.table);
    for (const std::string& name : statement.names) editor.dropConstraint(name);
  });
}

void executeDefinition(Connection& connection, const DropTables& statement) {
  for (const ObjectName& table : statement.tables) {
    writeDatabaseOf(connection, table, [&](const StatementContext& context) {
      if (!context.findTable(table)) throw ServerError(ErrorCode::nothingToDrop, {table.name});
      TableEditor::open(context, table).dropTable();
    });
  }
}

void executeDefinition(Connection& connection, const CreateIndex& statement) {
  int status = 0;
  if (statement.unique) status |= Index::unique;
  if (statement.clustered) status |= Index::clustered;

  writeDatabaseOf(connection, statement.table, [&](const StatementContext& context) {
    TableEditor::open(context, statement.table).addIndex(statement.name, statement.columns, status);
  });
}

void executeDefinition(Connection& connection, const DropIndexes& statement) {
  for (const IndexName& index : statement.indexes) {
    writeDatabaseOf(connection, index.table,
                    [&](const StatementContext& context) { TableEditor::open(context, index.table).dropIndex(index.name); });
  }
}

}  // namespace platform::sqlserver
