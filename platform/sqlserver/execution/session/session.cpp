#include "platform/sqlserver/execution/session/session.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <thread>
#include <utility>

#include "platform/sqlserver/execution/schema/foreignkeys.h"
#include "platform/sqlserver/execution/session/sqliteerrors.h"
#include "platform/sqlserver/functions/functions.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

// This is SQLite's limit.
constexpr std::size_t maxAttachedDatabases = 10;

// How long a statement waits for a writer in another process, and how often it tries again.
constexpr std::chrono::seconds lockTimeout(10);
constexpr std::chrono::milliseconds lockRetryInterval(20);

std::vector<const Session*>& sessionsOfProcess() {
  static std::vector<const Session*> sessions;
  return sessions;
}

// The prefix keeps the user's savepoints apart from the one around each statement.
std::string sqlSavepointName(std::string_view name) { return quoteIdentifier("save " + lowerCase(name)); }

bool isLockConflict(const SqliteFailure& failure) {
  const int primaryCode = failure.code & 0xff;
  return primaryCode == SQLITE_BUSY || primaryCode == SQLITE_LOCKED;
}

}  // namespace

Session::Session(const Server& server)
    : server_(server),
      sqlite_(":memory:"),
      catalog_(sqlite_, [this](std::string_view database) { attach(database); }),
      waitMonitor_(sqlite_) {
  callContext_.catalog = &catalog_;
  registerFunctions(sqlite_, callContext_);
  sqlite3_busy_handler(sqlite_.handle(), onBusy, this);
  attach(masterDatabase);
  sessionsOfProcess().push_back(this);
}

Session::~Session() { std::erase(sessionsOfProcess(), this); }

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
  if (!server_.hasDatabase(name)) throw ServerError(ErrorCode::unknownDatabase, {database});

  const std::vector<std::string> leastRecentFirst(attachedDatabases_.rbegin(), attachedDatabases_.rend());
  for (const std::string& candidate : leastRecentFirst) {
    if (attachedDatabases_.size() >= maxAttachedDatabases && candidate != masterDatabase) detach(candidate);
  }

  sqlite_.run("ATTACH ? AS " + quotedSchema(name), {server_.databaseFile(name).string()});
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
  if (isRepeatableRead_) beginSqliteTransaction();
  catalog_.revalidateCache();
}

// Outside a transaction, the savepoint is a transaction of its own, and releasing it commits.
void Session::write(const std::string& database, const std::function<void()>& work) {
  attach(database);

  // A cancel at this point interrupts the query that is being buffered, but it was meant for this statement.
  bufferOpenResults();
  if (waitMonitor_.wasCancelled()) throw ServerError(ErrorCode::timedOut);

  beginSqliteTransaction();
  waitMonitor_.runUninterrupted("SAVEPOINT statement");
  callContext_.writtenDatabase = lowerCase(database);
  callContext_.possibleOrphans.clear();

  try {
    takeWriteLock(callContext_.writtenDatabase);
    catalog_.revalidateCache();
    work();
    verifyForeignKeys(catalog_, callContext_.writtenDatabase, callContext_.possibleOrphans);
    catalog_.saveCounters();
    waitMonitor_.runUninterrupted("RELEASE statement");
  } catch (...) {
    undoStatement();
    throw;
  }
  hasUncommittedChanges_ = hasBegunSqliteTransaction_;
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
}

void Session::bufferOpenResults() {
  for (ResultSet* result : openResults_) {
    try {
      result->bufferRemainingRows();
    } catch (const SqliteFailure& failure) {
      // The failure belongs to that query, not to the statement that is about to run.
      result->failAfterBufferedRows(handleFailure(failure));
    }
  }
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
  if (!isLockConflict(failure)) return toServerError(failure, changedTable);

  rollBackSqliteTransaction();
  endTransactionAfterFailure();
  return ServerError(ErrorCode::deadlock);
}

// Transactions

void Session::begin(const std::string& name) {
  if (transactionCount_++ > 0) return;
  transactionName_ = name;
  hasLostChanges_ = false;
}

void Session::commit() {
  if (transactionCount_ > 1) {
    transactionCount_--;
    return;
  }
  if (isInSqliteTransaction()) waitMonitor_.runUninterrupted("COMMIT");
  endTransaction();
}

void Session::rollback(const std::string& name) {
  if (std::ranges::count(savepoints_, lowerCase(name)) > 0) {
    bufferOpenResults();
    waitMonitor_.runUninterrupted("ROLLBACK TO " + sqlSavepointName(name));
    catalog_.clearCache();
    return;
  }
  if (!name.empty() && !sameName(name, transactionName_)) throw ServerError(ErrorCode::unknownSavepoint, {name});

  rollBackSqliteTransaction();
  endTransaction();
}

void Session::rollbackForCaller(const std::string& name) {
  const bool hadChanges = hasUncommittedChanges_;
  rollback(name);
  if (hadChanges && transactionCount_ == 0) hasLostChanges_ = true;
}

void Session::setSavepoint(const std::string& name, const std::string& currentDatabase) {
  if (transactionCount_ == 0) throw notSupported("save transaction without a transaction");

  bufferOpenResults();
  beginSqliteTransaction();
  takeWriteLock(currentDatabase);
  waitMonitor_.runUninterrupted("SAVEPOINT " + sqlSavepointName(name));
  savepoints_.push_back(lowerCase(name));
}

// Does nothing outside a transaction of the client.
void Session::beginSqliteTransaction() {
  if (transactionCount_ == 0 || isInSqliteTransaction()) return;
  waitMonitor_.runUninterrupted("BEGIN");
  hasBegunSqliteTransaction_ = true;
}

void Session::rollBackSqliteTransaction() {
  bufferOpenResults();
  if (isInSqliteTransaction()) waitMonitor_.runUninterrupted("ROLLBACK");
  catalog_.clearCache();
}

void Session::endTransaction() {
  transactionCount_ = 0;
  savepoints_.clear();
  hasBegunSqliteTransaction_ = false;
  hasUncommittedChanges_ = false;
}

void Session::endTransactionAfterFailure() {
  if (hasUncommittedChanges_) hasLostChanges_ = true;
  endTransaction();
  catalog_.clearCache();
}

// Locks

bool Session::holdsWriteLock(const std::string& database) const {
  return sqlite3_txn_state(sqlite_.handle(), schemaName(database).c_str()) == SQLITE_TXN_WRITE;
}

// The lock is taken before the statement reads anything, so that what it reads cannot be out of date. A DELETE of no rows takes it for
// this one database, whereas BEGIN IMMEDIATE would lock all attached ones.
void Session::takeWriteLock(const std::string& database) {
  if (!holdsWriteLock(database)) sqlite_.run("DELETE FROM " + quotedSchema(database) + "." + counterTable + " WHERE 0");
}

int Session::onBusy(void* session, int attempt) { return static_cast<Session*>(session)->shouldRetryLock(attempt) ? 1 : 0; }

bool Session::shouldRetryLock(int attempt) {
  // Another session of this process runs on the same thread, so it cannot release its lock while this one waits.
  for (const Session* other : sessionsOfProcess()) {
    if (other != this && other->server_.folder() == server_.folder() && other->holdsWriteLock(callContext_.writtenDatabase)) return false;
  }

  if (attempt * lockRetryInterval >= lockTimeout || !waitMonitor_.shouldContinue()) return false;
  std::this_thread::sleep_for(lockRetryInterval);
  return true;
}

}  // namespace platform::sqlserver
