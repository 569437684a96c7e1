#include "platform/sqlserver/network/networkprocess.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

#include "platform/sqlserver/handlers.h"
#include "platform/sqlserver/network/largevalue.h"
#include "platform/sqlserver/network/literals.h"
#include "platform/sqlserver/network/networkcursor.h"
#include "platform/sqlserver/network/procedurecall.h"
#include "platform/sqlserver/network/results.h"
#include "platform/sqlserver/network/session.h"
#include "platform/sqlserver/network/variants.h"
#include "platform/sqlserver/network/watchdog.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

std::string utf8(std::string_view text) { return CodePage::active().toUtf8(text); }

class NetworkProcess final : public DbProcess {
 public:
  NetworkProcess(std::shared_ptr<NetworkSession> session, NetworkSession::Database database)
      : session_(std::move(session)), database_(std::move(database)), results_(session_->wire(), this) {}

  bool use(std::string_view database) override;

  void command(std::string_view text) override {
    if (std::exchange(wasBatchExecuted_, false)) batch_.clear();
    batch_ += text;
  }

  void setOption(int option, std::string_view value) override;
  void clearOption(int option) override;
  bool execute() override;
  bool call(std::string_view procedure, std::span<const CallArgument> arguments) override;

  std::optional<int> returnStatus() const override {
    const auto status = isCall_ ? results_.hiddenValue(1) : std::nullopt;
    return status ? std::optional(std::atoi(status->c_str())) : std::nullopt;
  }

  bool openOutputs() override { return isCall_ && results_.showHiddenResult(/*firstColumn=*/2); }
  Results results() override { return results_.next(); }
  const std::vector<Column>& columns() const override { return results_.columns(); }
  bool bind(int column, Bind type) override { return results_.bind(column, type); }
  Row nextRow() override { return results_.nextRow(); }
  const Value& value(int column) const override { return results_.value(column); }
  long count() const override {
    if (isCall_) return rowsOfCall_;
    const auto changed = numberIn(results_.hiddenValue(changedRowsColumn));
    return changed ? long(*changed) : results_.count();
  }
  void skipRows() override { results_.skipRows(); }
  void cancel() override { results_.cancel(); }

  // The server runs ahead of the client, and with a procedure the rest of its batch.
  void finishProcedures() override {
    if (text_.callsProcedures) results_.finish();
  }
  bool isInProcedureTransaction() const override { return text_.callsProcedures && results_.isReceiving(); }

  std::unique_ptr<ServerCursor> openCursor(std::string_view select, const CursorOptions& options) override {
    return session_->enter(database_, this) ? openNetworkCursor(session_, this, utf8(select), options) : nullptr;
  }

  Row writeLargeValue(const LargeValuePlace& place, std::string_view bytes) override {
    if (!session_->enter(database_, this)) return rowFailed;
    return sqlserver::writeLargeValue(*session_, this, {utf8(place.table), utf8(place.column), utf8(place.where)}, bytes);
  }

  int transactionCount() const override { return transactions().level(); }
  std::shared_ptr<const TransactionOutcome> transactionOutcome() const override { return transactions().outcome(); }
  bool hasLostChanges() const override { return transactions().hasLostChanges(); }
  const std::string& dateOrder() const override { return session_->dateOrder(); }

  // The row is selected again for its timestamp. Inside the transaction no other client can have changed it.
  std::optional<std::string> newTimestamp() const override { return std::nullopt; }

  std::optional<std::int64_t> newIdentity() const override {
    if (!text_.endsWithInsert) return std::nullopt;
    if (results_.hiddenValue(changedRowsColumn)) return numberIn(results_.hiddenValue(newIdentityColumn));
    return numberIn(session_->ask("select " + identityFunction()));
  }

  void setWait(std::function<bool()> keepWaiting) override {
    results_.keepWaiting = keepWaiting;
    session_->keepWaiting = std::move(keepWaiting);
  }

