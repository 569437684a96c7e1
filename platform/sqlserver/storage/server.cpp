#include "platform/sqlserver/storage/server.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdlib>
#include <system_error>

#include "platform/files/homefolder.h"
#include "platform/files/paths.h"
#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/storage/systemtables.h"
#include "platform/sqlserver/values/names.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view localServerName = "(local)";
constexpr const char* databaseExtension = ".db";

fs::path pathFromEnvironment(const char* variable) {
  const char* value = std::getenv(variable);
  return value ? value : "";
}

fs::path dataFolder() {
  if (fs::path folder = pathFromEnvironment("VANTILE_DATA"); !folder.empty()) return folder;
  if (fs::path folder = pathFromEnvironment("XDG_DATA_HOME"); !folder.empty()) return folder / "vantile";
  return homeFolder() / ".local/share/vantile";
}

bool isLocalServer(std::string_view name) { return name.empty() || sameName(name, localServerName); }
bool isFolderPath(std::string_view name) { return name.find('/') != std::string_view::npos; }

bool isPlainServerName(std::string_view name) {
  return std::ranges::all_of(name, [](unsigned char c) { return (isascii(c) && std::isalnum(c)) || c == '-' || c == '_'; });
}

// Any other name would lead out of the server's folder, or to a file that is no database.
bool isDatabaseName(std::string_view name) { return !name.empty() && name.find_first_of("./") == std::string_view::npos; }

std::string systemErrorText() { return std::generic_category().message(errno); }

// The log and its index, which SQLite shares between all processes that use the database.
constexpr const char* filesBesideDatabase[] = {"-wal", "-shm"};

bool isWriteProtected(const std::string& file) { return access(file.c_str(), W_OK) != 0 && errno != ENOENT; }

ServerError cannotBeCreated(const fs::path& path, std::string_view cause) {
  return ServerError(ErrorCode::engineFailure, {path.native() + " cannot be created: " + std::string(cause)});
}

// SQLite finds the log or journal of a database by the name of its file. It would add the changes of a removed database to a new one.
void requireNoLeftoverLog(const fs::path& file) {
  for (const char* ending : {"-wal", "-journal"}) {
    const std::string log = file.native() + ending;
    std::error_code ignored;
    if (!fs::exists(log, ignored)) continue;
    throw cannotBeCreated(file, log + " is left from a removed database of this name. Restore that database, or remove this file too.");
  }
}

void initializeDatabaseFile(const std::string& path, const std::string& database) {
  Sqlite file(path);

  // The caller flushes the file once, at the end.
  file.run("PRAGMA synchronous = OFF");
  file.run("BEGIN");
  createSystemTables(file, database);
  file.run("COMMIT");
  file.run("PRAGMA journal_mode = WAL");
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
    if (mkdir(server.folder_.c_str(), S_IRWXU) != 0 && errno != EEXIST) throw cannotBeCreated(server.folder_, systemErrorText());
  }
  if (!fs::is_directory(server.folder_, ignored)) return std::nullopt;

  try {
    if (!server.hasDatabase(masterDatabase)) server.createDatabase(masterDatabase);
  } catch (const ServerError&) {
    // Another process may have created master at the same time, so only the outcome counts.
    if (!server.hasDatabase(masterDatabase)) throw;
  }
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

fs::path Server::databaseFile(std::string_view database) const { return folder_ / (lowerCase(database) + databaseExtension); }

// To read a database, SQLite writes files beside it, which a read-only medium does not allow. The option "immutable" does without them.
// It also ignores the write-ahead log, so a database whose log still contains changes is not opened in this way.
std::string Server::attachableName(std::string_view database) const {
  const std::string file = databaseFile(database).native();
  const bool isOnReadOnlyMedium = access(file.c_str(), W_OK) != 0 && errno == EROFS;
  if (!isOnReadOnlyMedium || fs::exists(file + "-wal")) return file;

  std::string uri = "file:";
  for (const char c : file) {
    if (c == '%')
      uri += "%25";
    else if (c == '?')
      uri += "%3f";
    else if (c == '#')
      uri += "%23";
    else
      uri += c;
  }
  return uri + "?immutable=1";
}

std::vector<std::string> Server::databases() const {
  std::vector<std::string> names;
  std::error_code error;
  for (fs::directory_iterator file(folder_, error); !error && file != fs::directory_iterator(); file.increment(error)) {
    const fs::path path = file->path();
    const std::string name = path.stem().native();
    if (path.extension() != databaseExtension || !isDatabaseName(name) || databaseFile(name) != path) continue;

    const fs::file_status status = file->status(error);
    if (!fs::status_known(status)) break;
    if (fs::is_regular_file(status)) names.push_back(name);
  }
  if (error) throw ServerError(ErrorCode::engineFailure, {folder_.native() + " cannot be listed: " + error.message()});

  std::ranges::sort(names);
  return names;
}

bool Server::hasDatabase(std::string_view database) const {
  if (!isDatabaseName(database)) return false;

  std::error_code ignored;
  return fs::is_regular_file(databaseFile(database), ignored);
}

// The file is built under a temporary name, so that no other process sees it half finished. Only its owner can read it, as mkstemp
// arranges. Unlike a rename, the final `link` fails if the name is taken.
void Server::createDatabase(const std::string& database) const {
  const fs::path file = databaseFile(database);
  requireNoLeftoverLog(file);

  std::string temporary = (folder_ / "new-XXXXXX").string();
  const int descriptor = mkstemp(temporary.data());
  if (descriptor < 0) throw cannotBeCreated(file, systemErrorText());

  std::string failure;
  try {
    initializeDatabaseFile(temporary, database);
    if (fsync(descriptor) != 0 || link(temporary.c_str(), file.c_str()) != 0) failure = systemErrorText();
  } catch (const SqliteFailure& sqliteFailure) {
    failure = sqliteFailure.text;
  }
  close(descriptor);
  unlink(temporary.c_str());
  if (!failure.empty()) throw cannotBeCreated(file, failure);
}

std::optional<fs::path> Server::writeProtectedFile(std::string_view database) const {
  const std::string file = databaseFile(database).native();
  if (isWriteProtected(file)) return file;
  for (const char* ending : filesBesideDatabase) {
    if (isWriteProtected(file + ending)) return file + ending;
  }
  return std::nullopt;
}

bool Server::removeDatabase(std::string_view database) const {
  if (const auto file = writeProtectedFile(database))
    throw ServerError(ErrorCode::engineFailure, {file->native() + " is write-protected, so the database cannot be dropped."});

  std::error_code ignored;
  return !isOpenElsewhere(databaseFile(database)) && fs::remove(databaseFile(database), ignored);
}

}  // namespace platform::sqlserver
