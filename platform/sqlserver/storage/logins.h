#pragma once
// Keeps the logins in syslogins of the master database and checks them. Passwords are stored only as salted hashes.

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

bool hasLogins(Sqlite& sqlite);
bool isPasswordOf(Sqlite& sqlite, int loginId, const std::string& password);

// These must run inside a transaction that writes master. A new login cannot log in until it has a password, which may be empty.
void recordLogin(Sqlite& sqlite, int loginId, const std::string& name);
void removeLogin(Sqlite& sqlite, int loginId);

// Throws a ServerError if the password cannot be hashed.
void storePassword(Sqlite& sqlite, int loginId, const std::string& password);

}  // namespace platform::sqlserver