 protected:
  // The other connection starts in this one's database.
  std::unique_ptr<DbProcess> join() override {
    const std::string& name = database_->empty() ? session_->databaseName() : *database_;
    return std::make_unique<NetworkProcess>(session_, std::make_shared<std::string>(name));
  }

 private:
  const Transactions& transactions() const {
    session_->resolveDoubt();
    return session_->wire()->transactions();
  }

  // The columns of the hidden query behind a statement whose changes must be counted.
  enum HiddenColumn { changedRowsColumn = 1, newIdentityColumn };

  // Returns that query, or an empty text if nobody has asked for the count.
  std::string questionBehind(const BatchText& text) const;

  std::string identityFunction() const { return session_->knowsScopeIdentity() ? "scope_identity()" : "@@identity"; }

  static std::optional<std::int64_t> numberIn(const std::optional<std::string>& text) {
    std::int64_t number = 0;
    const bool isNumber = text && std::from_chars(text->data(), text->data() + text->size(), number).ec == std::errc();
    return isNumber ? std::optional(number) : std::nullopt;
  }

  // Returns whether results are pending, after reporting that.
  bool refusesNewBatch() {
    if (!results_.hasPendingResults()) return false;
    reportError(this, ServerError(ErrorCode::resultsPending));
    return true;
  }

  bool start(std::string sql, BatchText text);

  // If the query has just returned a sql_variant, sends it again so that the server converts such values.
  bool convertVariants(const std::string& sql);

  std::shared_ptr<NetworkSession> session_;
  NetworkSession::Database database_;
  NetworkResults results_;

  // The text that `command` has collected, in the active code page.
  std::string batch_;
  bool wasBatchExecuted_ = false;

  // What the last batch contains, and whether it was a `call`.
  BatchText text_;
  bool isCall_ = false;
  long rowsOfCall_ = -1;

  // Whether statements must only be checked.
  bool mustNotExecute_ = false;

  bool asksForCount_ = false;
};

bool NetworkProcess::use(std::string_view database) {
  if (refusesNewBatch() || !session_->enter(database_, this)) return false;
  const std::string name = utf8(database);
  if (!results_.start("use " + quotedName(name, session_->knowsUnicode())) || !results_.finish()) return false;
  *database_ = name;
  return true;
}

void NetworkProcess::setOption(int option, std::string_view value) {
  const std::size_t number = std::strtoul(std::string(value).c_str(), nullptr, 10);
  if (option == textLimitOption) results_.setTextLimit(number);
  if (option == textSizeOption) command("\nset textsize " + std::to_string(std::min<std::size_t>(number, INT32_MAX)) + "\n");
  if (option == noExecuteOption) mustNotExecute_ = session_->run("set noexec on");
  if (option == askForCountOption) asksForCount_ = true;
}

void NetworkProcess::clearOption(int option) {
  if (option == textLimitOption) results_.setTextLimit(SIZE_MAX);
  if (option == textSizeOption) command("\nset textsize 0\n");
  if (option == noExecuteOption && std::exchange(mustNotExecute_, false)) session_->run("set noexec off");
  if (option == askForCountOption) asksForCount_ = false;
}

bool NetworkProcess::start(std::string sql, BatchText text) {
  session_->resolveDoubt();
  text_ = std::move(text);
  const bool isStarted = results_.start(sql, text_);
  session_->noteSettings(text_);
  return isStarted;
}

bool NetworkProcess::convertVariants(const std::string& sql) {
  const std::vector<NetworkColumn>* const columns = results_.nextColumns();
  if (!columns || std::ranges::none_of(*columns, &NetworkColumn::isVariant)) return true;

  std::vector<SelectedColumn> selected;
  for (const NetworkColumn& column : *columns) selected.push_back({utf8(column.description().name), column.isVariant()});
  const std::optional<std::string> converted = withVariantsAsTexts(sql, selected);
  if (!converted) return true;

  results_.cancel();
  return start(session_->prepareBatch(*converted), text_);
}

