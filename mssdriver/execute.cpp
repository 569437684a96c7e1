#include "mssdriver/execute.h"

#include <array>
#include <cstdio>
#include <utility>
#include <variant>

#include "hostapi/database/sqltext.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/isodate.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mssdriver/connection.h"
#include "mssdriver/cursor.h"
#include "mssdriver/dialect.h"
#include "mssdriver/fetch.h"
#include "mssdriver/procedures/callrewrite.h"
#include "mssdriver/query.h"
#include "mssdriver/serverwait.h"
#include "platform/sqlserver/errorcode.h"

namespace mss {
namespace {

using platform::sqlserver::DbProcess;
using platform::sqlserver::ErrorCode;
using platform::sqlserver::Results;

// Returns the message with which the request fails. A procedure is not cut off at its first error or PRINT, because its next statements
// are often those that test @@error and roll back.
std::optional<ServerMessage> takeFailure(DbTransaction& block) {
  DbConnection& connection = *block.connection;

  // The rest of the procedure may be an endless loop, so it needs a wait even if the failed request, such as a fetch, has none.
  std::optional<ServerWait> wait;
  if (!*connection.sessionBusy) wait.emplace(block);
  connection.process->finishProcedures();
  return connection.inbox.take();
}

// A call of the client library can succeed and still leave a message, which makes the request fail unless it is ignorable.
// Returns whether the request may continue.
bool checkInbox(DbTransaction& block) {
  MessageInbox& inbox = block.connection->inbox;
  if (inbox.isEmpty() || isIgnorable(inbox.messageNumber())) {
    if (const auto message = inbox.take()) {
      block.arg5 = message->number;
      block.result = 1;
    }
    return true;
  }

  block.arg5 = inbox.messageNumber();
  failPending(block);
  return false;
}

// Sends `sql` and runs its first statement. Returns false, with the message in the inbox, if that fails.
bool startBatch(DbProcess& process, std::string_view sql) {
  process.command(sql);
  return process.execute();
}

// Runs the rest of the batch and discards all rows. Returns false if a statement fails.
bool finishBatch(DbProcess& process) {
  Results status = Results::resultFound;
  while (status == Results::resultFound) status = process.results();
  return status == Results::noMoreResults;
}

// Sends `sql` and runs it up to its first result set.
NextResult sendBatch(DbTransaction& block, std::string_view sql) {
  DbConnection& connection = *block.connection;
  block.description = nullptr;
  if (!startBatch(*connection.process, sql)) {
    reportStartFailure(block);
    return NextResult::failed;
  }
  return checkInbox(block) ? advanceToResultSet(block) : NextResult::failed;
}

NextResult sendAndWait(DbTransaction& block, std::string_view sql) {
  return waitForServer(block, [&] { return sendBatch(block, sql); });
}

// Returns whether the block's statement is one for the cursor. A procedure call is not, and ends cursor mode.
bool goesToCursor(DbTransaction& block) {
  DbConnection& connection = *block.connection;
  if (connection.isInCursorMode && isProcedureCall(block.argText)) {
    connection.isInCursorMode = false;
    connection.cursor.reset();
  }
  return connection.isInCursorMode;
}

// Sends `sql` and runs it up to the result set with this number, counted from 1.
NextResult sendToResultSet(DbTransaction& block, std::string_view sql, DbArgument wantedNumber) {
  NextResult next = sendBatch(block, sql);
  for (DbArgument number = 1; next == NextResult::resultSet && number != wantedNumber; number++) next = advanceToResultSet(block);
  return next;
}

// Returns the date part of a literal, such as "12-31-1999" for the order "mdy". With fewer than four digits, the server would take the year
// 45 for 2045.
std::string formatDatePart(const VnDateTime& value, std::string_view order) {
  std::string text;
  for (const char field : order) {
    if (!text.empty()) text += '-';
    if (field == 'y') {
      std::array<char, 8> year{};
      std::snprintf(year.data(), year.size(), "%04d", value.year + VN_BASE_YEAR);
      text += year.data();
    } else {
      text += std::to_string(field == 'd' ? value.day : value.month + 1);
    }
  }
  return text;
}

std::string formatTimePart(const VnDateTime& value) {
  char text[40];
  std::snprintf(text, sizeof text, "%d:%d:%d.%03d", value.hour, value.minute, value.second, vm::sqlMilliseconds(value));
  return text;
}

}  // namespace

// ---- Building blocks ----

bool runCommand(DbTransaction& block, std::string_view sql) {
  DbConnection& connection = *block.connection;
  if (!startBatch(*connection.process, sql)) {
    reportStartFailure(block);
    return false;
  }
  if (finishBatch(*connection.process) && connection.inbox.isEmpty()) return true;

  failPending(block);
  return false;
}

bool translateOnly(DbTransaction& block, std::string_view sql) {
  DbProcess& process = *block.connection->process;
  process.setOption(platform::sqlserver::noExecuteOption);
  block.connection->translatesOnly = true;
  const bool succeeded = runCommand(block, sql);
  block.connection->translatesOnly = false;
  process.clearOption(platform::sqlserver::noExecuteOption);
  return succeeded;
}

void cancelPending(DbTransaction& block) {
  DbProcess& process = *block.connection->process;
  const auto runSilently = [&](std::string_view sql) {
    if (startBatch(process, sql)) finishBatch(process);
  };

  process.cancel();
  if (std::exchange(block.connection->formatOnly, false)) runSilently("set FMTONLY OFF");
  if (!block.connection->translatesOnly) runSilently("SET NOEXEC OFF");
}

// If the batch was refused because results are pending, those results must stay.
void reportStartFailure(DbTransaction& block) {
  MessageInbox& inbox = block.connection->inbox;
  const bool wasRefused = !inbox.isEmpty() && ErrorCode(inbox.messageNumber()) == ErrorCode::resultsPending;
  wasRefused ? reportServerMessage(block, inbox.take()) : failPending(block);
}

void failPending(DbTransaction& block) {
  const auto message = takeFailure(block);
  cancelPending(block);
  reportServerMessage(block, message);
}

void leaveFormatOnlyMode(DbTransaction& block) {
  if (block.connection->formatOnly) cancelPending(block);
}

NextResult waitForServer(DbTransaction& block, const std::function<NextResult()>& work) {
  const DbProcess& process = *block.connection->process;
  const bool wasInTransaction = process.transactionCount() > 0;
  block.connection->keptCount.reset();
  {
    const ServerWait wait(block);
    const NextResult next = work();
    if (!wait.wasCancelled()) return next;
  }

  // The wait has to end first, or it would interrupt the statements that cancelPending sends.
  cancelPending(block);
  const bool wasRolledBack = wasInTransaction && process.hasLostChanges();
  fail(block, driverMessage(DriverMessage::cancelled) + (wasRolledBack ? " The transaction has been rolled back." : ""));
  return NextResult::failed;
}

NextResult advanceToResultSet(DbTransaction& block) {
  DbProcess& process = *block.connection->process;
  block.connection->columns.clear();

  while (true) {
    const Results status = process.results();
    if (status == Results::resultFailed) {
      failPending(block);
      return NextResult::failed;
    }
    if (!checkInbox(block)) return NextResult::failed;
    if (status == Results::noMoreResults) return NextResult::endOfBatch;
    if (!process.columns().empty()) return NextResult::resultSet;
  }
}

// ---- Request handlers ----

void execute(DbTransaction& block) {
  if (goesToCursor(block)) return executeOnCursor(block);
  leaveFormatOnlyMode(block);
  const auto rewritten = rewriteCall(block, block.argText);

  DbProcess& process = *block.connection->process;
  const bool isChange = argumentOf(block, dbrequest::execute);
  const MessageInbox::TriggerScope triggers(block.connection->inbox, isChange);
  if (isChange) process.setOption(platform::sqlserver::askForCountOption);
  sendAndWait(block, rewritten ? *rewritten : block.argText);
  process.clearOption(platform::sqlserver::askForCountOption);
}

void executeOrDescribe(DbTransaction& block) {
  // The columns of a procedure's result set are known only when it runs.
  const bool describeOnly = !argumentOf(block, dbrequest::executeOrDescribe);
  if (!describeOnly || isProcedureCall(block.argText)) return execute(block);

  // Opening a cursor changes nothing, and no other statement of a cursor has columns.
  if (block.connection->isInCursorMode) {
    if (vm::findKeyword(block.argText, "select") == block.argText.find_first_not_of(" \t\r\n")) executeOnCursor(block);
    return;
  }

  leaveFormatOnlyMode(block);
  if (!runCommand(block, "set FMTONLY ON")) return;

  block.connection->formatOnly = true;
  if (sendAndWait(block, block.argText) == NextResult::failed) cancelPending(block);
}

void executeToResultSet(DbTransaction& block) {
  if (goesToCursor(block)) return executeOnCursor(block);

  // This request is not refused while results are pending. It discards them.
  const DbArgument wantedNumber = argumentOf(block, dbrequest::executeToResultSet);
  cancel(block);
  if (block.returnCode != dbSuccess) return;

  const std::string sql = block.argText;
  if (waitForServer(block, [&] { return sendToResultSet(block, sql, wantedNumber); }) != NextResult::endOfBatch) return;

  fail(block, driverMessage(DriverMessage::resultSetNotFound, std::to_string(wantedNumber)));
}

void checkStatement(DbTransaction& block) {
  leaveFormatOnlyMode(block);
  const auto rewritten = rewriteCall(block, block.argText);

  // The server obeys USE even under NOEXEC.
  const InDatabase inDatabase(block);
  if (inDatabase) translateOnly(block, rewritten ? *rewritten : block.argText);
}

void cancel(DbTransaction& block) {
  // A statement that is still running is interrupted by its ServerWait, which sees the state that KQ_DB_Rout sets after this request.
  if (!block.connection || *block.connection->sessionBusy) return;

  // The host only wants no more rows. A procedure must still reach its COMMIT, or all later changes would stay in its transaction.
  if (block.connection->process->isInProcedureTransaction()) {
    const auto message = takeFailure(block);
    if (message && !isIgnorable(message->number)) reportServerMessage(block, message);
  }
  cancelPending(block);
}

void countRows(DbTransaction& block) {
  block.result = std::exchange(block.connection->keptCount, std::nullopt).value_or(block.connection->process->count());
  checkInbox(block);
}

void findObjectId(DbTransaction& block) {
  const QuestionLimit limit(*block.connection);
  const DbArgument tableId = argumentOf(block, dbrequest::findObjectId);

  std::string sql;
  if (tableId >= 0) {
    sql = "select colid from syscolumns where name = " + literalOf(block.argText) + " and id = " + std::to_string(tableId);
  } else {
    const bool hasOwner = !block.ownerText.empty() && block.ownerText[0] != ' ';
    sql = "select " + objectIdCall(hasOwner ? block.ownerText : "", block.argText);
  }
  block.result = vm::parseLeadingInteger(queryValue(block, sql, OnFailure::report).value_or(""));
}

void dateTimeLiteral(DbTransaction& block) {
  const VnDateTime* const value = argumentOf(block, dbrequest::dateTimeLiteral);
  if (!value) return fail(block, "The request for a date literal has no value to write.");

  // A statement may have changed the order since the login.
  const std::string order = block.connection ? block.connection->process->dateOrder() : "mdy";

  std::string text;
  if (vm::hasDate(*value)) text = formatDatePart(*value, order);
  if (vm::hasTime(*value)) text += (text.empty() ? "" : " ") + formatTimePart(*value);
  returnText(block, "'" + text + "'");
}

void readIdentity(DbTransaction& block) {
  DbConnection& connection = *block.connection;
  const auto [identity, table] = argumentsOf(block, dbrequest::readIdentity);
  if (!identity) return fail(block, "The request for an identity value has no place to store it.");
  if (!table && !connection.atAtIdentity) return fail(block, "The request for an identity value names no table.");

  // The highest value need not be the new one: identities can count down, and other users insert rows too.
  if (const auto inserted = connection.process->newIdentity(); inserted && !connection.atAtIdentity) {
    *identity = *inserted;
    block.result = 1;
    return;
  }

  std::string sql(connection.atAtIdentity ? "select @@identity" : dialectOf(block).newIdentity);
  if (sql.empty()) sql = "select MAX(IDENTITYCOL) from " + std::string(table) + " ";
  const NextResult next = sendAndWait(block, sql);
  block.result = 1;
  if (next != NextResult::resultSet) return;

  describeResult(connection);
  while (readRow(block)) *identity = connection.columns[0].value;

  // Newer servers return a numeric.
  const auto* const decimal = std::get_if<vm::Decimal>(identity);
  if (decimal && decimal->scale == 0) *identity = std::int64_t(decimal->units);
  if (block.returnCode == dbNoMoreRows) block.returnCode = dbSuccess;
  cancelPending(block);
}

void readTimestamp(DbTransaction& block) {
  if (const auto timestamp = block.connection->process->newTimestamp()) returnText(block, vm::toHexLiteral(*timestamp));
}

}  // namespace mss
