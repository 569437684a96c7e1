#include "platform/sqlserver/dblib.h"

#include "platform/sqlserver/execution/connection.h"
#include "platform/sqlserver/syntax/lexer.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

std::function<void(DbProcess*, int, int, int, std::string_view)> messageHandler;
std::function<int(DbProcess*, int, int, std::string_view)> errorHandler;

// Numbers from 10000 on are the library's own, from 40000 on the server's again.
void tell(DbProcess* process, const ServerError& error) {
  const std::string text = CodePage::active().fromUtf8(error.text);
  const bool isLibrary = error.number >= 10000 && error.number < 40000;
  if (isLibrary && errorHandler) errorHandler(process, error.severity, error.number, text);
  if (!isLibrary && messageHandler) messageHandler(process, error.number, 1, error.severity, text);
}

}  // namespace

void setMessageHandler(std::function<void(DbProcess*, int, int, int, std::string_view)> handler) { messageHandler = std::move(handler); }
void setErrorHandler(std::function<int(DbProcess*, int, int, std::string_view)> handler) { errorHandler = std::move(handler); }

struct DbProcess::State {
  State(std::shared_ptr<Session> session, ConnectionState surroundings)
      : connection(std::move(session), std::move(surroundings), [this](const ServerError& error) { tell(process, error); }) {}

  DbProcess* process = nullptr;
  Connection connection;
  std::string batch{};
  bool isRun = false;  // the next command begins a new text
};

bool isReservedWord(std::string_view word) { return isReserved(word); }

DbProcess::DbProcess(std::unique_ptr<State> state) : state_(std::move(state)) { state_->process = this; }
DbProcess::~DbProcess() = default;

std::unique_ptr<DbProcess> DbProcess::open(const Login& given, std::string_view serverName, DbProcess* joined) {
  const auto connect = [](std::shared_ptr<Session> session, ConnectionState surroundings) {
    return std::unique_ptr<DbProcess>(new DbProcess(std::make_unique<State>(std::move(session), std::move(surroundings))));
  };
  if (joined) return connect(joined->state_->connection.session(), joined->state_->connection.surroundings());

  const auto server = Server::find(serverName);
  if (!server) {
    tell(nullptr, ServerError(10004, {Server::folderOf(serverName).native()}));
    return nullptr;
  }
  Login login = given;
  for (std::string* text : {&login.user, &login.password, &login.workstation, &login.language}) *text = CodePage::active().toUtf8(*text);
  try {
    const auto session = std::make_shared<Session>(*server);
    if (const auto admitted = authenticate(*server, session->sqlite(), login)) {
      ConnectionState surroundings;
      surroundings.server = server->name();
      surroundings.login = admitted->name;
      surroundings.suid = admitted->suid;
      surroundings.workstation = login.workstation;
      return connect(session, std::move(surroundings));
    }
    tell(nullptr, ServerError(4002));
  } catch (const SqliteFailure& failure) {
    tell(nullptr, ServerError(50000, {failure.text}));
  }
  tell(nullptr, ServerError(10003));
  return nullptr;
}

void DbProcess::command(std::string_view text) {
  if (std::exchange(state_->isRun, false)) state_->batch.clear();
  state_->batch += text;
}

void DbProcess::setOption(int option, std::string_view value) {
  const std::size_t number = std::strtoul(std::string(value).c_str(), nullptr, 10);
  if (option == textLimitOption) state_->connection.textLimit = number;
  if (option == textSizeOption) command("\nset textsize " + std::to_string(std::min<std::size_t>(number, INT32_MAX)) + "\n");
  if (option == noExecuteOption) command("\nset noexec on\n");
}

void DbProcess::clearOption(int option) {
  if (option == textLimitOption) state_->connection.textLimit = SIZE_MAX;
  if (option == textSizeOption) command("\nset textsize 0\n");
  if (option == noExecuteOption) command("\nset noexec off\n");
}

bool DbProcess::execute() {
  state_->isRun = true;
  return state_->connection.execute(CodePage::active().toUtf8(state_->batch));
}

bool DbProcess::use(std::string_view database) {
  std::string name = "use [";
  for (const char c : CodePage::active().toUtf8(database)) name += c == ']' ? "]]" : std::string(1, c);
  if (!state_->connection.execute(name + "]")) return false;
  state_->connection.cancel();
  return true;
}

Results DbProcess::results() { return state_->connection.results(); }
bool DbProcess::returnsRows() const { return !columns().empty(); }
bool DbProcess::hasRows() const { return state_->connection.rows() && state_->connection.rows()->waiting(); }
const std::vector<Column>& DbProcess::columns() const { return state_->connection.columns(); }
bool DbProcess::bind(int column, Bind as) {
  return state_->connection.rows() ? state_->connection.rows()->bind(column, as) : !columns().empty();
}
Row DbProcess::nextRow() { return state_->connection.next(); }
const Value& DbProcess::value(int column) const { return state_->connection.rows()->value(column); }
long DbProcess::count() const { return state_->connection.count(); }
void DbProcess::skipRows() { state_->connection.skipRows(); }
void DbProcess::cancel() { state_->connection.cancel(); }
int DbProcess::transactionCount() const { return state_->connection.session()->transactions(); }
std::optional<std::string> DbProcess::newTimestamp() const { return state_->connection.newTimestamp(); }
void DbProcess::setWait(std::function<bool()> wait) { state_->connection.wait = std::move(wait); }

}  // namespace platform::sqlserver
