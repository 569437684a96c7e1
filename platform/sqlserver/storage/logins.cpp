#include "platform/sqlserver/storage/logins.h"

#include <crypt.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/storage/systemtables.h"

namespace platform::sqlserver {
namespace {

// Passwords are hashed with yescrypt. The cost is low, a few milliseconds, because every new connection pays it.
constexpr char hashMethod[] = "$y$";
constexpr int hashCost = 2;

// `setting` gives the method and the salt. An existing hash serves as one.
std::optional<std::string> hashPassword(const std::string& password, const char* setting) {
  // The rest of the password after a zero byte would not count.
  if (password.find('\0') != std::string::npos) return std::nullopt;

  crypt_data workspace{};
  const char* hash = crypt_r(password.c_str(), setting, &workspace);
  if (!hash || hash[0] == '*') return std::nullopt;
  return hash;
}

std::optional<std::string> hashWithNewSalt(const std::string& password) {
  std::array<char, CRYPT_GENSALT_OUTPUT_SIZE> setting;
  if (!crypt_gensalt_rn(hashMethod, hashCost, nullptr, 0, setting.data(), setting.size())) return std::nullopt;
  return hashPassword(password, setting.data());
}

std::optional<AuthenticatedLogin> authenticateFolderOwner(const Server& server) {
  struct stat folder {};
  if (stat(server.folder().c_str(), &folder) != 0 || folder.st_uid != geteuid()) return std::nullopt;

  const passwd* user = getpwuid(geteuid());
  return AuthenticatedLogin{user ? user->pw_name : databaseOwner, administratorLoginId};
}

void storeHash(Sqlite& sqlite, int loginId, const std::string& hash) {
  sqlite.run(std::string("REPLACE INTO _master.") + passwordTable + " VALUES (?, ?)", {loginId, hash});
}

// Returns false if another process has registered its login first, or the password cannot be hashed.
bool registerAdministrator(Sqlite& sqlite, const Login& login) {
  const auto hash = hashWithNewSalt(login.password);
  if (!hash) return false;

  sqlite.run("BEGIN IMMEDIATE");
  const bool isFirst = !hasLogins(sqlite);
  if (isFirst) {
    recordLogin(sqlite, administratorLoginId, login.user);
    storeHash(sqlite, administratorLoginId, *hash);
  }
  sqlite.run("COMMIT");
  return isFirst;
}

std::optional<AuthenticatedLogin> checkPassword(Sqlite& sqlite, const Login& login) {
  PreparedStatement row = sqlite.query("SELECT name, suid FROM _master.syslogins WHERE name = ?", {login.user});
  if (!row.step() || !isPasswordOf(sqlite, int(row.integer(1)), login.password)) return std::nullopt;
  return AuthenticatedLogin{row.text(0), int(row.integer(1))};
}

}  // namespace

bool hasLogins(Sqlite& sqlite) { return sqlite.query("SELECT 1 FROM _master.syslogins").step(); }

bool isPasswordOf(Sqlite& sqlite, int loginId, const std::string& password) {
  PreparedStatement row = sqlite.query(std::string("SELECT hash FROM _master.") + passwordTable + " WHERE suid = ?", {loginId});
  const std::string storedHash = row.step() ? row.text(0) : "";
  return !storedHash.empty() && hashPassword(password, storedHash.c_str()) == storedHash;
}

void recordLogin(Sqlite& sqlite, int loginId, const std::string& name) {
  sqlite.run("INSERT INTO _master.syslogins VALUES (?, ?, NULL, ?)", {loginId, name, masterDatabase});
}

void removeLogin(Sqlite& sqlite, int loginId) {
  for (const std::string table : {"syslogins", passwordTable}) sqlite.run("DELETE FROM _master." + table + " WHERE suid = ?", {loginId});
}

void storePassword(Sqlite& sqlite, int loginId, const std::string& password) {
  const auto hash = hashWithNewSalt(password);
  if (!hash) throw notSupported("so long a password, or one with a zero byte");
  storeHash(sqlite, loginId, *hash);
}

std::optional<AuthenticatedLogin> authenticate(const Server& server, Sqlite& sqlite, const Login& login) {
  const bool isLanguageKnown =
      login.language.empty() || sqlite.query("SELECT 1 FROM _master.syslanguages WHERE name = ?", {login.language}).step();
  if (!isLanguageKnown) return std::nullopt;
  if (login.integrated) return authenticateFolderOwner(server);
  if (login.user.empty()) return std::nullopt;

  if (!hasLogins(sqlite) && registerAdministrator(sqlite, login)) return AuthenticatedLogin{login.user, administratorLoginId};
  return checkPassword(sqlite, login);
}

}  // namespace platform::sqlserver
