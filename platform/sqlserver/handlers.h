#pragma once
// Delivers messages and errors to the handlers that setMessageHandler and setErrorHandler have installed. `text` is in the active code
// page, and `process` is null during a login.

#include <string_view>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/errors.h"

namespace platform::sqlserver {

void reportServerMessage(DbProcess* process, int number, int state, int severity, std::string_view text);
void reportLibraryError(DbProcess* process, int severity, int number, std::string_view text);

// Delivers `error` to the handler that its number belongs to.
void reportError(DbProcess* process, const ServerError& error);

}  // namespace platform::sqlserver
