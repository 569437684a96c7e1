#include "platform/sqlserver/dblib.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/sqlserver/execution/batches/batchrunner.h"
#include "platform/sqlserver/execution/batches/remotecall.h"
#include "platform/sqlserver/execution/statements/cursor.h"
#include "platform/sqlserver/storage/logins.h"
#include "platform/sqlserver/syntax/lexer.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

MessageHandler messageHandler;
ErrorHandler errorHandler;

void callHandler(DbProcess* process, const ServerError& error) {
  const std::string text = CodePage::active().fromUtf8(error.text);
  if (isLibraryError(error.code)) {
    if (errorHandler) errorHandler(process, error.severity, int(error.code), text);
  } else if (messageHandler) {
    messageHandler(process, int(error.code), error.state, error.severity, text);
  }
}

Login loginInUtf8(Login login) {
  for (std::string* text : {&login.user, &login.password, &login.workstation, &login.language}) *text = CodePage::active().toUtf8(*text);
  return login;
}

// Opens a new session. Returns nullopt after reporting why that has failed.
std::optional<Connection> logIn(const Login& login, std::string_view serverName) {
  const auto server = Server::find(serverName);
  if (!server) {
    callHandler(nullptr, ServerError(ErrorCode::unknownServer, {Server::folderOf(serverName).native()}));
    return std::nullopt;
  }

  try {
    const auto session = std::make_shared<Session>(*server);
    if (const auto accepted = authenticate(*server, session->sqlite(), login)) {
      return Connection{
          session, {.serverName = server->name(), .workstation = login.workstation, .loginName = accepted->name, .loginId = accepted->id}};
    }
    callHandler(nullptr, ServerError(ErrorCode::loginFailed));
  } catch (const SqliteFailure& failure) {
    callHandler(nullptr, ServerError(ErrorCode::engineFailure, {failure.text}));
  }
  callHandler(nullptr, ServerError(ErrorCode::loginRefused));
  return std::nullopt;
}

std::string inBrackets(std::string_view utf8Name) {
  std::string quoted = "[";
  for (const char c : utf8Name) quoted.append(c == ']' ? 2 : 1, c);
  return quoted + "]";
}

}  // namespace

void setMessageHandler(MessageHandler handler) { messageHandler = std::move(handler); }
void setErrorHandler(ErrorHandler handler) { errorHandler = std::move(handler); }
bool isReservedWord(std::string_view word) { return isReserved(word); }

struct DbProcess::State {
  explicit State(Connection opened)
      : connection(std::move(opened)), runner(connection, [this](const ServerError& error) { callHandler(owner, error); }) {}

  DbProcess* owner = nullptr;
  Connection connection;
  BatchRunner runner;

  // The text that `command` has collected, in the active code page.
  std::string batch;
  bool wasBatchExecuted = false;
};

DbProcess::DbProcess(std::unique_ptr<State> state) : state_(std::move(state)) { state_->owner = this; }
DbProcess::~DbProcess() = default;

std::unique_ptr<DbProcess> DbProcess::open(const Login& login, std::string_view server, DbProcess* joined) {
  // A joining connection starts in the other one's database, but with options of its own.
  std::optional<Connection> connection =
      joined ? Connection{joined->state_->connection.session, joined->state_->connection.state} : logIn(loginInUtf8(login), server);
  if (!connection) return nullptr;
  return std::unique_ptr<DbProcess>(new DbProcess(std::make_unique<State>(std::move(*connection))));
}

bool DbProcess::use(std::string_view database) {
  if (!state_->runner.execute("use " + inBrackets(CodePage::active().toUtf8(database)))) return false;
  cancel();
  return true;
}

void DbProcess::command(std::string_view text) {
  if (std::exchange(state_->wasBatchExecuted, false)) state_->batch.clear();
  state_->batch += text;
}

void DbProcess::setOption(int option, std::string_view value) {
  const std::size_t number = std::strtoul(std::string(value).c_str(), nullptr, 10);
  if (option == textLimitOption) state_->connection.options.textLimit = number;
  if (option == textSizeOption) command("\nset textsize " + std::to_string(std::min(number, maxTextSize)) + "\n");
  if (option == noExecuteOption) state_->connection.options.noExecute = state_->connection.options.mustNotExecute = true;
}

void DbProcess::clearOption(int option) {
  if (option == textLimitOption) state_->connection.options.textLimit = ConnectionOptions().textLimit;
  if (option == textSizeOption) command("\nset textsize 0\n");
  if (option == noExecuteOption) state_->connection.options.noExecute = state_->connection.options.mustNotExecute = false;
}

bool DbProcess::execute() {
  state_->wasBatchExecuted = true;
  return state_->runner.execute(CodePage::active().toUtf8(state_->batch));
}

std::unique_ptr<ServerCursor> DbProcess::openCursor(std::string_view select, const CursorOptions& options) {
  const auto reportError = [this](const ServerError& error) { callHandler(this, error); };
  return sqlserver::openCursor(state_->connection, reportError, CodePage::active().toUtf8(select), options);
}

bool DbProcess::call(std::string_view procedure, std::span<const CallArgument> arguments) {
  return state_->runner.call(CodePage::active().toUtf8(procedure), arguments);
}

std::optional<int> DbProcess::returnStatus() const { return remoteCallStatus(state_->connection); }
bool DbProcess::openOutputs() { return state_->runner.openOutputs(); }

bool DbProcess::hasRows() const {
  const ResultSet* rows = state_->runner.rows();
  return rows && rows->mayHaveMoreRows();
}

// Under SET FMTONLY a result has columns but no rows, and binding them succeeds without effect.
bool DbProcess::bind(int column, Bind type) {
  ResultSet* rows = state_->runner.rows();
  return rows ? rows->bind(column, type) : returnsRows();
}

Results DbProcess::results() { return state_->runner.nextResult(); }
bool DbProcess::returnsRows() const { return !columns().empty(); }
const std::vector<Column>& DbProcess::columns() const { return state_->runner.columns(); }
Row DbProcess::nextRow() { return state_->runner.nextRow(); }
const Value& DbProcess::value(int column) const { return state_->runner.rows()->value(column); }
long DbProcess::count() const { return state_->runner.rowCount(); }
void DbProcess::skipRows() { state_->runner.skipRows(); }
void DbProcess::finishProcedures() { state_->runner.finishProcedures(); }
bool DbProcess::isInProcedureTransaction() const { return state_->runner.isInProcedureTransaction(); }
void DbProcess::cancel() { state_->runner.cancel(); }
int DbProcess::transactionCount() const { return state_->connection.session->transactionCount(); }
std::shared_ptr<const TransactionOutcome> DbProcess::transactionOutcome() const { return state_->connection.session->outcome(); }
bool DbProcess::hasLostChanges() const { return state_->connection.session->hasLostChanges(); }
const std::string& DbProcess::dateOrder() const { return state_->connection.state.dateOrder; }
std::optional<std::int64_t> DbProcess::newIdentity() const { return state_->runner.newIdentity(); }
std::optional<std::string> DbProcess::newTimestamp() const { return state_->runner.newTimestamp(); }
void DbProcess::setWait(std::function<bool()> keepWaiting) { state_->connection.waitCallback = std::move(keepWaiting); }

}  // namespace platform::sqlserver
