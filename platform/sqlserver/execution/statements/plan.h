#pragma once
// The plan that SET SHOWPLAN sends before each statement. It is SQLite's query plan, with the names that the user knows.

#include <string>
#include <vector>

#include "platform/sqlserver/execution/session/connection.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

// Returns one line for each step, indented below the step that it serves. Only statements that read or change rows have a plan. Throws
// the ServerError that translating the statement meets.
std::vector<std::string> planOf(Connection& connection, const Statement& statement);

}  // namespace platform::sqlserver
