#pragma once
// Carries out the SET statement.

#include "platform/sqlserver/execution/session/connection.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

// Under SET NOEXEC ON only SET NOEXEC itself has an effect, unless SET FMTONLY is on as well.
void applyOption(Connection& connection, const SetOption& statement);

}  // namespace platform::sqlserver
