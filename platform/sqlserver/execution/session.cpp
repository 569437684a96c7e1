#include "platform/sqlserver/execution/session.h"

#include <unistd.h>

#include <chrono>

#include "platform/sqlserver/execution/ddl.h"
#include "platform/sqlserver/syntax/lexer.h"

namespace platform::sqlserver {
namespace {

constexpr std::size_t mostAttached = 10;
constexpr int patience = 10000, pause = 20;  // milliseconds

std::vector<Session*>& sessions() {
  static std::vector<Session*> all;
  return all;
}

std::int64_t milliseconds() {
  return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

std::string savepoint(std::string_view name) { return quoteIdentifier("save " + lowerCase(name)); }

// "UNIQUE constraint failed: part.no, part.name"
std::vector<std::string> columnsIn(std::string_view text) {
  std::vector<std::string> columns;
  text.remove_prefix(std::min(text.find(": "), text.size() - 2) + 2);
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(", "), text.size());
    const std::string_view column = text.substr(0, end);
    columns.emplace_back(column.substr(column.rfind('.') + 1));
    text.remove_prefix(std::min(end + 2, text.size()));
  }
  return columns;
}

}  // namespace

Session::Session(const Server& server)
    : server_(server), sqlite_(":memory:"), catalog_(sqlite_, [this](std::string_view database) { attach(database); }) {
  running_.catalog = &catalog_;
  registerFunctions(sqlite_, running_);
  sqlite3_busy_handler(sqlite_.handle(), busy, this);
  attach("master");
  sessions().push_back(this);
}

Session::~Session() { std::erase(sessions(), this); }

void Session::attach(std::string_view database) {
  const std::string name = lowerCase(database);
  const auto known = std::find(attached_.begin(), attached_.end(), name);
  if (known != attached_.end()) {
    std::rotate(attached_.begin(), known, known + 1);
    return;
  }
  if (name.empty() || name.find_first_of("./") != std::string::npos || !server_.has(name)) throw ServerError(911, {database});
  for (std::size_t i = attached_.size(); i-- > 0 && attached_.size() >= mostAttached;) {
    if (attached_[i] != "master") release(std::string(attached_[i]));
  }
  sqlite_.run("ATTACH ? AS " + schemaOf(name), {server_.file(name).string()});
  attached_.insert(attached_.begin(), name);
}

void Session::release(std::string_view database) {
  const std::string name = lowerCase(database);
  if (std::find(attached_.begin(), attached_.end(), name) == attached_.end()) return;
  try {
    sqlite_.run("DETACH " + schemaOf(name));
  } catch (const SqliteFailure&) {
    return;  // a transaction or a result still needs it
  }
  std::erase(attached_, name);
  catalog_.forget(name);
}

// Changes

void Session::write(const std::string& database, const std::function<void()>& work) {
  attach(database);
  keepWaiting();
  if (transactions_ > 0 && !inTransaction()) sqlite_.run("BEGIN");
  sqlite_.run("SAVEPOINT statement");
  running_.writes = lowerCase(database);
  running_.orphans.clear();
  try {
    lock(running_.writes);
    catalog_.refresh();
    work();
    checkReferences(catalog_, running_.writes, running_.orphans);
    catalog_.saveCounters();
    sqlite_.run("RELEASE statement");
  } catch (...) {
    undo();
    throw;
  }
}

void Session::undoSoFar() {
  sqlite_.run("ROLLBACK TO statement");
  running_.error.reset();
  running_.orphans.clear();
}

void Session::undo() {
  catalog_.forget();
  running_.orphans.clear();
  if (!inTransaction()) return forgetTransaction();  // SQLite has rolled it back: the disk is full, for example
  sqlite_.run("ROLLBACK TO statement");
  sqlite_.run("RELEASE statement");
}

// Takes the right to write before anything is read, so that what was read cannot be out of date.
void Session::lock(const std::string& database) {
  if (sqlite3_txn_state(sqlite_.handle(), ("_" + database).c_str()) == SQLITE_TXN_WRITE) return;
  sqlite_.run("DELETE FROM " + schemaOf(database) + ".\".counter\" WHERE 0");
}

void Session::keepWaiting() {
  for (ResultSet* rows : waiting_) {
    try {
      rows->keep();
    } catch (const SqliteFailure& failure) {
      rows->failLater(errorOf(failure));  // the failure is that of its query, not of the statement that is to run now
    }
  }
}

