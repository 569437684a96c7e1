// The system procedure sp_rename, which gives a table or one of its columns another name. Views and procedures that use the old name keep
// their text, and fail when they are used.

#include <optional>
#include <string>
#include <vector>

#include "platform/sqlserver/execution/schema/tableeditor.h"
#include "platform/sqlserver/execution/system/systemprocedures.h"
#include "platform/sqlserver/syntax/parse.h"

namespace platform::sqlserver {
namespace {

// A name of two parts is owner.table if there is such an object, and else table.column. One of three parts is owner.table.column.
void renameObject(const StatementContext& context, const ObjectName& oldName, const std::string& newName) {
  const std::optional<CatalogObject> object = oldName.database.empty() ? context.findObject(oldName) : std::nullopt;
  if (object && object->type != ObjectType::userTable && object->type != ObjectType::systemTable)
    throw notSupported("renaming " + object->name + ", which is neither a table nor a column");

  if (object || oldName.owner.empty()) return TableEditor::open(context, oldName).renameTable(newName);
  TableEditor::open(context, {.owner = oldName.database, .name = oldName.owner}).renameColumn(oldName.name, newName);
}

SystemResult runRename(const SystemCall& call) {
  Connection& connection = call.connection;
  connection.session->write(connection.state.database,
                            [&] { renameObject(connection.statementContext(), splitObjectName(call.text(0)), call.text(1)); });
  return std::nullopt;
}

}  // namespace

std::vector<SystemProcedure> renamingProcedures() { return {{"sp_rename", "@objname varchar(255), @newname varchar(255)", runRename}}; }

}  // namespace platform::sqlserver
