#include "platform/sqlserver/storage/server.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <system_error>

#include "platform/files/paths.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/storage/systemtables.h"
#include "platform/sqlserver/values/names.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view localServerName = "(local)";

fs::path pathFromEnvironment(const char* variable) {
  const char* value = std::getenv(variable);
  return value ? value : "";
}

fs::path dataFolder() {
  if (fs::path folder = pathFromEnvironment("VANTILE_DATA"); !folder.empty()) return folder;
  if (fs::path folder = pathFromEnvironment("XDG_DATA_HOME"); !folder.empty()) return folder / "vantile";
  return pathFromEnvironment("HOME") / ".local/share/vantile";
}

bool isLocalServer(std::string_view name) { return name.empty() || sameName(name, localServerName); }
bool isFolderPath(std::string_view name) { return name.find('/') != std::string_view::npos; }

bool isPlainServerName(std::string_view name) {
  return std::ranges::all_of(name, [](unsigned char c) { return (isascii(c) && std::isalnum(c)) || c == '-' || c == '_'; });
}

bool initializeDatabaseFile(const std::string& path, const std::string& database) {
  try {
    Sqlite file(path);

    // The caller flushes the file once, at the end.
    file.run("PRAGMA synchronous = OFF");
    file.run("BEGIN");
    createSystemTables(file, database);
    file.run("COMMIT");
    file.run("PRAGMA journal_mode = WAL");
    return true;
  } catch (const SqliteFailure&) {
    return false;
  }
}

// SQLite lets a file leave WAL mode only if no other connection has it open.
bool isOpenElsewhere(const fs::path& path) {
  try {
    Sqlite file(path.string());
    PreparedStatement mode = file.query("PRAGMA journal_mode = DELETE");
    return !mode.step() || mode.text(0) != "delete";
  } catch (const SqliteFailure&) {
    return true;
  }
}

}  // namespace

std::optional<Server> Server::find(std::string_view name) {
  if (!isLocalServer(name) && !isFolderPath(name) && !isPlainServerName(name)) return std::nullopt;

  Server server;
  server.name_ = isLocalServer(name) ? std::string(localServerName) : CodePage::active().toUtf8(name);
  server.folder_ = folderOf(name);

  std::error_code ignored;
  if (isLocalServer(name)) {
    fs::create_directories(server.folder_.parent_path(), ignored);
    mkdir(server.folder_.c_str(), S_IRWXU);
  }
  if (!fs::is_directory(server.folder_, ignored)) return std::nullopt;

  // Another process may create master at the same time, so only the outcome counts.
  if (!server.hasDatabase(masterDatabase)) server.createDatabase(masterDatabase);
  if (!server.hasDatabase(masterDatabase)) return std::nullopt;
  return server;
}

bool Server::isEmbedded(std::string_view name) {
  std::error_code ignored;
  return isLocalServer(name) || isFolderPath(name) || (isPlainServerName(name) && fs::is_directory(folderOf(name), ignored));
}

fs::path Server::folderOf(std::string_view name) {
  std::error_code ignored;
  if (isFolderPath(name)) return fs::absolute(toPath(name), ignored);
  return fs::absolute(dataFolder() / (isLocalServer(name) ? "local" : toPath(name)), ignored);
}

fs::path Server::databaseFile(std::string_view database) const { return folder_ / (lowerCase(database) + ".db"); }

bool Server::hasDatabase(std::string_view database) const {
  if (database.empty() || database.find_first_of("./") != std::string_view::npos) return false;

  std::error_code ignored;
  return fs::is_regular_file(databaseFile(database), ignored);
}

// The file is built under a temporary name, so that no other process sees it half finished. Only its owner can read it, as mkstemp
// arranges. Unlike a rename, the final `link` fails if the name is taken.
bool Server::createDatabase(const std::string& database) const {
  std::string temporary = (folder_ / "new-XXXXXX").string();
  const int descriptor = mkstemp(temporary.data());
  if (descriptor < 0) return false;

  const bool isCreated =
      initializeDatabaseFile(temporary, database) && fsync(descriptor) == 0 && link(temporary.c_str(), databaseFile(database).c_str()) == 0;
  close(descriptor);
  unlink(temporary.c_str());
  return isCreated;
}

bool Server::removeDatabase(std::string_view database) const {
  std::error_code ignored;
  return !isOpenElsewhere(databaseFile(database)) && fs::remove(databaseFile(database), ignored);
}

}  // namespace platform::sqlserver
