#include "platform/sqlserver/execution/session/session.h"

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <filesystem>
#include <iterator>
#include <optional>
#include <ranges>
#include <system_error>
#include <thread>
#include <utility>

#include "platform/sqlserver/execution/schema/foreignkeys.h"
#include "platform/sqlserver/execution/session/sqliteerrors.h"
#include "platform/sqlserver/functions/functions.h"
#include "platform/sqlserver/storage/textorder.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"
#include "platform/window/idletask.h"

namespace platform::sqlserver {
namespace {

// This is SQLite's limit.
constexpr std::size_t maxAttachedDatabases = 10;

// SQLite keeps the old state of changed pages in its log for as long as somebody reads it. Above this size, the rows that a user has not
// read yet are buffered, so that the log can start anew.
constexpr std::int64_t largeLogSize = 16 << 20;
constexpr unsigned logCheckInterval = 30'000;  // milliseconds

std::vector<Session*>& sessionsOfProcess() {
  static std::vector<Session*> sessions;
  return sessions;
}

// The prefix keeps the user's savepoints apart from the one around each statement.
std::string sqlSavepointName(std::string_view name) { return quoteIdentifier("save " + toLowerCase(name)); }

bool isLockConflict(const SqliteFailure& failure) {
  const int primaryCode = failure.code & 0xff;
  return primaryCode == SQLITE_BUSY || primaryCode == SQLITE_LOCKED;
}

}  // namespace

Session::Session(const Server& server)
    : server_(server),
      sqlite_(":memory:"),
      catalog_(sqlite_, [this](std::string_view database) { attach(database); }),
      waitMonitor_(sqlite_),
      writeQueue_(server.folder()) {
  callContext_.catalog = &catalog_;
  registerFunctions(sqlite_, callContext_);
  sqlite3_busy_handler(sqlite_.handle(), onBusy, this);
  attach(masterDatabase);
  sessionsOfProcess().push_back(this);

  [[maybe_unused]] static const bool areLogsChecked = [] {
    addIdleTask(logCheckInterval, [] {
      for (Session* session : sessionsOfProcess()) session->releaseGrownLogs();
    });
    return true;
  }();
}

Session::~Session() {
  outcomes_.settle(0, TransactionOutcome::rolledBack);
  std::erase(sessionsOfProcess(), this);
}

void Session::activate(ConnectionState& connection, const WaitCallback& waitCallback) {
  callContext_.connection = &connection;
  callContext_.pendingError.reset();
  waitMonitor_.start(&waitCallback);
}

void Session::deactivate() {
  callContext_.connection = nullptr;
  waitMonitor_.start(nullptr);
}

// Databases

void Session::attach(std::string_view database) {
  const std::string name = lowerCase(database);
  if (const auto attached = std::ranges::find(attachedDatabases_, name); attached != attachedDatabases_.end()) {
    std::rotate(attachedDatabases_.begin(), attached, attached + 1);
    return;
  }
  const auto requireFile = [&] {
    if (!server_.hasDatabase(name)) throw ServerError(ErrorCode::unknownDatabase, {database, server_.folder().native()});
  };
  requireFile();

  const std::vector<std::string> leastRecentFirst(attachedDatabases_.rbegin(), attachedDatabases_.rend());
  for (const std::string& candidate : leastRecentFirst) {
    if (attachedDatabases_.size() >= maxAttachedDatabases && candidate != masterDatabase) detach(candidate);
  }

  const std::string file = server_.databaseFile(name).native();
  try {
    sortIndexesAgain(server_.attachableName(name), file);
    sqlite_.run("ATTACH ? AS " + quotedSchema(name), {server_.attachableName(name)});
  } catch (const SqliteFailure& failure) {
    if (isLockConflict(failure)) throw;

    // Another process may have dropped the database in the meantime.
    requireFile();
    throw toServerError(failure, /*changedTable=*/nullptr, file);
  }
  sqlite_.run("PRAGMA " + quotedSchema(name) + ".journal_size_limit = " + std::to_string(largeLogSize));
  attachedDatabases_.insert(attachedDatabases_.begin(), name);
}

void Session::detach(std::string_view database) {
  const std::string name = lowerCase(database);
  if (std::ranges::count(attachedDatabases_, name) == 0) return;

  try {
    sqlite_.run("DETACH " + quotedSchema(name));
  } catch (const SqliteFailure&) {
    return;
  }
  std::erase(attachedDatabases_, name);
  catalog_.clearCacheOf(name);
}

// Statements

void Session::prepareToRead() {
  if (!openResults_.empty() && !isInSqliteTransaction()) bufferOutdatedResults();
  if (isRepeatableRead_ && transactionCount_ > 0) {
    beginSqliteTransaction();
    mustKeepSqliteTransaction_ = true;
  }
  catalog_.revalidateCache();
}

// For as long as a result is open, SQLite goes on reading the state in which the databases were when it was opened. To buffer a long result
// takes time and memory, so this happens only if somebody has changed one of them.
void Session::bufferOutdatedResults() {
  const bool isOutdated = std::ranges::any_of(attachedDatabases_, [this](const std::string& database) {
    return isBeingRead(database) && latestVersion(sqlite_, database) != readVersions_[database];
  });
  if (isOutdated) bufferOpenResultsForStatement();
}

void Session::prepareToOpenResult() {
  for (const std::string& database : attachedDatabases_)
    if (!isBeingRead(database)) readVersions_[database] = latestVersion(sqlite_, database);
}

// Outside a transaction, the savepoint is a transaction of its own, and releasing it commits.
void Session::write(const std::string& database, const std::function<void()>& work) {
  attach(database);

  bufferOpenResultsForStatement();
  beginSqliteTransaction();
  waitMonitor_.runUninterrupted("SAVEPOINT statement");
  callContext_.writtenDatabase = lowerCase(database);
  callContext_.possibleOrphans.clear();

  const std::int64_t changesBefore = sqlite3_total_changes64(sqlite_.handle());
  try {
    takeWriteLock(callContext_.writtenDatabase);
    catalog_.revalidateCache();
    work();
    verifyForeignKeys(catalog_, callContext_.writtenDatabase, callContext_.possibleOrphans);
    catalog_.saveCounters();
    if (transactionCount_ == 0) requireFilesInPlace();
    waitMonitor_.runUninterrupted("RELEASE statement");
  } catch (...) {
    undoStatement();
    throw;
  }

  const bool hasChanged = sqlite3_total_changes64(sqlite_.handle()) != changesBefore;
  if (hasBegunSqliteTransaction_ && hasChanged) hasUncommittedChanges_ = true;
  endUnusedSqliteTransaction();
}

void Session::lockForTransaction(const std::string& database) {
  if (transactionCount_ > 0) write(database, [this] { mustKeepSqliteTransaction_ = true; });
}

void Session::restartWrite() {
  waitMonitor_.runUninterrupted("ROLLBACK TO statement");
  callContext_.possibleOrphans.clear();
}

void Session::undoStatement() {
  catalog_.clearCache();

  // After some failures SQLite has already rolled back the whole transaction.
  if (!isInSqliteTransaction()) return endTransactionAfterFailure();
  restartWrite();
  waitMonitor_.runUninterrupted("RELEASE statement");
  endUnusedSqliteTransaction();
}

void Session::bufferOpenResults() {
  ConnectionState* const active = callContext_.connection;
  for (const auto& [rows, connection] : openResults_) {
    callContext_.connection = connection;
    try {
      rows->bufferRemainingRows();
    } catch (const SqliteFailure& failure) {
      // The failure belongs to that query, not to the statement that is about to run.
      rows->failAfterBufferedRows(handleFailure(failure));
    }
  }
  callContext_.connection = active;
}

// A cancel at this point interrupts the query that is being buffered, but it was meant for the statement that is about to run.
void Session::bufferOpenResultsForStatement() {
  bufferOpenResults();
  if (waitMonitor_.wasCancelled()) throw ServerError(ErrorCode::timedOut);
}

// Inside a transaction, the results are not the only ones to need the log.
void Session::releaseGrownLogs() {
  if (waitMonitor_.isCallingBack() || isInSqliteTransaction()) return;

  const bool hasGrownLog = std::ranges::any_of(attachedDatabases_, [&](const std::string& database) {
    std::error_code noLog;
    const std::uintmax_t size = std::filesystem::file_size(server_.databaseFile(database) += "-wal", noLog);
    return !noLog && size > largeLogSize;
  });
  if (hasGrownLog) bufferOpenResults();
}

void Session::runOutsideTransaction(const std::string& statement, const std::function<void()>& work) {
  if (isInSqliteTransaction()) throw notSupported(statement + " in a transaction");

  const int suspendedCount = std::exchange(transactionCount_, 0);
  try {
    work();
  } catch (...) {
    transactionCount_ = suspendedCount;
    throw;
  }
  transactionCount_ = suspendedCount;
}

ServerError Session::handleFailure(const SqliteFailure& failure, const Table* changedTable) {
  // SQLite rolls back the whole transaction when a change is interrupted, or the disk is full.
  if (hasBegunSqliteTransaction_ && !isInSqliteTransaction()) endTransactionAfterFailure();

  if (const auto error = std::exchange(callContext_.pendingError, std::nullopt)) return *error;
  if (waitMonitor_.wasCancelled()) return ServerError(ErrorCode::timedOut);
  if (!isLockConflict(failure)) return toServerError(failure, changedTable, placeOfWriteFailure(failure));

  rollBackSqliteTransaction();
  endTransactionAfterFailure();
  return ServerError(ErrorCode::deadlock, {failure.code == SQLITE_BUSY_SNAPSHOT
                                               ? "Another session has changed the database since this transaction's first query."
                                               : "Another session is writing to the database."});
}

std::string Session::placeOfWriteFailure(const SqliteFailure& failure) {
  const std::string& database = callContext_.writtenDatabase;
  const std::filesystem::path file = server_.databaseFile(database);
  switch (failure.code & 0xff) {
    case SQLITE_READONLY:
      return server_.writeProtectedFile(database).value_or(file);
    case SQLITE_FULL:
      return file;
    default:
      return "";
  }
}

// Transactions

void Session::begin(const std::string& name) {
  if (transactionCount_++ > 0) return;
  transactionName_ = name;
  hasLostChanges_ = false;
  outcomes_.add();
}

void Session::commit() {
  if (transactionCount_ > 1) {
    transactionCount_--;
    return;
  }
  if (isInSqliteTransaction()) {
    requireFilesInPlace();
    const std::vector<std::string> databases = writtenDatabases();
    try {
      waitMonitor_.runUninterrupted("COMMIT");
    } catch (const SqliteFailure& failure) {
      if (databases.size() < 2 || isInSqliteTransaction()) throw;

      // SQLite commits the databases one after the other, and does not say how far it has come.
      outcomes_.settle(0, TransactionOutcome::unknown);
      endTransactionAfterFailure();
      throw ServerError(ErrorCode::partlyCommitted, {join(", ", databases), toServerError(failure, /*changedTable=*/nullptr).text});
    }
  }
  endTransaction(TransactionOutcome::committed);
}

void Session::rollback(const std::string& name) {
  const auto latestFirst = std::views::reverse(savepoints_);
  if (const auto savepoint = std::ranges::find(latestFirst, toLowerCase(name), &Savepoint::name); savepoint != latestFirst.end()) {
    bufferOpenResults();
    if (isInSqliteTransaction()) waitMonitor_.runUninterrupted("ROLLBACK TO " + sqlSavepointName(name));
    catalog_.clearCache();
    hasUncommittedChanges_ = savepoint->followsChanges;

    // The savepoint itself stays, and those behind it are gone.
    savepoints_.erase(savepoint.base(), savepoints_.end());
    outcomes_.settle(savepoints_.size(), TransactionOutcome::rolledBack);
    outcomes_.add();
    endUnusedSqliteTransaction();
    return;
  }
  if (!name.empty() && !sameName(name, transactionName_)) throw ServerError(ErrorCode::unknownSavepoint, {name});

  rollBackSqliteTransaction();
  endTransaction(TransactionOutcome::rolledBack);
}

void Session::rollbackForCaller(const std::string& name) {
  const bool hadChanges = hasUncommittedChanges_;
  rollback(name);
  if (hadChanges && transactionCount_ == 0) hasLostChanges_ = true;
}

void Session::setSavepoint(const std::string& name) {
  if (transactionCount_ == 0) throw notSupported("save transaction without a transaction");

  bufferOpenResults();
  if (isInSqliteTransaction()) waitMonitor_.runUninterrupted("SAVEPOINT " + sqlSavepointName(name));
  savepoints_.push_back({toLowerCase(name), hasUncommittedChanges_});
  outcomes_.add();
}

// Does nothing outside a transaction of the client. The savepoints that the client has set so far precede all changes.
void Session::beginSqliteTransaction() {
  if (transactionCount_ == 0 || isInSqliteTransaction()) return;
  waitMonitor_.runUninterrupted("BEGIN");
  hasBegunSqliteTransaction_ = true;
  for (const Savepoint& savepoint : savepoints_) waitMonitor_.runUninterrupted("SAVEPOINT " + sqlSavepointName(savepoint.name));
}

// A transaction that has changed nothing must not keep other writers waiting until the client ends it.
void Session::endUnusedSqliteTransaction() {
  if (!hasBegunSqliteTransaction_ || hasUncommittedChanges_ || mustKeepSqliteTransaction_) return;
  waitMonitor_.runUninterrupted("COMMIT");
  hasBegunSqliteTransaction_ = false;
}

void Session::rollBackSqliteTransaction() {
  bufferOpenResults();
  if (isInSqliteTransaction()) waitMonitor_.runUninterrupted("ROLLBACK");
  catalog_.clearCache();
}

void Session::endTransaction(TransactionOutcome outcome) {
  outcomes_.settle(0, outcome);
  transactionCount_ = 0;
  savepoints_.clear();
  hasBegunSqliteTransaction_ = false;
  hasUncommittedChanges_ = false;
  mustKeepSqliteTransaction_ = false;
}

void Session::endTransactionAfterFailure() {
  if (hasUncommittedChanges_) hasLostChanges_ = true;
  endTransaction(TransactionOutcome::rolledBack);
  catalog_.clearCache();
}

// Locks

bool Session::isBeingRead(const std::string& database) const {
  return sqlite3_txn_state(sqlite_.handle(), schemaName(database).c_str()) != SQLITE_TXN_NONE;
}

bool Session::holdsWriteLock(const std::string& database) const {
  return sqlite3_txn_state(sqlite_.handle(), schemaName(database).c_str()) == SQLITE_TXN_WRITE;
}

// The lock is taken before the statement reads anything, so that what it reads cannot be out of date. A DELETE of no rows takes it for
// this one database, whereas BEGIN IMMEDIATE would lock all attached ones.
void Session::takeWriteLock(const std::string& database) {
  if (holdsWriteLock(database)) return;

  writeQueue_.beginWait(database);
  try {
    if (!writeQueue_.mayTry() && !waitForWriteLock()) throw SqliteFailure{SQLITE_BUSY, "database is locked"};
    sqlite_.run("DELETE FROM " + quotedSchema(database) + "." + counterTable + " WHERE 0");
  } catch (...) {
    writeQueue_.endWait();
    throw;
  }
  writeQueue_.endWait();
}

// A query is locked out only for the moment in which another process opens or closes the database.
int Session::onBusy(void* session, int attempt) {
  constexpr std::chrono::milliseconds readRetryInterval(10);
  constexpr int maxReadAttempts = 1000;

  Session& self = *static_cast<Session*>(session);
  if (self.writeQueue_.isWaiting()) return self.waitForWriteLock() ? 1 : 0;
  if (attempt >= maxReadAttempts || !self.waitMonitor_.shouldContinue()) return 0;
  std::this_thread::sleep_for(readRetryInterval);
  return 1;
}

bool Session::waitForWriteLock() {
  // Another session of this process runs on the same thread, so it cannot release its lock while this one waits.
  for (const Session* other : sessionsOfProcess()) {
    if (other != this && other->server_.folder() == server_.folder() && other->holdsWriteLock(callContext_.writtenDatabase)) return false;
  }

  do {
    if (!waitMonitor_.shouldContinue() || !writeQueue_.sleep()) return false;
  } while (!writeQueue_.mayTry());
  return true;
}

std::vector<std::string> Session::writtenDatabases() const {
  std::vector<std::string> written;
  std::ranges::copy_if(attachedDatabases_, std::back_inserter(written), [this](const auto& database) { return holdsWriteLock(database); });
  return written;
}

// SQLite goes on writing to a file that has been deleted or replaced, and the changes would be lost without an error.
void Session::requireFilesInPlace() {
  for (const std::string& database : writtenDatabases()) {
    int hasMoved = 0;
    sqlite3_file_control(sqlite_.handle(), schemaName(database).c_str(), SQLITE_FCNTL_HAS_MOVED, &hasMoved);
    if (hasMoved) throw ServerError(ErrorCode::databaseFileMoved, {database});
  }
}

}  // namespace platform::sqlserver
