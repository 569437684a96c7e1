#pragma once
// Runs CREATE and DROP of procedures and views. Their source text is stored in syscomments, and their parameters or columns in syscolumns;
// the catalog parses the text when the object is first used. A statement that fails throws a ServerError or SqliteFailure and leaves
// nothing behind, except that each object of a DROP is dropped on its own.

#include "platform/sqlserver/execution/session/connection.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

// The tables that the procedure names need not exist until it runs.
void executeDefinition(Connection& connection, const CreateProcedure& statement);
void executeDefinition(Connection& connection, const DropProcedures& statement);

void executeDefinition(Connection& connection, const CreateView& statement);
void executeDefinition(Connection& connection, const DropViews& statement);

}  // namespace platform::sqlserver
