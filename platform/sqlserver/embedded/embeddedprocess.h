#pragma once
// Connections to the embedded server, which runs inside the client's own process.

#include <memory>
#include <string_view>

#include "platform/sqlserver/dblib.h"

namespace platform::sqlserver {

// Logs in to the server whose folder `server` names; see Server::find. Returns null after reporting the reason to the handlers.
std::unique_ptr<DbProcess> openEmbeddedServer(const Login& login, std::string_view server);

}  // namespace platform::sqlserver
