#pragma once
// Runs CREATE DATABASE, DROP DATABASE and USE. The files in the server's folder decide which databases exist; master's sysdatabases
// follows them. All functions throw a ServerError or SqliteFailure if the statement fails.

#include "platform/sqlserver/execution/session/connection.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

void executeDefinition(Connection& connection, const CreateDatabase& statement);
void executeDefinition(Connection& connection, const DropDatabases& statement);
void useDatabase(Connection& connection, const UseDatabase& statement);

}  // namespace platform::sqlserver
