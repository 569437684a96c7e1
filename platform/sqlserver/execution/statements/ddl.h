#pragma once
// Runs the statements that create, alter and drop tables and indexes. A statement that fails throws a ServerError or SqliteFailure and
// leaves nothing behind, except that each object of a DROP is dropped on its own.

#include "platform/sqlserver/execution/session/connection.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

void executeDefinition(Connection& connection, const CreateTable& statement);
void executeDefinition(Connection& connection, const AddToTable& statement);
void executeDefinition(Connection& connection, const DropConstraints& statement);
void executeDefinition(Connection& connection, const DropTables& statement);
void executeDefinition(Connection& connection, const CreateIndex& statement);
void executeDefinition(Connection& connection, const DropIndexes& statement);

}  // namespace platform::sqlserver
