#pragma once
// Connections to SQL Server on the network, through the DB-Library of FreeTDS.

#include <memory>
#include <string_view>

#include "platform/sqlserver/dblib.h"

namespace platform::sqlserver {

// Logs in to `server`, which is an entry of freetds.conf or a host, as in "host", "host:port" or "host\instance". Returns null after
// reporting the reason to the handlers.
std::unique_ptr<DbProcess> openNetworkServer(const Login& login, std::string_view server);

}  // namespace platform::sqlserver
