#include "hostapi/database/transaction.h"

#include "hostapi/database/driver.h"
#include "hostapi/database/sqltext.h"
#include "hostapi/text.h"

namespace vm {
namespace {

enum Operation {
  commitWork = 1,
  prepareSession = 3,
  closeConnection = 4,
  executeSql = 5,
  rollbackWork = 6,
  testName = 19,
  describeSql = 21,
  describeResult = 22,
  fetchRow = 23,
  bindColumns = 25,
  openConnection = 35,
  countRows = 38,
  writeDateTime = 49,
  beginWork = 58,
  cancelRequest = 71,
  executeResultSet = 75,
  readTimestamp = 99,
  fetchNext = 117,
  findUserName = 171,
  readIdentity = 276
};
constexpr int noRow = 1, converted = 2, noResult = 3, failed = 999;

DbArgument addressOf(const void* value) { return reinterpret_cast<DbArgument>(value); }

// The server refuses these inside a transaction.
bool standsAlone(std::string_view sql) {
  sql.remove_prefix(std::min(sql.find_first_not_of(" \t\r\n"), sql.size()));
  return findKeyword(sql, "create database") == 0 || findKeyword(sql, "drop database") == 0;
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

bool Transaction::succeed() {
  block_.returnCode = block_.sqlCode = 0;
  block_.messageText.clear();
  return true;
}

bool Transaction::call(int operation) {
  block_.operation = operation;
  if (block_.routine) {
    block_.routine(&block_);
  } else {
    fail(failed, "There is no connection to a database.");
  }
  if (block_.openTransactions == 0) inTransaction_ = false;  // a statement has ended it, or the server after an error
  return block_.returnCode == 0;
}

void Transaction::fail(int code, std::string text) {
  block_.returnCode = code;
  block_.sqlCode = -1;
  block_.messageText = std::move(text);
}

int Transaction::capability(int code) const {
  const auto [known, isNew] = capabilities_.try_emplace(code, 0);
  if (isNew) known->second = int(callDetached(code, nullptr).result);
  return known->second;
}

// Connection

bool Transaction::connect() {
  if (connected()) return succeed();
  const auto routine = dbInterface(settings_.dbms);
  if (!routine) {
    fail(failed, "Database interface " + settings_.dbms + " is not available.");
    return false;
  }
  block_.routine = *routine;
  capabilities_.clear();
  if (call(openConnection) && call(prepareSession) && call(findUserName)) return true;
  const int code = returnCode();
  const std::string text = message();
  call(closeConnection);
  fail(code, text);
  return false;
}

void Transaction::disconnect() {
  if (!connected()) return;
  call(cancelRequest);
  const bool isWell = settings_.commitOnDisconnect ? commit() : rollback();
  const int code = returnCode();
  const std::string text = message();
  call(closeConnection);
  inTransaction_ = false;
  statement_ = Statement::none;
  if (!isWell) fail(code, text);
}

std::unique_ptr<Transaction> Transaction::sibling() {
  if (!connected()) return nullptr;
  Settings settings = settings_;
  settings.autoCommit = true;  // what it does belongs to the transaction that is open here
  auto made = std::make_unique<Transaction>(std::move(settings));
  made->block_.joinWith = &block_;
  const bool isWell = made->connect();
  made->block_.joinWith = nullptr;
  if (isWell) return made;
  fail(made->returnCode(), made->message());
  return nullptr;
}

// Transactions

bool Transaction::begin() {
  if (inTransaction_) return succeed();
  return inTransaction_ = call(beginWork);
}

bool Transaction::endTransaction(int operation) {
  if (!inTransaction_) return succeed();
  do {
    if (!call(operation)) return false;
  } while (block_.openTransactions > 0 && !settings_.autoCommit);  // a statement has begun further ones inside
  inTransaction_ = false;
  return true;
}

bool Transaction::commit() { return endTransaction(commitWork); }
bool Transaction::rollback() { return endTransaction(rollbackWork) || (!inTransaction_ && succeed()); }

bool Transaction::cancel() {
  statement_ = Statement::none;
  return call(cancelRequest);
}

// Statements

bool Transaction::prepare(std::string sql, bool run) {
  block_.argText = std::move(sql);
  block_.description = nullptr;
  sendOperation_ = run ? executeSql : describeSql;
  statement_ = block_.argText.empty() ? Statement::none : Statement::prepared;
  rowsAffected_.reset();
  return succeed();
}

bool Transaction::prepareProc(std::string call, int resultSet) {
  prepare(std::move(call));
  sendOperation_ = executeResultSet;
  block_.arg1 = resultSet;
  return true;
}

// Once: a statement that changes something is never carried out twice.
bool Transaction::send() {
  if (statement_ != Statement::prepared) return statement_ != Statement::failed;
  statement_ = Statement::failed;
  const bool changesNothing = sendOperation_ == describeSql;
  if (!settings_.autoCommit && !changesNothing && !standsAlone(block_.argText) && !begin()) return false;
  if (changesNothing) block_.arg1 = 0;
  if (!call(sendOperation_)) return false;
  statement_ = Statement::sent;
  return true;
}

bool Transaction::describe() {
  if (!send()) return false;
  if (statement_ == Statement::none) return succeed();
  block_.arg1 = sendOperation_ != describeSql;
  return call(describeResult);
}

std::vector<DbColumnInfo>& Transaction::columns() {
  static thread_local std::vector<DbColumnInfo> none;
  none.clear();
  return block_.description ? *block_.description : none;
}

bool Transaction::execute() {
  if (!send()) return false;
  if (statement_ == Statement::none) return succeed();
  if (!block_.description && !describe()) return false;
  return call(bindColumns);
}

bool Transaction::run(std::string sql) {
  prepare(std::move(sql));
  if (!send()) return false;
  if (statement_ == Statement::none) return succeed();
  while (nextResult()) {}
  if (returnCode() != noResult || !call(countRows)) return false;
  rowsAffected_ = block_.result;
  return true;
}

bool Transaction::fetch() {
  if (statement_ != Statement::sent) {
    block_.returnCode = noRow;
    block_.sqlCode = 100;
    return false;
  }
  if (call(fetchRow) || returnCode() == converted) return true;
  if (returnCode() == noRow && sendOperation_ == executeResultSet) {
    cancel();
    block_.returnCode = noRow;
    block_.sqlCode = 100;
  }
  return false;
}

bool Transaction::nextResult() {
  while (call(fetchNext) || returnCode() == converted) {}
  return returnCode() == noRow && describe();
}

long Transaction::rowsAffected() {
  if (rowsAffected_) return *rowsAffected_;
  call(countRows);
  return block_.result;
}

std::optional<DbValue> Transaction::fetchIdentity(std::string_view table, std::string_view /*column*/) {
  const std::string name(table);
  DbValue value;
  block_.arg3 = addressOf(name.c_str());
  request(readIdentity, addressOf(&value));
  return returnCode() == 0 ? std::optional(value) : std::nullopt;
}

std::optional<std::string> Transaction::newTimestamp() {
  const auto* text = reinterpret_cast<const char*>(request(readTimestamp));
  return text && returnCode() == 0 ? std::optional<std::string>(text) : std::nullopt;
}

platform::Param Transaction::request(int request, platform::Param arg2) {
  block_.arg2 = arg2;
  call(request);
  return block_.result;
}

// Questions leave the answer of the last call alone, and may come while rows are pending.
DbTransaction Transaction::callDetached(int operation, const void* argument) const {
  DbTransaction block;
  block.connection = block_.connection;
  block.userName = block_.userName;
  block.operation = operation;
  block.arg2 = addressOf(argument);
  const auto routine = block_.routine ? block_.routine : dbInterface(settings_.dbms).value_or(nullptr);
  if (routine) routine(&block);
  return block;
}

std::string Transaction::qualifyName(std::string_view name) const {
  const std::string text(name);
  if (callDetached(testName, text.c_str()).returnCode == 0) return text;
  std::string quoted = "[";
  for (const char c : text) quoted.append(c == ']' ? 2 : 1, c);
  return quoted + "]";
}

std::string Transaction::dateTimeLiteral(VnDateTime value) const { return callDetached(writeDateTime, &value).resultText; }

}  // namespace vm
