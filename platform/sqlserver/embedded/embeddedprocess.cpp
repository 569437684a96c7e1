#include "platform/sqlserver/embedded/embeddedprocess.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string>
#include <utility>

#include "platform/sqlserver/execution/batches/batchrunner.h"
#include "platform/sqlserver/execution/batches/remotecall.h"
#include "platform/sqlserver/execution/session/sqliteerrors.h"
#include "platform/sqlserver/execution/statements/cursor.h"
#include "platform/sqlserver/handlers.h"
#include "platform/sqlserver/storage/logins.h"
#include "platform/sqlserver/values/names.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

Login loginInUtf8(Login login) {
  for (std::string* text : {&login.user, &login.password, &login.workstation, &login.language}) *text = CodePage::active().toUtf8(*text);
  return login;
}

std::string computerName() {
  std::array<char, HOST_NAME_MAX + 1> name{};
  return gethostname(name.data(), name.size() - 1) == 0 ? name.data() : "";
}

// Opens a new session. Returns nullopt after reporting why that has failed.
std::optional<Connection> logIn(const Login& login, std::string_view serverName) {
  try {
    const auto server = Server::find(serverName);
    if (!server) {
      reportError(nullptr, ServerError(ErrorCode::unknownServer, {Server::folderOf(serverName).native()}));
      return std::nullopt;
    }

    const auto session = std::make_shared<Session>(*server);
    if (const auto accepted = authenticate(*server, session->sqlite(), login)) {
      return Connection{session,
                        {.serverName = server->name(),
                         .workstation = login.workstation.empty() ? computerName() : login.workstation,
                         .loginName = accepted->name,
                         .loginId = accepted->id}};
    }
    reportError(nullptr, ServerError(ErrorCode::loginFailed));
  } catch (const ServerError& error) {
    reportError(nullptr, error);
  } catch (const SqliteFailure& failure) {
    reportError(nullptr, toServerError(failure, /*changedTable=*/nullptr));
  }
  reportError(nullptr, ServerError(ErrorCode::loginRefused));
  return std::nullopt;
}

class EmbeddedProcess final : public DbProcess {
 public:
  explicit EmbeddedProcess(Connection connection)
      : connection_(std::move(connection)), runner_(connection_, [this](const ServerError& error) { reportError(this, error); }) {}

  bool use(std::string_view database) override {
    if (!runner_.execute("use " + inBrackets(CodePage::active().toUtf8(database)))) return false;
    cancel();
    return true;
  }

  void command(std::string_view text) override {
    if (std::exchange(wasBatchExecuted_, false)) batch_.clear();
    batch_ += text;
  }

  void setOption(int option, std::string_view value) override;
  void clearOption(int option) override;

  bool execute() override {
    wasBatchExecuted_ = true;
    return runner_.execute(CodePage::active().toUtf8(batch_));
  }

  bool call(std::string_view procedure, std::span<const CallArgument> arguments) override {
    return runner_.call(CodePage::active().toUtf8(procedure), arguments);
  }

  std::optional<int> returnStatus() const override { return remoteCallStatus(connection_); }
  bool openOutputs() override { return runner_.openOutputs(); }
  Results results() override { return runner_.nextResult(); }

  const std::vector<Column>& columns() const override { return runner_.columns(); }

  // Under SET FMTONLY a result has columns but no rows, and binding them succeeds without effect.
  bool bind(int column, Bind type) override {
    ResultSet* rows = runner_.rows();
    return rows ? rows->bind(column, type) : returnsRows();
  }

  Row nextRow() override { return runner_.nextRow(); }
  const Value& value(int column) const override { return runner_.rows()->value(column); }
  long count() const override { return runner_.rowCount(); }
  void skipRows() override { runner_.skipRows(); }
  void finishProcedures() override { runner_.finishProcedures(); }
  bool isInProcedureTransaction() const override { return runner_.isInProcedureTransaction(); }
  void cancel() override { runner_.cancel(); }

  std::unique_ptr<ServerCursor> openCursor(std::string_view select, const CursorOptions& options) override {
    return sqlserver::openCursor(connection_, errorReporter(), CodePage::active().toUtf8(select), options);
  }

  Row writeLargeValue(const LargeValuePlace& place, std::string_view bytes) override {
    const auto utf8 = [](std::string_view text) { return CodePage::active().toUtf8(text); };
    return sqlserver::writeLargeValue(connection_, errorReporter(), {utf8(place.table), utf8(place.column), utf8(place.where)}, bytes);
  }

  int transactionCount() const override { return connection_.session->transactionCount(); }
  std::shared_ptr<const TransactionOutcome> transactionOutcome() const override { return connection_.session->outcome(); }
  bool hasLostChanges() const override { return connection_.session->hasLostChanges(); }
  const std::string& dateOrder() const override { return connection_.state.dateOrder; }
  std::optional<std::string> newTimestamp() const override { return runner_.newTimestamp(); }
  std::optional<std::int64_t> newIdentity() const override { return runner_.newIdentity(); }
  void setWait(std::function<bool()> keepWaiting) override { connection_.waitCallback = std::move(keepWaiting); }

 protected:
  // The other connection starts in this one's database, but with options of its own.
  std::unique_ptr<DbProcess> join() override {
    return std::make_unique<EmbeddedProcess>(Connection{connection_.session, connection_.state});
  }

 private:
  std::function<void(const ServerError&)> errorReporter() {
    return [this](const ServerError& error) { reportError(this, error); };
  }

  Connection connection_;
  BatchRunner runner_;

  // The text that `command` has collected, in the active code page.
  std::string batch_;
  bool wasBatchExecuted_ = false;
};

void EmbeddedProcess::setOption(int option, std::string_view value) {
  const std::size_t number = std::strtoul(std::string(value).c_str(), nullptr, 10);
  if (option == textLimitOption) connection_.options.textLimit = number;
  if (option == textSizeOption) command("\nset textsize " + std::to_string(std::min(number, maxTextSize)) + "\n");
  if (option == noExecuteOption) connection_.options.noExecute = connection_.options.mustNotExecute = true;
}

void EmbeddedProcess::clearOption(int option) {
  if (option == textLimitOption) connection_.options.textLimit = ConnectionOptions().textLimit;
  if (option == textSizeOption) command("\nset textsize 0\n");
  if (option == noExecuteOption) connection_.options.noExecute = connection_.options.mustNotExecute = false;
}

}  // namespace

std::unique_ptr<DbProcess> openEmbeddedServer(const Login& login, std::string_view server) {
  std::optional<Connection> connection = logIn(loginInUtf8(login), server);
  if (!connection) return nullptr;
  return std::make_unique<EmbeddedProcess>(std::move(*connection));
}

}  // namespace platform::sqlserver
