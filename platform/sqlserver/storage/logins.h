#pragma once
// Checks a login against syslogins in the master database, which stores passwords only as salted hashes.

#include <optional>
#include <string>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/storage/server.h"
#include "platform/sqlserver/storage/sqlite.h"

namespace platform::sqlserver {

struct AuthenticatedLogin {
  std::string name;
  int id;  // syslogins.suid
};

// Returns nullopt if the login is refused. A server without logins accepts the first one and makes it its administrator.
// The texts of `login` are UTF-8, and `sqlite` must have the server's master database attached.
std::optional<AuthenticatedLogin> authenticate(const Server& server, Sqlite& sqlite, const Login& login);

}  // namespace platform::sqlserver
