#pragma once
// Runs GRANT, REVOKE and SETUSER. storage/rights.h decides what the rows that they write allow. The functions throw a ServerError or
// SqliteFailure if the statement fails, and have then changed nothing.

#include "platform/sqlserver/execution/session/connection.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

// REVOKE writes a row too, so that it overrides what the grantee's group or "public" has been granted.
void executeDefinition(Connection& connection, const ChangePrivileges& statement);

// Lets the administrator act as a user of the current database, until the next SETUSER or USE.
void executeDefinition(Connection& connection, const SetUser& statement);

}  // namespace platform::sqlserver