// The counts that the server sends by itself are no help here: SET NOCOUNT ON suppresses them, and behind the rows of a trigger's query the
// library does not tell which count is that of the statement. But the query changes @@rowcount, which the next batch of a script may read.
std::string NetworkProcess::questionBehind(const BatchText& text) const {
  if (!asksForCount_ || mustNotExecute_ || session_->showsPlan()) return "";
  return std::string("\nselect @@rowcount as ") + hiddenColumnName + (text.endsWithInsert ? ", " + identityFunction() : "");
}

bool NetworkProcess::execute() {
  wasBatchExecuted_ = true;
  if (refusesNewBatch()) return false;
  results_.cancel();
  isCall_ = false;

  text_ = {};
  const std::string sql = utf8(batch_);
  if (trimBlanks(sql).empty()) return true;
  if (sql.find('\0') != sql.npos) {
    // The library would send only what stands before it.
    reportError(this, notSupported("a statement that contains the character 0"));
    return false;
  }
  if (!session_->enter(database_, this)) return false;
  BatchText text = readBatchText(sql);

  if (text.changesNoExecute) {
    // The rest of the batch would run.
    if (mustNotExecute_) {
      reportError(this, notSupported("a statement to be checked that contains NOEXEC"));
      return false;
    }

    // The driver switches this off after each cancel, which is seldom necessary.
    const bool switchesOff = sameName(trimBlanks(sql), "set noexec off");
    if (!std::exchange(session_->mayBeNoExecute, !switchesOff) && switchesOff) return true;
  }

  const std::string batch = session_->prepareBatch(sql) + questionBehind(text);
  return start(batch, std::move(text)) && (!text_.onlyReads || convertVariants(sql));
}

bool NetworkProcess::call(std::string_view procedure, std::span<const CallArgument> arguments) {
  if (refusesNewBatch() || !session_->enter(database_, this)) return false;
  try {
    const std::string name = utf8(procedure);
    const bool hasOutputs = std::ranges::any_of(arguments, &CallArgument::isOutput);
    const std::vector<std::string> types = hasOutputs ? parameterTypes(*session_, name) : std::vector<std::string>();
    const std::string sql = procedureCall(name, arguments, types, session_->knowsUnicode());
    isCall_ = true;
    const bool isStarted = start(sql, {.callsProcedures = true});
    rowsOfCall_ = isStarted ? results_.fewestRowsOfProcedure() : -1;
    return isStarted;
  } catch (const ServerError& error) {
    reportError(this, error);
    return false;
  }
}

// Returns null after reporting the reason if the server has accepted the login, but does not answer the first questions.
std::shared_ptr<NetworkSession> openSession(const std::shared_ptr<Wire>& wire, const Login& login, const std::string& server) {
  std::shared_ptr<NetworkSession> session;
  {
    const Watchdog watchdog(sybDb().dbiordesc(wire->handle()), login.patience);
    session = std::make_shared<NetworkSession>(wire);
  }
  if (!sybDb().dbdead(wire->handle())) return session;

  const std::string text = "The server '" + server + "' has accepted the login, but does not answer.";
  reportError(nullptr, ServerError(ErrorCode::cannotOpenConnection, {text}));
  return nullptr;
}

}  // namespace

std::unique_ptr<DbProcess> openNetworkServer(const Login& login, std::string_view server) {
  Login translated = login;
  for (std::string* text : {&translated.user, &translated.password, &translated.application, &translated.workstation, &translated.language})
    *text = utf8(*text);

  const std::string name = utf8(server);
  const std::shared_ptr<Wire> wire = Wire::open(translated, name);
  const std::shared_ptr<NetworkSession> session = wire ? openSession(wire, translated, name) : nullptr;
  if (!session) return nullptr;
  return std::make_unique<NetworkProcess>(session, session->database());
}

}  // namespace platform::sqlserver
