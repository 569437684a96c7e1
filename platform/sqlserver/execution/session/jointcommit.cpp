#include "platform/sqlserver/execution/session/jointcommit.h"

#include <array>
#include <vector>

#include "platform/sqlserver/storage/systemtables.h"
#include "platform/sqlserver/storage/table.h"

namespace platform::sqlserver {
namespace {

// The layout of a write-ahead log, as SQLite documents it: a header, and then frames, each of which has a header and a page.
constexpr int logHeaderSize = 32;
constexpr unsigned logSignature = 0x377f0682;  // the lowest bit tells the byte order of the checksums
constexpr int pageSizeOffset = 8;
constexpr int logSaltOffset = 16;
constexpr int frameHeaderSize = 24;
constexpr int frameSaltOffset = 8;
using Salt = std::array<unsigned char, 8>;

void requireSuccess(int code) {
  if (code != SQLITE_OK) throw SqliteFailure{code, sqlite3_errstr(code)};
}

Salt readSalt(sqlite3_file& log, std::int64_t offset) {
  Salt salt{};
  requireSuccess(log.pMethods->xRead(&log, salt.data(), int(salt.size()), offset));
  return salt;
}

unsigned readNumber(sqlite3_file& log, std::int64_t offset) {
  std::array<unsigned char, 4> bytes{};
  requireSuccess(log.pMethods->xRead(&log, bytes.data(), int(bytes.size()), offset));
  unsigned number = 0;
  for (const unsigned char byte : bytes) number = number << 8 | byte;
  return number;
}

}  // namespace

void writeChangesToLogs(Sqlite& sqlite) { requireSuccess(sqlite3_db_cacheflush(sqlite.handle())); }

// While a transaction is open, SQLite holds back the first page of each database, so the commit writes one more frame. The log may be
// longer than what is in use, since SQLite begins anew at its start. Then its last frame has an older salt than its header, and its space
// is free. Otherwise an empty frame is appended, which SQLite overwrites and which ends the log for whoever reads it.
void prepareLogForCommit(Sqlite& sqlite, const std::string& database) {
  sqlite3_file* log = nullptr;
  requireSuccess(sqlite3_file_control(sqlite.handle(), schemaName(database).c_str(), SQLITE_FCNTL_JOURNAL_POINTER, &log));
  sqlite3_int64 size = 0;
  requireSuccess(log->pMethods->xFileSize(log, &size));

  // A database that another program has taken out of WAL mode has its changes in place already.
  if (size < logHeaderSize || (readNumber(*log, 0) & ~1U) != logSignature) return;

  const int frameSize = frameHeaderSize + int(readNumber(*log, pageSizeOffset));
  const std::int64_t frameCount = (size - logHeaderSize) / frameSize;
  const std::int64_t end = logHeaderSize + frameCount * frameSize;
  const bool isLastFrameInUse = frameCount > 0 && readSalt(*log, end - frameSize + frameSaltOffset) == readSalt(*log, logSaltOffset);
  if (isLastFrameInUse) {
    const std::vector<char> emptyFrame(frameSize);
    requireSuccess(log->pMethods->xWrite(log, emptyFrame.data(), frameSize, end));
  }
  requireSuccess(log->pMethods->xSync(log, SQLITE_SYNC_NORMAL));
}

void markTransaction(Sqlite& sqlite, const std::string& database, std::int64_t mark) {
  sqlite.run("REPLACE INTO " + quotedSchema(database) + "." + counterTable + " VALUES (?,?,0)", {transactionMarkId, mark});
}

bool hasCommittedMark(Sqlite& sqlite, const std::string& database, std::int64_t mark) {
  PreparedStatement stored =
      sqlite.query("SELECT value FROM " + quotedSchema(database) + "." + counterTable + " WHERE id = ?", {transactionMarkId});
  return stored.step() && stored.integer(0) == mark;
}

}  // namespace platform::sqlserver
