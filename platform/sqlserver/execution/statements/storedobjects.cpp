#include "platform/sqlserver/execution/statements/storedobjects.h"

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

namespace platform::sqlserver {
namespace {

// Adds the object and its text to the current database, and returns its id.
int recordStoredObject(const StatementContext& context, const ObjectName& name, ObjectType type, const std::string& text) {
  checkNewName(name.name);
  if (name.name.starts_with('#')) throw notSupported("a temporary procedure or view");

  const std::string owner = context.ownerOfNew(name, type == ObjectType::view ? Action::createView : Action::createProcedure);
  const std::string& database = context.connection.database;
  const int id = context.catalog.addObject(database, owner, name.name, type);
  context.catalog.addSourceText(database, id, text);
  return id;
}

void dropStoredObjects(Connection& connection, const std::vector<ObjectName>& names, ObjectType type) {
  for (const ObjectName& name : names) {
    connection.session->write(connection.state.databaseOr(name.database), [&] {
      const StatementContext context = connection.statementContext();
      const std::optional<CatalogObject> object = context.findObject(name);
      if (!object || object->type != type) throw ServerError(ErrorCode::nothingToDrop, {name.name});
      context.requireOwnership(*object);
      context.catalog.removeObject(object->database, object->id);
    });
  }
}

std::vector<TableColumn> columnsOfView(const StatementContext& context, const CreateView& statement) {
  const std::vector<ResultColumn> results = translate(context, statement.query).columns;
  if (!statement.columns.empty() && statement.columns.size() != results.size())
    throw ServerError(ErrorCode::valueCountMismatch, {statement.name.name});

  Table view;
  for (std::size_t i = 0; i < results.size(); i++) {
    const std::string& name = statement.columns.empty() ? results[i].name : statement.columns[i];
    if (name.empty()) throw ServerError(ErrorCode::unnamedViewColumn, {std::to_string(i + 1), statement.name.name});
    checkNewName(name);
    if (view.findColumn(name)) throw ServerError(ErrorCode::duplicateColumnName, {name, statement.name.name});
    view.columns.push_back({name, results[i].type});
  }
  return view.columns;
}

}  // namespace

void executeDefinition(Connection& connection, const CreateProcedure& statement) {
  const std::string& database = connection.state.database;
  connection.session->write(database, [&] {
    const StatementContext context = connection.statementContext();
    Table parameters{.id = recordStoredObject(context, statement.name, ObjectType::procedure, statement.text)};
    for (const ProcedureParameter& parameter : statement.parameters) {
      checkNewName(parameter.name);
      parameters.columns.push_back({parameter.name, parameter.type.notNull()});
      recordLastColumn(context.catalog.sqlite(), quotedSchema(database), parameters, /*defaultId=*/0);
    }

    // In syscolumns, parameters have the number of their procedure, which is 1, and columns have 0.
    context.catalog.sqlite().run("UPDATE " + quotedSchema(database) + ".syscolumns SET number = 1 WHERE id = ?", {parameters.id});
  });
}

void executeDefinition(Connection& connection, const DropProcedures& statement) {
  dropStoredObjects(connection, statement.procedures, ObjectType::procedure);
}

void executeDefinition(Connection& connection, const CreateView& statement) {
  const std::string& database = connection.state.database;
  connection.session->write(database, [&] {
    StatementContext context = connection.statementContext();
    context.definer = {database, context.ownerOfNew(statement.name, Action::createView)};
    const std::vector<TableColumn> columns = columnsOfView(context, statement);

    Table view{.id = recordStoredObject(context, statement.name, ObjectType::view, statement.text)};
    for (const TableColumn& column : columns) {
      view.columns.push_back(column);
      recordLastColumn(context.catalog.sqlite(), quotedSchema(database), view, /*defaultId=*/0);
    }
  });
}

void executeDefinition(Connection& connection, const DropViews& statement) {
  dropStoredObjects(connection, statement.views, ObjectType::view);
}

}  // namespace platform::sqlserver
