#pragma once
// A session is one SQLite connection with the databases attached to it, and one transaction. Every login opens a session; connections
// that join it share both.
//
// BEGIN TRANSACTION only counts. SQLite's own transaction starts with the first change, so that the queries before it still see what other
// sessions commit, and others can write.

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/execution/session/dataversion.h"
#include "platform/sqlserver/execution/session/resultset.h"
#include "platform/sqlserver/execution/session/waitmonitor.h"
#include "platform/sqlserver/execution/session/writequeue.h"
#include "platform/sqlserver/functions/context.h"
#include "platform/sqlserver/storage/catalog.h"
#include "platform/sqlserver/storage/server.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/support/transactionoutcome.h"

namespace platform::sqlserver {

class Session {
 public:
  explicit Session(const Server& server);
  Session(const Session&) = delete;
  ~Session();

  const Server& server() const { return server_; }
  Sqlite& sqlite() { return sqlite_; }
  Catalog& catalog() { return catalog_; }
  WaitMonitor& waitMonitor() { return waitMonitor_; }
  const CallContext& callContext() const { return callContext_; }

  // Makes a connection the one on whose behalf SQLite works. `deactivate` must be called before that connection is destroyed.
  void activate(ConnectionState& connection, const WaitCallback& waitCallback);
  void deactivate();

  // Throws a ServerError if there is no such database. SQLite limits their number, so the least recently used one may be detached.
  void attach(std::string_view database);

  // Does nothing if the transaction or an open result still needs the database.
  void detach(std::string_view database);

  // Call this before a query is translated. The query then sees what everybody has committed so far, unless a transaction holds on to an
  // earlier state.
  void prepareToRead();

  // Call this immediately before a query runs whose result is going to be passed to `addOpenResult`.
  void prepareToOpenResult();

  // Runs `work`, which changes `database`, as one statement: if it throws, all its changes are undone and earlier ones stay.
  void write(const std::string& database, const std::function<void()>& work);

  // Keeps other sessions from changing `database` until the transaction ends. Does nothing outside a transaction.
  void lockForTransaction(const std::string& database);

  // Inside `write`, undoes what `work` has changed so far.
  void restartWrite();

  // Runs `work`, whose effect on files no rollback could undo, as if no transaction were open. An open transaction that has not changed
  // anything yet stays open. If it has, this throws ErrorCode::notSupported, which names `statement`.
  void runOutsideTransaction(const std::string& statement, const std::function<void()>& work);

  // `commit` and `rollback` need an open transaction. Only the outermost commit takes effect. The name for `rollback` is empty, or that
  // of the outermost transaction, or that of a savepoint.
  void begin(const std::string& name);
  void commit();
  void rollback(const std::string& name);

  // Does the same for a procedure that undoes the transaction of its caller, who has not asked for it: the changes count as lost.
  void rollbackForCaller(const std::string& name);
  void setSavepoint(const std::string& name);

  int transactionCount() const { return transactionCount_; }

  // Returns the outcome of the changes that are made now, which is set when they are committed or rolled back, also to a savepoint.
  // Returns null outside a transaction.
  std::shared_ptr<const TransactionOutcome> outcome() const { return outcomes_.current(); }

  // True if a failure or a procedure has rolled back a transaction that contained changes, and no transaction has been begun since.
  bool hasLostChanges() const { return hasLostChanges_; }

  // With repeatable reads, a transaction sees the data as they were at its first query.
  void setRepeatableRead(bool isRepeatable) { isRepeatableRead_ = isRepeatable; }

  // The session must know the results that are being read, because it buffers their rows before it writes or rolls back, and before a
  // query if others have changed a database since. `connection` is the one that reads the result.
  void addOpenResult(ResultSet& result, ConnectionState& connection) { openResults_.push_back({&result, &connection}); }
  void removeOpenResult(const ResultSet& result) {
    std::erase_if(openResults_, [&](const OpenResult& open) { return open.rows == &result; });
  }

  // Returns the error to report for a failure of SQLite. The failure may have ended the transaction, which this function takes note of.
  // `changedTable` serves to name a violated index.
  ServerError handleFailure(const SqliteFailure& failure, const Table* changedTable = nullptr);

 private:
  struct OpenResult {
    ResultSet* rows;
    ConnectionState* connection;
  };

  struct Savepoint {
    std::string name;  // in lower case
    bool followsChanges;
  };

  // Returns the file that is write-protected or whose disk is full, as a message names it, or "" for other failures.
  std::string placeOfWriteFailure(const SqliteFailure& failure);

  static int onBusy(void* session, int attempt);
  bool waitForWriteLock();
  bool holdsWriteLock(const std::string& database) const;
  void takeWriteLock(const std::string& database);
  void requireFilesInPlace();
  std::vector<std::string> writtenDatabases() const;

  bool isInSqliteTransaction() const { return sqlite3_get_autocommit(sqlite_.handle()) == 0; }
  void beginSqliteTransaction();
  void endUnusedSqliteTransaction();
  void rollBackSqliteTransaction();
  void bufferOpenResults();
  void bufferOpenResultsForStatement();
  bool isBeingRead(const std::string& database) const;
  void bufferOutdatedResults();
  void releaseGrownLogs();
  void undoStatement();
  void endTransaction(TransactionOutcome outcome);
  void endTransactionAfterFailure();

  Server server_;
  CallContext callContext_;
  Sqlite sqlite_;
  Catalog catalog_;
  WaitMonitor waitMonitor_;
  WriteQueue writeQueue_;

  // In lower case. The most recently used database comes first.
  std::vector<std::string> attachedDatabases_;

  std::vector<OpenResult> openResults_;

  // The versions that the databases had when SQLite began to read them for the open results, or earlier ones.
  std::map<std::string, DataVersion> readVersions_;

  bool isRepeatableRead_ = false;

  int transactionCount_ = 0;
  std::string transactionName_;
  std::vector<Savepoint> savepoints_;
  TransactionOutcomes outcomes_;
  bool hasBegunSqliteTransaction_ = false;
  bool hasUncommittedChanges_ = false;

  // True if the client wants the lock or the snapshot of a transaction that has changed nothing.
  bool mustKeepSqliteTransaction_ = false;

  bool hasLostChanges_ = false;
};

}  // namespace platform::sqlserver
