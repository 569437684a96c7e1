#include "platform/sqlserver/execution/session/dataversion.h"

#include <algorithm>

#include "platform/sqlserver/storage/table.h"

namespace platform::sqlserver {
namespace {

// SQLite maps the index of the log in regions of this size.
constexpr int indexRegionSize = 32768;

sqlite3_file* findFile(Sqlite& sqlite, const std::string& database, int fileControl) {
  sqlite3_file* file = nullptr;
  sqlite3_file_control(sqlite.handle(), schemaName(database).c_str(), fileControl, &file);
  return file && file->pMethods ? file : nullptr;
}

}  // namespace

// The index begins with a description of the log up to its last commit, as SQLite documents it: with a counter, the number of frames and
// their checksum. All processes share this memory, and each commit writes the description anew.
DataVersion latestVersion(Sqlite& sqlite, const std::string& database) {
  DataVersion version{};
  if (!findFile(sqlite, database, SQLITE_FCNTL_JOURNAL_POINTER)) return version;

  sqlite3_file* const file = findFile(sqlite, database, SQLITE_FCNTL_FILE_POINTER);
  if (!file || file->pMethods->iVersion < 2 || !file->pMethods->xShmMap) return version;

  void volatile* index = nullptr;
  file->pMethods->xShmMap(file, 0, indexRegionSize, /*bExtend=*/0, &index);
  if (index) std::copy_n(static_cast<const volatile unsigned char*>(index), version.size(), version.begin());
  return version;
}

}  // namespace platform::sqlserver
