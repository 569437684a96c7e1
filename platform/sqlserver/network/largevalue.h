#pragma once
// Writes text and image values to a server on the network.

#include <string_view>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/network/session.h"

namespace platform::sqlserver {

// Implements DbProcess::writeLargeValue. The texts of `place` are UTF-8, and `owner` receives the messages.
Row writeLargeValue(NetworkSession& session, DbProcess* owner, const LargeValuePlace& place, std::string_view bytes);

}  // namespace platform::sqlserver
