#include "hostapi/database/transaction.h"

#include <algorithm>
#include <cstddef>
#include <limits>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/database/driver.h"
#include "hostapi/database/sqltext.h"
#include "hostapi/text.h"

namespace vm {
namespace {

// Whether newer servers refuse one of the statements of `sql` within a transaction.
bool changesServer(std::string_view sql) {
  constexpr std::string_view statements[] = {"alter database", "alter fulltext", "backup", "create database", "create fulltext",
                                             "drop database",  "drop fulltext",  "kill",   "reconfigure",     "restore"};

  // After these, the words name a right that is given to a user, and no statement.
  constexpr std::string_view beforeRights[] = {"grant", "deny", "revoke", "for", ","};

  const std::vector<std::string_view> tokens = tokensOf(sql);
  for (std::size_t i = 0; i < tokens.size(); i++) {
    const std::size_t offset = tokens[i].data() - sql.data();
    const auto beginsHere = [&](std::string_view statement) { return isKeywordAt(sql, offset, statement); };
    const auto isPrevious = [&](std::string_view word) { return i > 0 && equalsIgnoringAsciiCase(tokens[i - 1], word); };
    if (std::ranges::any_of(statements, beginsHere) && std::ranges::none_of(beforeRights, isPrevious)) return true;
  }
  return false;
}

// Whether `sql` is a single SET statement that decides whether the server runs statements or only checks or explains them. In a transaction
// it would also keep the COMMIT from running.
bool onlySwitchesExecution(std::string_view sql) {
  constexpr std::string_view options[] = {"fmtonly", "noexec", "parseonly", "showplan", "showplan_all", "showplan_text", "showplan_xml"};
  const std::vector<std::string_view> tokens = tokensOf(sql);
  return tokens.size() == 3 && equalsIgnoringAsciiCase(tokens[0], "set") &&
         std::ranges::any_of(options, [&](std::string_view option) { return equalsIgnoringAsciiCase(tokens[1], option); });
}

}  // namespace

Transaction::Transaction(Settings settings) : settings_(std::move(settings)) {
  block_.dbms = settings_.dbms;
  block_.serverName = settings_.serverName;
  block_.logId = settings_.logId;
  block_.logPass = settings_.logPass;
  block_.database = settings_.database;
  block_.userName = settings_.userId;
  block_.lock = settings_.lock;
  block_.dbParm = settings_.dbParm;
}

Transaction::~Transaction() { disconnect(); }

// ---- Requests and their outcome ----

bool Transaction::call(DbOperation operation) {
  block_.operation = operation;
  if (block_.routine) {
    block_.routine(&block_);
  } else {
    fail(dbFailed, "There is no connection to a database.");
  }

  // A statement may have ended the transaction, and so may the server after an error.
  if (inTransaction_ && block_.hasLostChanges) mustFailCommit_ = true;
  if (block_.openTransactions == 0) inTransaction_ = false;
  if (!inTransaction_) changes_ = Changes::none;
  return block_.returnCode == dbSuccess;
}

void Transaction::callKeepingFailure(DbOperation operation) {
  const int code = returnCode();
  std::string text = message();
  call(operation);
  if (code != dbSuccess) fail(code, std::move(text));
}

DbArgument Transaction::request(DbOperation operation) {
  call(operation);
  return block_.result;
}

void Transaction::callDriver(DbTransaction& block) const {
  const DbRoutine routine = block_.routine ? block_.routine : dbInterface(settings_.dbms).value_or(nullptr);
  if (routine) routine(&block);
}

bool Transaction::succeed() {
  block_.returnCode = dbSuccess;
  block_.sqlCode = dbSqlSuccess;
  block_.messageText.clear();
  return true;
}

bool Transaction::reportNoMoreRows() {
  block_.returnCode = dbNoMoreRows;
  block_.sqlCode = dbSqlNotFound;
  return false;
}

void Transaction::fail(int code, std::string text) {
  block_.returnCode = code;
  block_.sqlCode = dbSqlError;
  block_.messageText = std::move(text);
}

// ---- The connection ----

bool Transaction::openConnection() {
  if (!settings_.asks) return call(DbOperation::connect) && call(DbOperation::prepareSession);

  const DbPainterConnect wanted{.serverName = block_.serverName, .logId = block_.logId, .logPass = block_.logPass, .caption = "Database"};
  return call(dbrequest::interactiveConnect, &wanted);
}

bool Transaction::connect() {
  if (connected()) return succeed();

  const auto routine = dbInterface(settings_.dbms);
  if (!routine) {
    fail(dbFailed, "Database interface " + settings_.dbms + " is not available.");
    return false;
  }
  block_.routine = *routine;
  capabilities_.clear();
  failedCommit_.reset();
  block_.noCatalog = false;

  if (openConnection() && call(DbOperation::findUserName)) {
    lookForAttributeTables();
    return true;
  }
  callKeepingFailure(DbOperation::disconnect);
  return false;
}

void Transaction::disconnect() {
  if (!connected()) return;

  cancel();
  if (settings_.commitOnDisconnect) {
    commit();
  } else {
    rollback();
  }
  callKeepingFailure(DbOperation::disconnect);
  inTransaction_ = false;
}

bool Transaction::changeSettings(std::string_view dbParm) {
  const DbParm changes = DbParm::parse(dbParm);
  if (!call(dbrequest::applyDbParm, &changes)) return false;

  DbParm all = DbParm::parse(settings_.dbParm);
  for (const DbParm::Entry& entry : changes.entries()) all.set(entry.key, entry.text);
  settings_.dbParm = block_.dbParm = all.text();
  capabilities_.clear();
  if (changes.find("KQCatalogOwner")) {
    block_.noCatalog = false;
    lookForAttributeTables();
  }
  return true;
}

std::unique_ptr<Transaction> Transaction::sibling() {
  if (!connected()) return nullptr;

  // The sibling's statements belong to the transaction that is open here, so it must not begin one of its own.
  Settings settings = settings_;
  settings.autoCommit = true;

  settings.asks = false;

  // It begins in the database that is current here, with the isolation level of the session.
  settings.database.clear();
  settings.lock.clear();

  auto sibling = std::make_unique<Transaction>(std::move(settings));
  sibling->block_.routine = block_.routine;
  sibling->block_.joinWith = &block_;
  const bool joined = sibling->openConnection();
  sibling->block_.joinWith = nullptr;
  if (!joined) {
    fail(sibling->returnCode(), sibling->message());
    return nullptr;
  }

  // The server need not be asked again for what is known here.
  sibling->block_.database = block_.database;
  sibling->block_.userName = block_.userName;
  sibling->block_.noCatalog = block_.noCatalog;
  return sibling;
}

// ---- Transactions ----

bool Transaction::begin() {
  if (inTransaction_) return succeed();
  inTransaction_ = call(DbOperation::begin);
  if (inTransaction_) failedCommit_.reset();
  return inTransaction_;
}

void Transaction::adoptOpenTransaction() {
  if (block_.openTransactions > 0) inTransaction_ = true;
}

bool Transaction::beginUnlessAutoCommit() { return settings_.autoCommit || begin(); }

bool Transaction::commit() {
  if (!connected()) {
    fail(dbFailed, "There is no connection to a database, so nothing was saved.");
    return false;
  }
  if (!inTransaction_ && failedCommit_) {
    fail(failedCommit_->code, failedCommit_->text);
    return false;
  }

  const bool isCommitted = commitOpenTransaction();
  if (!isCommitted && !inTransaction_) failedCommit_ = {returnCode(), message()};
  return isCommitted;
}

bool Transaction::commitOpenTransaction() {
  if (!mustFailCommit_) {
    // A request that loses the changes itself, as on a full disk, reports its own cause and must not fail the next commit too.
    const bool isCommitted = endTransaction(DbOperation::commit);
    if (!mustFailCommit_ || !isCommitted) {
      mustFailCommit_ = false;
      return isCommitted;
    }
  }

  // The changes made since the failure are undone too, so that no part of the work is stored without the rest.
  rollback();
  fail(dbFailed, "The transaction has been rolled back after an earlier failure. None of its changes were saved.");
  return false;
}

bool Transaction::rollback() {
  const bool hasEnded = endTransaction(DbOperation::rollback);
  failedCommit_.reset();

  // If the transaction is still open, a later commit must not store what the caller has given up.
  mustFailCommit_ = inTransaction_;
  if (hasEnded) return true;

  // The request also fails if the server has already rolled the transaction back, which is all that the caller wanted.
  return !inTransaction_ && succeed();
}

void Transaction::keepChanges() {
  if (hasChanges()) changes_ = Changes::keptByCaller;
}

void Transaction::releaseLocks(bool failsCommit) {
  if (!inTransaction_ || changes_ == Changes::keptByCaller) return;

  const int code = returnCode();
  std::string text = message();
  if (rollback() && failsCommit) mustFailCommit_ = true;
  fail(code, std::move(text));
}

// Each name is used once, because the work can include that of others who set a savepoint. With autoCommit, a statement of the caller may
// have begun the transaction.
Transaction::Savepoint Transaction::setSavepoint() {
  Savepoint savepoint;
  if (!inTransaction_ && !outcome()) return savepoint;

  savepoint.name = "vm_savepoint_" + std::to_string(++savepointCount_);
  savepoint.changes = changes_;
  run("save transaction " + savepoint.name);
  savepoint.outcome = outcome();
  if (inTransaction_) changes_ = savepoint.changes;
  return savepoint;
}

void Transaction::rollbackTo(const Savepoint& savepoint) {
  if (!inTransaction_ && !outcome()) return;

  const int code = returnCode();
  std::string text = message();
  const bool isSameTransaction = savepoint.outcome && *savepoint.outcome == platform::TransactionOutcome::open;
  if (!isSameTransaction) {
    const bool hadFailed = mustFailCommit_;
    rollback();
    mustFailCommit_ = hadFailed;
  } else if (run("rollback transaction " + savepoint.name)) {
    changes_ = savepoint.changes;
  } else {
    mustFailCommit_ = true;
  }
  fail(code, std::move(text));
}

// A count of -1 is unknown.
void Transaction::noteChanges(long rowsAffected) {
  if (rowsAffected != 0 && changes_ == Changes::none) changes_ = Changes::made;
}

bool Transaction::endTransaction(DbOperation commitOrRollback) {
  if (!inTransaction_) return succeed();

  // Statements may have begun nested transactions, and each needs its own commit. With autoCommit the others are not ours to end.
  int openTransactions = std::numeric_limits<int>::max();
  do {
    if (!call(commitOrRollback)) return false;
    if (block_.openTransactions >= openTransactions) {
      fail(dbFailed, "The transaction is still open, because an option such as NOEXEC or SHOWPLAN_TEXT keeps the server from ending it.");
      return false;
    }
    openTransactions = block_.openTransactions;
  } while (openTransactions > 0 && !settings_.autoCommit);

  inTransaction_ = false;
  changes_ = Changes::none;
  return true;
}

// ---- Statements ----

bool Transaction::prepare(std::string sql) { return storeStatement(std::move(sql), DbOperation::execute); }

bool Transaction::prepareToDescribe(std::string sql) { return storeStatement(std::move(sql), DbOperation::executeOrDescribe); }

bool Transaction::prepareProc(std::string call, int resultSet) {
  setArguments(block_, dbrequest::executeToResultSet, resultSet);
  return storeStatement(std::move(call), DbOperation::executeToResultSet);
}

bool Transaction::storeStatement(std::string sql, DbOperation sendOperation) {
  statementState_ = sql.empty() ? StatementState::none : StatementState::prepared;
  sendOperation_ = sendOperation;
  block_.argText = std::move(sql);
  block_.description = nullptr;
  rowsAffected_.reset();
  return succeed();
}

// A statement is sent at most once, even if it has failed, so that no change is ever applied twice.
bool Transaction::sendStatement() {
  if (statementState_ != StatementState::prepared) return statementState_ != StatementState::failed;
  statementState_ = StatementState::failed;

  if (sendOperation_ == DbOperation::executeOrDescribe) {
    setArguments(block_, dbrequest::executeOrDescribe, /*runs=*/false);
  } else {
    const bool needsNoTransaction = !inTransaction_ && (onlySwitchesExecution(block_.argText) ||
                                                        (changesServer(block_.argText) && capability(DbOperation::isVersion7OrLater)));
    if (!needsNoTransaction && !beginUnlessAutoCommit()) return false;
  }
  if (!call(sendOperation_)) return false;

  statementState_ = StatementState::sent;
  return true;
}

bool Transaction::describe() {
  if (!sendStatement()) return false;
  if (statementState_ == StatementState::none) return succeed();

  const bool keepsResultPending = sendOperation_ != DbOperation::executeOrDescribe;
  return call(dbrequest::describeColumns, keepsResultPending);
}

std::vector<DbColumnInfo>& Transaction::columns() {
  if (block_.description) return *block_.description;

  static thread_local std::vector<DbColumnInfo> noColumns;
  noColumns.clear();
  return noColumns;
}

bool Transaction::execute() {
  if (!sendStatement()) return false;
  if (statementState_ == StatementState::none) return succeed();
  if (!block_.description && !describe()) return false;
  return call(DbOperation::bindColumns);
}

bool Transaction::readRow(DbOperation fetchOperation) {
  if (call(fetchOperation) || returnCode() == dbValueConverted) return true;

  // The driver keeps the remaining rows after a value that it cannot convert. They would block every later request, even a rollback.
  const bool hasFailed = returnCode() != dbNoMoreRows && returnCode() != dbNoMoreResults;
  if (hasFailed) {
    statementState_ = StatementState::failed;
    callKeepingFailure(DbOperation::cancel);
  }
  return false;
}

bool Transaction::fetch() {
  if (statementState_ != StatementState::sent) return reportNoMoreRows();
  if (readRow(DbOperation::fetch)) return true;

  if (returnCode() != dbNoMoreRows || sendOperation_ != DbOperation::executeToResultSet) return false;

  // The statements of a procedure run only when their results are asked for, and those after the query may still have work to do.
  while (nextResult()) {}
  if (returnCode() != dbNoMoreResults) return false;

  statementState_ = StatementState::none;
  return reportNoMoreRows();
}

bool Transaction::nextResult() {
  while (readRow(DbOperation::fetchOrAdvance)) {}
  return returnCode() == dbNoMoreRows && describe();
}

bool Transaction::cancel() {
  statementState_ = StatementState::none;
  return call(DbOperation::cancel);
}

bool Transaction::run(std::string sql) {
  prepare(std::move(sql));
  if (!sendStatement()) return false;
  if (statementState_ == StatementState::none) return succeed();

  while (nextResult()) {}
  if (returnCode() != dbNoMoreResults || !call(DbOperation::countRows)) return false;

  rowsAffected_ = block_.result;
  noteChanges(*rowsAffected_);
  return true;
}

bool Transaction::runCounted(std::string sql) {
  setArguments(block_, dbrequest::execute, /*asksForCount=*/true);
  const bool hasSucceeded = run(std::move(sql));
  setArguments(block_, dbrequest::execute, /*asksForCount=*/false);
  return hasSucceeded;
}

bool Transaction::callProc(std::string_view name, std::vector<DbProcArg>& arguments, DbProcArg* status) {
  storeStatement("", DbOperation::none);
  if (!beginUnlessAutoCommit()) return false;

  const std::string procedure(name);
  if (!call(dbrequest::callProcedure, &arguments, procedure.c_str(), status) || !call(DbOperation::countRows)) return false;

  rowsAffected_ = block_.result;
  noteChanges(*rowsAffected_);
  return true;
}

long Transaction::rowsAffected() {
  if (rowsAffected_) return *rowsAffected_;
  call(DbOperation::countRows);
  return block_.result;
}

std::optional<DbValue> Transaction::fetchIdentity(std::string_view table) {
  const std::string tableName(table);
  DbValue identity;
  if (!call(dbrequest::readIdentity, &identity, tableName.c_str())) return std::nullopt;
  return identity;
}

std::optional<std::string> Transaction::newTimestamp() {
  const auto* literal = reinterpret_cast<const char*>(request(DbOperation::readTimestamp));
  if (!literal || returnCode() != dbSuccess) return std::nullopt;
  return literal;
}

// ---- Large values ----

template <typename... Parameters>
bool Transaction::callForBlob(std::string_view clauses, DbRequest<Parameters...> request, typename Parameters::Type... arguments) {
  if (!beginUnlessAutoCommit()) return false;

  // The block may hold a statement that is prepared and not yet sent.
  std::string statement = std::exchange(block_.argText, clauses);
  const bool succeeded = call(request, arguments...);
  block_.argText = std::move(statement);
  return succeeded;
}

std::optional<std::string> Transaction::selectBlob(std::string_view column, std::string_view fromWhere) {
  const std::string columnName(column);
  if (!callForBlob(fromWhere, dbrequest::selectBlob, columnName.c_str()) || !block_.result) return std::nullopt;
  return std::move(block_.resultText);
}

bool Transaction::updateBlob(std::string_view table, std::string_view column, std::string_view where, std::string_view bytes) {
  const std::string tableName(table);
  const std::string columnName(column);
  const std::string value(bytes);

  rowsAffected_ = 0;
  const bool isWritten = callForBlob(where, dbrequest::updateBlob, &value, columnName.c_str(), tableName.c_str());
  if (!isWritten || !call(DbOperation::countRows)) return false;
  rowsAffected_ = block_.result;
  noteChanges(*rowsAffected_);
  return true;
}

// ---- Questions ----

std::string Transaction::qualifyName(std::string_view name) const {
  const std::string terminated(name);
  const bool isPlain = callDetached(dbrequest::checkName, terminated.c_str()).returnCode == dbSuccess;
  return isPlain ? terminated : bracketName(name);
}

std::string Transaction::dateTimeLiteral(VnDateTime value) const { return callDetached(dbrequest::dateTimeLiteral, &value).resultText; }

std::string Transaction::outerJoinCondition(const DbOuterJoin& join) const {
  return callDetached(dbrequest::outerJoinCondition, &join).resultText;
}

int Transaction::capability(DbOperation question) const {
  const auto [cached, isNew] = capabilities_.try_emplace(question, 0);
  if (isNew) cached->second = int(callDetached(DbRequest<>{question}).result);
  return cached->second;
}

}  // namespace vm
