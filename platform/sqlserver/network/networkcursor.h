#pragma once
// Cursors of a server on the network.

#include <memory>
#include <string>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/network/session.h"

namespace platform::sqlserver {

// Implements DbProcess::openCursor. `select` is UTF-8, and `owner` receives the messages.
std::unique_ptr<ServerCursor> openNetworkCursor(const std::shared_ptr<NetworkSession>& session, DbProcess* owner, const std::string& select,
                                                const CursorOptions& options);

}  // namespace platform::sqlserver
