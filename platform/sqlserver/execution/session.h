#pragma once
// A session: one handle of SQLite with the databases it uses, and one transaction. Connections that have joined it share both.

#include <functional>
#include <string>
#include <vector>

#include "platform/sqlserver/execution/resultset.h"
#include "platform/sqlserver/functions/functions.h"
#include "platform/sqlserver/storage/server.h"

namespace platform::sqlserver {

class Session {
 public:
  explicit Session(const Server& server);
  ~Session();
  Session(const Session&) = delete;

  const Server& server() const { return server_; }
  Sqlite& sqlite() { return sqlite_; }
  Catalog& catalog() { return catalog_; }
  CallContext& running() { return running_; }

  void attach(std::string_view database);  // throws 911
  void release(std::string_view database);

  // Runs a change as a whole: what fails leaves nothing behind. Throws 1205 when another session writes.
  void write(const std::string& database, const std::function<void()>& work);
  void undoSoFar();  // inside `work`: begins it anew
  void prepareRead();

  // Runs `work`, whose effect on files no rollback could undo, as if no transaction were open. An open transaction that has not changed
  // anything yet stays open. If it has, this throws error 40000, which names `statement`.
  void runOutsideTransaction(const std::string& statement, const std::function<void()>& work);

  void begin(const std::string& name);
  void commit();                           // throws 3902
  void rollback(const std::string& name);  // throws 3903 and 6401
  void save(const std::string& name, const std::string& database);
  int transactions() const { return transactions_; }

  enum class Isolation { readCommitted, repeatable } isolation = Isolation::readCommitted;

  // Results that are not read to their end: a change reads them into memory first.
  void addWaiting(ResultSet* rows) { waiting_.push_back(rows); }
  void removeWaiting(ResultSet* rows) { std::erase(waiting_, rows); }

  ServerError errorOf(const SqliteFailure& failure, const Table* table = nullptr);
  void setWait(const std::function<bool()>* wait);  // of the connection whose statement runs

 private:
  static int busy(void* session, int count);
  static int progress(void* session);
  bool goesOn();  // asks the caller ten times a second
  bool isWritten(const std::string& database) const;
  bool inTransaction() const { return sqlite3_get_autocommit(sqlite_.handle()) == 0; }
  void lock(const std::string& database);
  void keepWaiting();
  void undo();
  void forgetTransaction();

  Server server_;
  CallContext running_;
  Sqlite sqlite_;
  Catalog catalog_;
  std::vector<std::string> attached_;  // the one used last in front
  std::vector<ResultSet*> waiting_;
  int transactions_ = 0;
  std::string name_{};  // of the outermost transaction
  std::vector<std::string> savepoints_;
  const std::function<bool()>* wait_ = nullptr;
  std::int64_t asked_ = 0;  // milliseconds
  bool timedOut_ = false;
};

}  // namespace platform::sqlserver
