#include "tests/tdslistener/session.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <utility>
#include <variant>

#include "app/passwordword.h"
#include "platform/sqlserver/errorcode.h"
#include "tests/tdslistener/newertypes.h"
#include "tests/tdslistener/sqltext.h"

namespace tds {
namespace {

using namespace platform::sqlserver;

constexpr std::string_view serverName = "kqlistener";

// The fields of a login message, each of which holds the offset and the length of a text.
enum LoginField {
  workstationField = 36,
  userField = 40,
  passwordField = 44,
  applicationField = 48,
  languageField = 64,
  databaseField = 68
};

std::string_view loginField(std::string_view login, LoginField field) {
  FieldReader reader(login);
  reader.seek(field);
  const auto offset = reader.number<std::uint16_t>();
  const auto length = reader.number<std::uint16_t>();
  reader.seek(offset);
  return reader.bytes(length * sizeof(char16_t));
}

std::string toText(std::string_view utf16) { return FieldReader(utf16).text(utf16.size() / sizeof(char16_t)); }

// Clients send the halves of each byte exchanged, and some bits inverted.
std::string readPassword(std::string_view login) {
  std::string bytes(loginField(login, passwordField));
  for (char& c : bytes) {
    const auto byte = static_cast<unsigned char>(c ^ 0xA5);
    c = char(byte << 4 | byte >> 4);
  }
  return toText(bytes);
}

bool contains(std::string_view text, const std::string& part) { return !part.empty() && text.find(part) != std::string_view::npos; }

}  // namespace

Session::Session(int socket, const SessionOptions& options) : socket_(socket), options_(options), reply_(socket) {
  if (!options.lockFile.empty()) rowLock_ = open(options.lockFile.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR);
  setMessageHandler(
      [this](DbProcess*, int number, int state, int severity, std::string_view text) { writeMessage(number, state, severity, text); });
  setErrorHandler([this](DbProcess*, int /*severity*/, int number, std::string_view text) {
    constexpr int errorSeverity = 16;
    if (process_ && ErrorCode(number) != ErrorCode::timedOut) writeMessage(number, 1, errorSeverity, text);
    return 0;
  });
}

void Session::serve() {
  while (true) {
    const Message message = readMessage(socket_);
    isCancelled_ = false;
    switch (message.type) {
      case MessageType::prelogin:
        answerPrelogin();
        break;
      case MessageType::login:
        answerLogin(message.bytes);
        break;
      case MessageType::batch:
        answerBatch(toText(withoutHeaders(message.bytes)));
        break;
      case MessageType::call:
        answerCall(withoutHeaders(message.bytes));
        break;
      case MessageType::attention:
        writeDone(done, cancelled);
        break;  // The reply was already on its way.
      case MessageType::reply:
        std::_Exit(EXIT_FAILURE);
    }
    finishReply();
    if (!process_ && message.type == MessageType::login) std::_Exit(EXIT_SUCCESS);
  }
}

// From version 7.2 on, requests begin with headers that name their transaction.
std::string_view Session::withoutHeaders(std::string_view request) const {
  if (!reply_.isVersion72()) return request;
  const auto size = FieldReader(request).number<std::uint32_t>();
  return request.substr(std::min<std::size_t>(size, request.size()));
}

void Session::finishReply() {
  if (dropsReply_) std::_Exit(EXIT_SUCCESS);
  reply_.finish();
  lastDoneStatus_ = 0;
}

Faults Session::takeDropOfFile(std::string_view message) const {
  std::ifstream file(options_.faults.dropFile);
  std::string moment;
  std::string part;
  if (!(file >> moment >> std::ws) || !std::getline(file, part) || !contains(message, part)) return {};

  const std::string others{std::istreambuf_iterator<char>(file), {}};
  std::ofstream(options_.faults.dropFile) << others;
  if (moment == "await") return {};
  return moment == "before" ? Faults{.dropBefore = part} : Faults{.dropAfter = part};
}

void Session::log(std::string_view kind, std::string_view text) {
  const Faults once = takeDropOfFile(std::string(kind) + " " + std::string(text));
  if (contains(text, options_.faults.dropBefore) || !once.dropBefore.empty()) std::_Exit(EXIT_SUCCESS);
  while (contains(text, options_.faults.silentAt)) readMessage(socket_);  // This ends when the client closes the connection.
  dropsReply_ = contains(text, options_.faults.dropAfter) || !once.dropAfter.empty();
  if (contains(text, options_.faults.cutAt)) {
    const std::string& cutAt = options_.faults.cutAt;
    reply_.endAfter(std::strtoul(std::string(text.substr(text.find(cutAt) + cutAt.size())).c_str(), nullptr, 10));
  }

  if (options_.logFile.empty()) return;
  const std::string_view passwordWord = app::findPasswordWord(std::string(text));
  std::string line =
      std::string(kind) + " " + (passwordWord.empty() ? std::string(text) : "(not logged: " + std::string(passwordWord) + ")");
  for (char& c : line) {
    if (c == '\n' || c == '\r') c = ' ';
  }
  std::ofstream(options_.logFile, std::ios::app) << line + "\n";
}

// ---- Login ----

// Says that there is no encryption.
void Session::answerPrelogin() {
  constexpr char versionAndEncryption[] =
      "\0\0\x0B\0\6"
      "\1\0\x11\0\1"
      "\xFF"
      "\x08\0\1\x55\0\0"
      "\2";
  reply_.bytes({versionAndEncryption, sizeof versionAndEncryption - 1});
}

void Session::answerLogin(std::string_view login) {
  const auto text = [&](LoginField field) { return toText(loginField(login, field)); };
  Login data{.user = text(userField),
             .password = readPassword(login),
             .application = text(applicationField),
             .workstation = text(workstationField),
             .language = text(languageField)};
  data.integrated = data.password == options_.ownerPassword;
  log("login", "");
  process_ = DbProcess::open(data, options_.server);
  if (!process_) return writeDone(done, failed);
  process_->setWait([this] { return !isCancelled(); });

  // Only clients that name themselves ODBC get long texts and images whole, unless they ask for them.
  constexpr std::size_t optionsOffset = 25;
  constexpr int isOdbcFlag = 2;
  if (!(login[optionsOffset] & isOdbcFlag)) {
    process_->command("set textsize 4096");
    process_->execute();
    process_->cancel();
  }
  if (const std::string database = text(databaseField); !database.empty()) process_->use(database);

  // The client has sent the newest version that it knows, with the lowest byte first.
  constexpr int version71 = 0x71, version74 = 0x74;
  constexpr std::size_t versionOffset = 4;
  std::string version(login.substr(versionOffset, 4));
  std::ranges::reverse(version);
  if (version[0] > version71) reply_.useVersion72();
  if (version[0] > version74) version = {"\x74\0\0\4", 4};
  const int majorVersion = options_.version.empty() ? 6 : std::atoi(options_.version.c_str());
  reply_.token(loginAccepted, [&] {
    reply_.byte(1);  // the language of the server: Transact-SQL
    reply_.bytes(version);
    reply_.shortText(serverName);
    reply_.number(std::uint32_t(majorVersion));
  });
  reply_.token(environmentChange, [&] {
    constexpr int packetSize = 4;
    reply_.byte(packetSize);
    reply_.shortText("4096");
    reply_.shortText("4096");
  });
  reply_.token(environmentChange, [&] {
    constexpr int collation = 7;
    const std::string bytes = activeCollation();
    reply_.byte(collation);
    reply_.byte(int(bytes.size()));
    reply_.bytes(bytes);
    reply_.byte(0);
  });
  writeDone(done, final);
}

// ---- Batches ----

void Session::answerBatch(const std::string& sql) {
  log("batch", sql);
  if (rowLock_ >= 0 && contains(sql, "UPDATE")) {
    flock(rowLock_, LOCK_EX);
    flock(rowLock_, LOCK_UN);
  }
  refusesRest_ = contains(sql, options_.faults.refuse);
  run(joinContinuedLines(refusesRest_ ? sql.substr(0, sql.find(options_.faults.refuse)) : sql), done);
  mustRunRival_ |= contains(sql, options_.faults.rivalAfter);

  // Until the transaction has ended, the rival would wait for it.
  if (mustRunRival_ && process_->transactionCount() == 0) runRivalStatement();
}

void Session::run(std::string_view sql, Token doneToken) {
  const bool isNewer = !options_.version.empty();
  if (contains(sql, options_.faults.printAt)) writeMessage(/*number=*/0, /*state=*/1, /*severity=*/0, options_.faults.printAt);
  if (isNewer && process_->transactionCount() > 0 && contains(sql, "create database")) {
    constexpr int notInTransaction = 226;
    return refuse(notInTransaction, "CREATE DATABASE statement not allowed within multi-statement transaction.", doneToken);
  }
  if (isNewer && sql.starts_with("sp_helprotect") && !returnsRow(sql)) {
    constexpr int noMatchingRows = 15330;
    return refuse(noMatchingRows, "There are no matching rows on which to report.", doneToken);
  }
  if (contains(sql, options_.faults.rowAt)) writeRowOfTrigger();
  if (!isNewer) {
    process_->command(sql);
  } else {
    const std::string_view statements = takeOptions(sql, hasQuotedNames_);
    const std::string batch = hasQuotedNames_ ? withBracketedNames(statements) : std::string(statements);
    std::string known = withVariable(withoutUnicode(batch), "@@version", "'Microsoft SQL Server 2000 - " + options_.version + "'");
    const std::string& unknown = options_.faults.nullFor;
    if (const std::size_t position = known.find(unknown); !unknown.empty() && position != known.npos)
      known.replace(position, unknown.size(), "null");
    known = withVariable(known, "iscomputed", "(case name when '" + options_.computedColumn + "' then 1 else 0 end)");
    process_->command(withNumbersOfProcedures(known));
  }

  // The statements of a remote call are those of a procedure.
  callDepth_ = doneToken == doneProcedure ? 1 : 0;
  step_ = {};
  setStepHandler([this](const BatchStep& step) { receiveStep(step); });
  writeResults(process_->execute());
  setStepHandler(nullptr);
  process_->cancel();
  if (isCancelled_) return writeDone(done, cancelled);
  if (doneToken == doneProcedure) writeReturnStatus(0);
  if (lastDoneStatus_ > 0) return;

  const bool isCutOff = step_.procedureDepth > 0;
  writeDone(doneToken, isCutOff ? failed : final);
}

bool Session::returnsRow(std::string_view sql) {
  process_->command(sql);
  const bool hasRow = process_->execute() && process_->results() == resultFound && process_->nextRow() == rowRead;
  process_->cancel();
  return hasRow;
}

void Session::runRivalStatement() {
  mustRunRival_ = false;
  if (!rival_) rival_ = DbProcess::open({.integrated = true}, options_.server);
  rival_->command(options_.faults.rivalStatement);
  rival_->execute();
  while (rival_->results() != noMoreResults) continue;
}

bool Session::isCancelled() {
  pollfd descriptor{.fd = socket_, .events = POLLIN, .revents = 0};
  if (!isCancelled_ && poll(&descriptor, 1, /*timeout=*/0) > 0) isCancelled_ = readMessage(socket_).type == MessageType::attention;
  return isCancelled_;
}

void Session::receiveStep(const BatchStep& step) {
  step_ = step;
  if (step.kind == BatchStep::Kind::statementEnds && !process_->returnsRows()) writeStatementEnd(final, step.value);
  if (step.kind != BatchStep::Kind::procedureEnds) return;

  // Only the procedures that the batch itself has called tell their status.
  if (callDepth_ + step.procedureDepth > 0) return writeDone(doneInProcedure, final);
  writeReturnStatus(step.value);
  writeDone(doneProcedure, final);
}

// A server runs a batch to its end, whatever the client reads of it. A failed statement ends only itself, unless the embedded server
// ends the batch. What neither returns rows nor fails has been answered by receiveStep.
void Session::writeResults(bool hasStarted) {
  if (!hasStarted) writeStatementEnd(failed, -1);
  for (Results result = process_->results(); result != noMoreResults && !isCancelled(); result = process_->results()) {
    if (result == resultFailed) {
      writeStatementEnd(failed, -1);
    } else if (process_->returnsRows()) {
      const long count = writeRows(writeMetadata(process_->columns()));
      writeStatementEnd(count >= 0 ? final : failed, count);
    }
  }
  if (std::exchange(refusesRest_, false)) writeStatementEnd(failed, -1);
}

std::vector<Column> Session::writeMetadata(const std::vector<Column>& ownColumns) {
  std::vector<Column> columns = withNewerTypes(ownColumns);
  continueReply();
  reply_.byte(metadata);
  reply_.number(std::uint16_t(columns.size()));
  for (const Column& column : columns) {
    writeColumnType(reply_, column);
    if (column.token == textToken || column.token == imageToken) {
      // The name of the table, which consists of several parts from version 7.2 on.
      if (reply_.isVersion72()) reply_.byte(1);
      reply_.longText("");
    }
    reply_.shortText(column.name);
  }
  return columns;
}

// Newer servers fill up the columns of type char even if they allow nulls.
Value Session::padded(const Column& column, const Value& value) const {
  const auto* const text = std::get_if<std::string>(&value);
  if (options_.version.empty() || column.token != charToken || !text) return value;
  return *text + std::string(std::max<std::size_t>(std::size_t(column.length), text->size()) - text->size(), ' ');
}

// Returns the number of rows, or -1 if reading one has failed.
long Session::writeRows(const std::vector<Column>& columns) {
  long count = 0;
  if (rowLock_ >= 0) flock(rowLock_, LOCK_SH);
  Row status = process_->nextRow();
  for (; status == rowRead; status = process_->nextRow()) {
    reply_.byte(row);
    for (int number = 1; const Column& column : columns) writeValue(reply_, column, padded(column, process_->value(number++)));
    count++;

    const bool hasSent = reply_.sendFullPackets();
    if (count == options_.faults.dropAtRow) std::_Exit(EXIT_SUCCESS);
    if (hasSent && isCancelled()) break;
  }
  if (rowLock_ >= 0) flock(rowLock_, LOCK_UN);
  return status == rowFailed ? -1 : count;
}

void Session::writeRowOfTrigger() {
  Column number{};
  number.name = "number";
  number.token = intToken;
  writeMetadata({number});
  reply_.byte(row);
  writeValue(reply_, number, std::int64_t(7));
  writeDone(doneInProcedure, hasCount, 1);
}

void Session::writeMessage(int number, int state, int severity, std::string_view text) {
  constexpr int maxInformationSeverity = 10;
  continueReply();
  reply_.token(severity > maxInformationSeverity ? error : information, [&] {
    reply_.number(std::int32_t(number));
    reply_.byte(state);
    reply_.byte(severity);
    reply_.longText(text);
    reply_.shortText(serverName);
    reply_.shortText("");   // the procedure
    reply_.shortNumber(1);  // the line
  });
}

void Session::writeStatementEnd(int status, long count) {
  const bool isInProcedure = callDepth_ + step_.procedureDepth > 0;
  const bool isCounted = count >= 0 && !step_.hidesCounts;

  // In a procedure, SET NOCOUNT also suppresses the ends of all statements but queries.
  if (isInProcedure && step_.hidesCounts && status == final && !process_->returnsRows()) return;
  writeDone(isInProcedure ? doneInProcedure : done, status | (isCounted ? hasCount : 0), isCounted ? count : 0);
}

void Session::writeDone(Token token, int status, long count) {
  continueReply();
  reply_.byte(token);
  lastDoneStatus_ = token == doneInProcedure ? 0 : reply_.position();
  reply_.number(std::uint16_t(status | (token == doneInProcedure ? moreFollow : 0)));
  reply_.number(std::uint16_t(0));  // the statement
  reply_.longNumber(count);
}

void Session::continueReply() {
  if (lastDoneStatus_ > 0) reply_.setBits(std::exchange(lastDoneStatus_, 0), moreFollow);
}

}  // namespace tds
