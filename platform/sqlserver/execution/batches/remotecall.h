#pragma once
// A remote procedure call runs as a batch of one EXEC whose arguments are values, so no part of it is ever parsed as SQL. Its status and
// outputs arrive in variables of that batch.

#include <optional>
#include <span>
#include <string_view>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/execution/session/connection.h"
#include "platform/sqlserver/syntax/ast.h"
#include "platform/sqlserver/translation/translate.h"

namespace platform::sqlserver {

// `procedure` is UTF-8. Throws a ServerError if it is no name, or if the text of a date or decimal is malformed.
Program remoteCallBatch(std::string_view procedure, std::span<const CallArgument> arguments);

// Both return nullopt unless the connection's batch is a remote call whose procedure has returned. The query has one row, with a column
// for each output argument; there is no query if the call has no such argument.
std::optional<int> remoteCallStatus(const Connection& connection);
std::optional<QueryTranslation> remoteCallOutputs(const Connection& connection);

}  // namespace platform::sqlserver
