#include "mssdriver/execute.h"

#include "hostapi/database/sqltext.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/text.h"
#include "mssdriver/connection.h"
#include "mssdriver/fetch.h"
#include "mssdriver/serverwait.h"

namespace mss {
namespace {

using namespace platform::sqlserver;

// A message that came although the call went well: a failure all the same, unless it only tells that no transaction was open.
bool isWell(DbTransaction& block) {
  const auto said = block.connection->inbox.take();
  if (!said) return true;
  if (isIgnorable(said->number)) {
    block.result = 1;
    return true;
  }
  cancelPending(block);
  reportServerMessage(block, said);
  return false;
}

bool beginsWith(std::string_view text, std::string_view word) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
  return vm::equalsIgnoringAsciiCase(text.substr(0, word.size()), word);
}
bool isProcedureCall(std::string_view sql) { return beginsWith(sql, "exec ") || beginsWith(sql, "execute"); }

// Up to the first result with columns.
NextResult send(DbTransaction& block, std::string_view sql) {
  DbConnection& connection = *block.connection;
  block.description = nullptr;
  NextResult next = NextResult::failed;
  bool wasCancelled = false;
  {
    const ServerWait wait(block);
    connection.process->command(sql);
    if (!connection.process->execute()) {
      reportServerMessage(block, connection.inbox.take());
    } else if (isWell(block)) {
      next = advanceToResultSet(block);
    }
    wasCancelled = wait.wasCancelled();
  }
  if (!wasCancelled) return next;
  cancelPending(block);
  fail(block, driverMessage(111));
  return NextResult::failed;
}

Results dropResults(DbProcess& process) {
  Results last = resultFound;
  while (last == resultFound) {
    process.skipRows();
    last = process.results();
  }
  return last;
}

void run(DbTransaction& block, bool describeOnly) {
  DbConnection& connection = *block.connection;
  if (connection.formatOnly) cancelPending(block);  // else this statement would do nothing
  // Without this a change would be carried out although only its columns were asked for. A procedure tells its columns when it runs.
  const bool formatOnly = describeOnly && !isProcedureCall(block.argText);
  if (formatOnly) {
    if (!runCommand(block, "set FMTONLY ON")) return;
    connection.formatOnly = true;
  }
  if (send(block, block.argText) == NextResult::failed && formatOnly) cancelPending(block);
}

}  // namespace

NextResult advanceToResultSet(DbTransaction& block) {
  DbProcess& process = *block.connection->process;
  block.connection->columns.clear();
  while (true) {
    const Results found = process.results();
    if (found == noMoreResults) return isWell(block) ? NextResult::end : NextResult::failed;
    if (found == resultFailed) {
      failPending(block);
      return NextResult::failed;
    }
    if (!isWell(block)) return NextResult::failed;
    if (!process.columns().empty()) return NextResult::columns;
  }
}

bool runCommand(DbTransaction& block, std::string_view sql) {
  DbConnection& connection = *block.connection;
  connection.process->command(sql);
  if (!connection.process->execute()) {
    reportServerMessage(block, connection.inbox.take());
    return false;
  }
  const Results last = dropResults(*connection.process);
  if (last == noMoreResults && connection.inbox.isEmpty()) return true;
  failPending(block);
  return false;
}

std::optional<std::string> queryValue(DbTransaction& block, std::string_view sql, Failure failure) {
  DbConnection& connection = *block.connection;
  DbProcess& process = *connection.process;
  process.command(sql);
  std::optional<std::string> answer;
  if (process.execute() && process.results() == resultFound && process.bind(1, Bind::text)) {
    while (process.nextRow() == rowRead) {
      const auto* text = std::get_if<std::string>(&process.value(1));
      answer = text ? *text : "";
    }
    dropResults(process);
  }
  const auto said = connection.inbox.take();
  if (said && failure == Failure::reported) reportServerMessage(block, said);
  return said ? std::nullopt : answer;
}

