#include "platform/sqlserver/storage/server.h"

#include <crypt.h>
#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/paths.h"
#include "platform/sqlserver/functions/functions.h"
#include "platform/sqlserver/storage/catalog.h"
#include "platform/sqlserver/syntax/lexer.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

namespace fs = std::filesystem;

fs::path dataFolder() {
  const auto variable = [](const char* name) { return fs::path(getenv(name) ? getenv(name) : ""); };
  if (!variable("VANTILE_DATA").empty()) return variable("VANTILE_DATA");
  if (!variable("XDG_DATA_HOME").empty()) return variable("XDG_DATA_HOME") / "vantile";
  return variable("HOME") / ".local/share/vantile";
}

bool isLocal(std::string_view name) { return name.empty() || sameName(name, "(local)"); }
bool isPlainName(std::string_view name) {
  return std::all_of(name.begin(), name.end(), [](unsigned char c) { return (c < 128 && isalnum(c)) || c == '-' || c == '_'; });
}

std::string hashOf(const std::string& password, const char* setting) {
  crypt_data data{};
  const char* hash = crypt_r(password.c_str(), setting, &data);
  return hash && hash[0] != '*' ? hash : "";
}

std::optional<std::string> newHash(const std::string& password) {
  constexpr int cost = 2;  // some milliseconds: every connection pays them
  char setting[CRYPT_GENSALT_OUTPUT_SIZE];
  if (!crypt_gensalt_rn("$y$", cost, nullptr, 0, setting, sizeof setting)) return {};
  std::string hash = hashOf(password, setting);
  return hash.empty() ? std::nullopt : std::optional(std::move(hash));
}

std::optional<AuthenticatedLogin> admitOwner(const Server& server) {
  struct stat folder {};
  if (stat(server.folder().c_str(), &folder) != 0 || folder.st_uid != geteuid()) return {};
  const passwd* user = getpwuid(geteuid());
  return AuthenticatedLogin{user ? user->pw_name : "dbo", 1};
}

// The first login of a new server is its administrator.
std::optional<AuthenticatedLogin> admitFirst(Sqlite& sqlite, const Login& login) {
  const auto hash = newHash(login.password);
  if (!hash) return {};
  sqlite.run("INSERT INTO _master.syslogins VALUES (1, ?, NULL, 'master')", {login.user});
  sqlite.run("INSERT INTO _master.\".password\" VALUES (1, ?)", {*hash});
  return AuthenticatedLogin{login.user, 1};
}

}  // namespace

fs::path Server::folderOf(std::string_view name) {
  std::error_code error;
  const fs::path folder = name.find('/') != std::string_view::npos ? toPath(name) : dataFolder() / (isLocal(name) ? "local" : toPath(name));
  return fs::absolute(folder, error);
}

std::optional<Server> Server::find(std::string_view name) {
  const bool isFolder = name.find('/') != std::string_view::npos;
  if (!isLocal(name) && !isFolder && !isPlainName(name)) return {};
  Server server;
  server.name_ = isLocal(name) ? "(local)" : CodePage::active().toUtf8(name);
  server.folder_ = folderOf(name);
  std::error_code error;
  if (isLocal(name)) {
    fs::create_directories(server.folder_.parent_path(), error);
    mkdir(server.folder_.c_str(), 0700);
  }
  if (!fs::is_directory(server.folder_, error)) return {};
  if (!server.has("master") && !server.create("master") && !server.has("master")) return {};
  return server;
}

fs::path Server::file(std::string_view database) const { return folder_ / (lowerCase(database) + ".db"); }

bool Server::has(std::string_view database) const {
  std::error_code error;
  return fs::is_regular_file(file(database), error);
}

bool Server::create(std::string_view database) const {
  // Built beside its place and moved there when it is whole, so that nobody ever sees half of it.
  std::string unfinished = (folder_ / "new-XXXXXX").string();
  const int handle = mkstemp(unfinished.data());  // mode 0600
  if (handle < 0) return false;
  bool made = false;
  try {
    Sqlite sqlite(unfinished);
    registerCollation(sqlite);
    sqlite.run("PRAGMA synchronous = OFF");  // once at the end is enough
    sqlite.run("BEGIN");
    createSystemTables(sqlite, sameName(database, "master"));
    sqlite.run("COMMIT");
    sqlite.run("PRAGMA journal_mode = WAL");
    made = true;
  } catch (const SqliteFailure&) {}
  made = made && fsync(handle) == 0 && link(unfinished.c_str(), file(database).c_str()) == 0;  // a name that is taken stays as it is
  close(handle);
  unlink(unfinished.c_str());
  return made;
}

bool Server::remove(std::string_view database) const {
  try {
    Sqlite sqlite(file(database).string());
    // Only the last one who has the file open can leave this mode.
    PreparedStatement mode = sqlite.compile("PRAGMA journal_mode = DELETE");
    if (!mode.step() || mode.text(0) != "delete") return false;
  } catch (const SqliteFailure&) {
    return false;
  }
  std::error_code error;
  return fs::remove(file(database), error);
}

std::optional<AuthenticatedLogin> authenticate(const Server& server, Sqlite& sqlite, const Login& login) {
  if (!login.language.empty() && !sqlite.query("SELECT 1 FROM _master.syslanguages WHERE name = ?", {login.language}).step()) return {};
  if (login.integrated) return admitOwner(server);
  if (login.user.empty()) return {};

  const auto known = [&] { return sqlite.query("SELECT 1 FROM _master.syslogins", {}).step(); };
  if (!known()) {
    sqlite.run("BEGIN IMMEDIATE");
    const bool isFirst = !known();
    const auto first = isFirst ? admitFirst(sqlite, login) : std::nullopt;
    sqlite.run("COMMIT");
    if (isFirst) return first;
  }
  PreparedStatement found = sqlite.query(
      "SELECT l.suid, l.name, p.hash FROM _master.syslogins l JOIN _master.\".password\" p ON p.suid = l.suid WHERE l.name = ?",
      {login.user});
  if (!found.step()) return {};
  const std::string hash = found.text(2);
  if (hash.empty() || hashOf(login.password, hash.c_str()) != hash) return {};
  return AuthenticatedLogin{found.text(1), int(found.integer(0))};
}

}  // namespace platform::sqlserver