void Session::prepareRead() {
  if (transactions_ > 0 && isolation == Isolation::repeatable && !inTransaction()) sqlite_.run("BEGIN");
}

// Transactions

void Session::runOutsideTransaction(const std::string& statement, const std::function<void()>& work) {
  if (inTransaction()) throw ServerError(40000, {statement + " in a transaction"});

  const int suspended = std::exchange(transactions_, 0);
  try {
    work();
  } catch (...) {
    transactions_ = suspended;
    throw;
  }
  transactions_ = suspended;
}

void Session::begin(const std::string& name) {
  if (transactions_++ == 0) name_ = name;
}

void Session::commit() {
  if (transactions_ == 0) throw ServerError(3902);
  if (transactions_ == 1 && inTransaction()) sqlite_.run("COMMIT");
  if (--transactions_ == 0) savepoints_.clear();
}

void Session::rollback(const std::string& name) {
  if (transactions_ == 0) throw ServerError(3903);
  keepWaiting();
  const bool isSavepoint = std::find(savepoints_.begin(), savepoints_.end(), lowerCase(name)) != savepoints_.end();
  if (isSavepoint) {
    sqlite_.run("ROLLBACK TO " + savepoint(name));
    catalog_.forget();
    return;
  }
  if (!name.empty() && !sameName(name, name_)) throw ServerError(6401, {name});
  if (inTransaction()) sqlite_.run("ROLLBACK");
  forgetTransaction();
}

void Session::forgetTransaction() {
  transactions_ = 0;
  savepoints_.clear();
  catalog_.forget();
}

void Session::save(const std::string& name, const std::string& database) {
  if (transactions_ == 0) throw ServerError(40000, {"save transaction without a transaction"});
  keepWaiting();
  if (!inTransaction()) sqlite_.run("BEGIN");
  lock(lowerCase(database));
  sqlite_.run("SAVEPOINT " + savepoint(name));
  savepoints_.push_back(lowerCase(name));
}

// Waiting for others

bool Session::isWritten(const std::string& database) const {
  return sqlite3_txn_state(sqlite_.handle(), ("_" + database).c_str()) == SQLITE_TXN_WRITE;
}

int Session::busy(void* pointer, int count) {
  auto& session = *static_cast<Session*>(pointer);
  for (const Session* other : sessions()) {
    // Its thread is this one and cannot go on while this one waits.
    const bool sameServer = other != &session && other->server_.folder() == session.server_.folder();
    if (sameServer && other->isWritten(session.running_.writes)) return 0;
  }
  if (count >= patience / pause || !session.goesOn()) return 0;
  usleep(pause * 1000);
  return 1;
}

void Session::setWait(const std::function<bool()>* wait) {
  wait_ = wait && *wait ? wait : nullptr;
  timedOut_ = false;
  asked_ = milliseconds();
  constexpr int steps = 5000;  // of SQLite's machine: far less than a tenth of a second
  sqlite3_progress_handler(sqlite_.handle(), wait_ ? steps : 0, progress, this);
}

int Session::progress(void* session) { return !static_cast<Session*>(session)->goesOn(); }

bool Session::goesOn() {
  const std::int64_t now = milliseconds();
  if (!wait_ || now - asked_ < 100) return true;
  asked_ = now;
  timedOut_ = !(*wait_)();
  return !timedOut_;
}

ServerError Session::errorOf(const SqliteFailure& failure, const Table* table) {
  if (auto error = std::exchange(running_.error, {})) return *error;
  if (timedOut_) return ServerError(10024);
  const int kind = failure.code & 0xff;
  if (kind == SQLITE_BUSY || kind == SQLITE_LOCKED) {
    if (inTransaction()) {
      keepWaiting();
      sqlite_.run("ROLLBACK");
    }
    forgetTransaction();
    return ServerError(1205);
  }
  if (failure.text == "integer overflow") return ServerError(8115, {"int"});
  if (kind != SQLITE_CONSTRAINT) return ServerError(50000, {failure.text});
  const auto columns = columnsIn(failure.text);
  if (failure.code == SQLITE_CONSTRAINT_NOTNULL) return ServerError(515, {columns.back()});
  for (const Index& index : table ? table->indexes : std::vector<Index>()) {
    const bool same = std::equal(index.columns.begin(), index.columns.end(), columns.begin(), columns.end(), sameName);
    if (same && (index.status & uniqueIndex)) return ServerError(index.isConstraint() ? 2627 : 2601, {index.name, table->name});
  }
  return ServerError(50000, {failure.text});
}

}  // namespace platform::sqlserver