void cancelPending(DbTransaction& block) {
  DbConnection& connection = *block.connection;
  connection.process->cancel();
  for (const std::string_view sql : {"set FMTONLY OFF", "SET NOEXEC OFF"}) {
    if (sql == "set FMTONLY OFF" && !std::exchange(connection.formatOnly, false)) continue;
    connection.process->command(sql);
    if (connection.process->execute()) dropResults(*connection.process);
  }
}

void failPending(DbTransaction& block) {
  const auto said = block.connection->inbox.take();
  cancelPending(block);
  reportServerMessage(block, said);
}

void execute(DbTransaction& block) { run(block, false); }
void executeOrDescribe(DbTransaction& block) { run(block, block.arg1 == 0); }

void executeResultSet(DbTransaction& block) {
  const DbArgument wanted = block.arg1;
  DbProcess& process = *block.connection->process;
  NextResult next = send(block, block.argText);
  for (DbArgument number = 1; next == NextResult::columns; number++) {
    if (number == wanted) return;
    process.skipRows();
    next = advanceToResultSet(block);
  }
  if (next == NextResult::failed) return;
  std::string text = driverMessage(103);
  if (const std::size_t place = text.find("%u"); place != std::string::npos) text.replace(place, 2, std::to_string(wanted));
  fail(block, text);
}

void checkStatement(DbTransaction& block) {
  if (!runCommand(block, "SET NOEXEC ON")) return;
  runCommand(block, block.argText);
  cancelPending(block);  // runs statements again, whatever the text has done
}

void cancel(DbTransaction& block) {
  // A statement that is running ends at its next look at the state.
  if (block.connection && !*block.connection->sessionBusy) cancelPending(block);
}

void countRows(DbTransaction& block) {
  block.result = block.connection->process->count();
  isWell(block);
}

void findObjectId(DbTransaction& block) {
  const std::string name = vm::quoteLiteral(block.argText);
  const bool hasOwner = !block.ownerText.empty() && block.ownerText[0] != ' ';
  const std::string sql = block.arg2 < 0
                              ? "select object_id('" + (hasOwner ? vm::quoteLiteral(block.ownerText) + "." : "") + name + "')"
                              : "select colid from syscolumns where name = '" + name + "' and id = " + std::to_string(block.arg2);
  block.result = std::atol(queryValue(block, sql, Failure::reported).value_or("").c_str());
}

void writeDateTime(DbTransaction& block) {
  const auto& value = *reinterpret_cast<const VnDateTime*>(block.arg2);
  const std::string order = block.connection ? block.connection->dateOrder : "MDY";
  std::string text = "'";
  if (vm::hasDate(value)) {
    for (const char part : order) {
      if (text.size() > 1) text += '-';
      text += std::to_string(part == 'D' ? value.day : part == 'M' ? value.month + 1 : value.year + 1900);
    }
  }
  if (vm::hasTime(value)) {
    char time[40];
    snprintf(time, sizeof time, "%s%d:%d:%d.%03u", vm::hasDate(value) ? " " : "", value.hour, value.minute, value.second,
             unsigned(value.microseconds / 1000));
    text += time;
  }
  block.resultText = text + "'";
  block.result = reinterpret_cast<DbArgument>(block.resultText.c_str());
}

void readIdentity(DbTransaction& block) {
  DbConnection& connection = *block.connection;
  const std::string table(reinterpret_cast<const char*>(block.arg3));
  const NextResult next = send(block, connection.atAtIdentity ? "select @@identity" : "select MAX(IDENTITYCOL) from " + table + " ");
  block.result = 1;
  if (next != NextResult::columns) return;
  describeResult(connection);
  while (readRow(block)) *reinterpret_cast<DbValue*>(block.arg2) = connection.columns[0].value;
  if (block.returnCode == noRow) block.returnCode = 0;
  cancelPending(block);
}

void readTimestamp(DbTransaction& block) {
  const auto timestamp = block.connection->process->newTimestamp();
  if (!timestamp) return;
  block.resultText = vm::toHexLiteral(*timestamp);
  block.result = reinterpret_cast<DbArgument>(block.resultText.c_str());
}

}  // namespace mss
