#include "platform/sqlserver/execution/batches/batchrunner.h"

#include <algorithm>
#include <utility>
#include <variant>

#include "platform/sqlserver/execution/batches/remotecall.h"
#include "platform/sqlserver/execution/statements/databases.h"
#include "platform/sqlserver/execution/statements/ddl.h"
#include "platform/sqlserver/execution/statements/grants.h"
#include "platform/sqlserver/execution/statements/options.h"
#include "platform/sqlserver/execution/statements/plan.h"
#include "platform/sqlserver/execution/statements/storedobjects.h"
#include "platform/sqlserver/syntax/parse.h"
#include "platform/sqlserver/values/dates.h"

namespace platform::sqlserver {
namespace {

// Messages up to this severity are information, and do not fail their statement.
constexpr int maxInformationSeverity = 10;

template <typename... Kinds>
bool isOneOf(const Statement& statement) {
  return (std::holds_alternative<Kinds>(statement) || ...);
}

// The jumps that the parser adds are no statements of the user's, so @@error passes through them, as it does through RETURN.
bool keepsErrorNumber(const Statement& statement) {
  const auto* jump = std::get_if<Jump>(&statement);
  return (jump && !jump->unless) || std::holds_alternative<Return>(statement);
}

// The names in the statements after a USE depend on it.
bool appliesUnderShowPlan(const Statement& statement) { return isOneOf<SetOption, UseDatabase>(statement); }

}  // namespace

BatchRunner::BatchRunner(Connection& connection, ErrorReporter reportError)
    : connection_(connection), reportError_(std::move(reportError)) {}

BatchRunner::~BatchRunner() {
  cancel();
  connection_.session->deactivate();
}

// Errors

template <typename Work>
bool BatchRunner::attempt(Work work) {
  Session& session = *connection_.session;
  session.activate(connection_.state, connection_.waitCallback);
  const bool wasInTransaction = session.transactionCount() > 0;

  try {
    work();
    return true;
  } catch (const ServerError& error) {
    reportFailure(error, wasInTransaction);
  } catch (const SqliteFailure& failure) {
    reportFailure(session.handleFailure(failure), wasInTransaction);
  }
  return false;
}

void BatchRunner::reportFailure(ServerError error, bool wasInTransaction) {
  // A batch without frames could not be parsed, and has run nothing.
  const bool abortsTransaction = connection_.options.abortsAtFailure && error.countsForXactAbort && !connection_.frames.empty();
  if (abortsTransaction) error.endsBatch = true;
  if (error.endsBatch && procedureTransactions_ > 0) attempt([&] { endProcedureTransactions(); });

  // The rest of the batch must not run outside the transaction for which it was written. Some texts say themselves what became of it.
  if (wasInTransaction && connection_.session->transactionCount() == 0) {
    error.endsBatch = true;
    if (!error.text.ends_with('.')) error.text += '.';
    const bool namesOutcome = error.code == ErrorCode::deadlock || error.code == ErrorCode::partlyCommitted;
    if (!namesOutcome) error.text += " The transaction has been rolled back.";
  }

  if (error.endsBatch) abandonBatch(connection_);
  if (abortsTransaction && connection_.session->transactionCount() > 0) attempt([&] { connection_.session->rollbackForCaller(""); });
  connection_.state.lastErrorNumber = int(error.code);
  connection_.state.lastRowCount = 0;
  hasFailed_ = true;
  reportError_(error);
}

// A procedure that is cut off never reaches its COMMIT or ROLLBACK, and the client's later changes would vanish in its open transaction.
// If the client has a transaction of its own, only the procedure's levels are removed, and the client decides about the changes.
void BatchRunner::endProcedureTransactions() {
  Session& session = *connection_.session;
  for (int levels = std::exchange(procedureTransactions_, 0); levels > 0 && session.transactionCount() > 0; levels--)
    session.transactionCount() == 1 ? session.rollback("") : session.commit();
}

// Results and rows

bool BatchRunner::hasPendingResults() const {
  return !hasFailed_ && ((rows() && rows()->mayHaveMoreRows()) || hasStatementsLeft(connection_));
}

bool BatchRunner::execute(std::string_view batch) {
  return start(BatchKind::text, [&] { return parseBatch(batch); });
}

bool BatchRunner::call(std::string_view procedure, std::span<const CallArgument> arguments) {
  return start(BatchKind::remoteCall, [&] { return remoteCallBatch(procedure, arguments); });
}

bool BatchRunner::openOutputs() {
  std::optional<QueryTranslation> outputs = remoteCallOutputs(connection_);
  skipRows();
  return outputs && attempt([&] { openResult(executeQuery(connection_, std::move(*outputs))); });
}

bool BatchRunner::start(BatchKind kind, const std::function<Program()>& makeBatch) {
  if (hasPendingResults()) {
    reportError_(ServerError(ErrorCode::resultsPending));
    return false;
  }

  cancel();
  batchKind_ = kind;
  rowCount_ = noRowCount;
  newTimestamp_.reset();
  newIdentity_.reset();
  connection_.session->waitMonitor().restartClock();
  if (!attempt([&] { startBatch(connection_, makeBatch()); })) return false;

  const Results first = runToNextResult();
  if (first == resultFailed) return false;
  firstResult_ = first;
  return true;
}

Results BatchRunner::nextResult() { return firstResult_ ? *std::exchange(firstResult_, std::nullopt) : runToNextResult(); }

// The statements after a query may test its @@rowcount and @@error, so the rows that the client does not want are read all the same.
// Returns false if one of them fails.
bool BatchRunner::finishResult() {
  const auto readRemainingRows = [&] {
    while (rows()->next()) {}
  };
  const bool hasSucceeded = !rows() || !rows()->mayHaveMoreRows() || !hasStatementsLeft(connection_) || attempt(readRemainingRows);
  skipRows();
  query_.columns.clear();
  return hasSucceeded;
}

Results BatchRunner::runToNextResult() {
  if (!finishResult()) return resultFailed;
  hasFailed_ = false;

  Outcome outcome = Outcome::noResult;
  while (outcome == Outcome::noResult) {
    if (!attempt([&] { outcome = runNextStatement(); })) return resultFailed;
  }
  return outcome == Outcome::result ? resultFound : noMoreResults;
}

BatchRunner::Outcome BatchRunner::runNextStatement() {
  const auto statement = takeNextStatement(connection_);
  if (connection_.frames.size() <= 1) procedureTransactions_ = 0;
  if (!statement) {
    undoCheckedUse(connection_);
    return Outcome::endOfBatch;
  }

  // The statements of an endless loop may each be too short for SQLite to call back.
  if (!connection_.session->waitMonitor().shouldContinue()) throw ServerError(ErrorCode::timedOut);

  reportBatchStep(connection_, BatchStep::Kind::statementBegins);
  connection_.state.statementTicks = currentTicks();
  connection_.state.transactionCount = connection_.session->transactionCount();
  if (connection_.options.showPlan) {
    for (const std::string& line : planOf(connection_, *statement)) reportError_(ServerError(ErrorCode::firstPlanLine, {line}));
  }
  if (connection_.options.showPlanText && !appliesUnderShowPlan(*statement)) return openPlan(planOf(connection_, *statement));

  const Outcome outcome = std::visit([this](const auto& alternative) { return run(alternative); }, *statement);
  if (!keepsErrorNumber(*statement)) connection_.state.lastErrorNumber = 0;
  reportEnd(*statement, outcome);
  return outcome;
}

// Control flow has no end of its own, and that of a call is the procedure's.
void BatchRunner::reportEnd(const Statement& statement, Outcome outcome) const {
  const bool isSilent = isOneOf<Jump, Return, Exec>(statement) || !connection_.options.runsStatements();
  if (isSilent && outcome == Outcome::noResult) return;

  const bool hasCount = isOneOf<Insert, Update, Delete, AssignVariables>(statement);
  reportBatchStep(connection_, BatchStep::Kind::statementEnds, hasCount ? connection_.state.lastRowCount : noRowCount);
}

Row BatchRunner::nextRow() {
  if (!rows()) return noMoreRows;

  bool hasRow = false;
  if (!attempt([&] { hasRow = rows()->next(); })) return rowFailed;
  if (!hasRow) return noMoreRows;

  if (rows()->hasClampedValue()) reportError_(ServerError(ErrorCode::valueDidNotFit));
  return rowRead;
}

void BatchRunner::skipRows() {
  if (!rows()) return;

  rowCount_ = rowCount();
  connection_.state.lastRowCount = rows()->rowsRead();
  connection_.session->removeOpenResult(*rows());
  query_.rows.reset();
}

void BatchRunner::finishProcedures() {
  while (hasProcedureStatementsLeft(connection_)) {
    if (finishResult()) attempt([&] { runNextStatement(); });
  }
}

bool BatchRunner::isInProcedureTransaction() const { return procedureTransactions_ > 0 && hasProcedureStatementsLeft(connection_); }

void BatchRunner::cancel() {
  skipRows();
  query_.columns.clear();
  abandonBatch(connection_);
  procedureTransactions_ = 0;
  firstResult_.reset();
  hasFailed_ = false;
}

// Statements

BatchRunner::Outcome BatchRunner::run(const Query& query) { return openResult(executeQuery(connection_, query)); }

BatchRunner::Outcome BatchRunner::openResult(QueryResult result) {
  if (connection_.options.noExecute) return Outcome::noResult;

  query_ = std::move(result);
  if (rows()) connection_.session->addOpenResult(*rows(), connection_.state);
  return Outcome::result;
}

BatchRunner::Outcome BatchRunner::openPlan(const std::vector<std::string>& lines) {
  if (lines.empty()) return Outcome::noResult;

  QueryTranslation query{.columns = {{"StmtText", typeOf(TypeKind::text)}}};
  for (const std::string& line : lines) {
    query.sql += query.parameters.empty() ? "VALUES(?)" : ",(?)";
    query.parameters.emplace_back(line);
  }
  return openResult(executeQuery(connection_, std::move(query)));
}

BatchRunner::Outcome BatchRunner::recordChange(std::optional<ChangeResult> change) {
  if (change) {
    rowCount_ = change->rowCount;
    connection_.state.lastRowCount = rowCount_;
    newTimestamp_ = std::move(change->newTimestamp);

    // A procedure may end with an insert into some other table, such as a log.
    const bool isInProcedure = connection_.frames.size() > 1;
    newIdentity_ = isInProcedure ? std::nullopt : change->newIdentity;
  }
  return resultUnlessNoExecute();
}

// COMMIT and ROLLBACK without a transaction send a message, but they succeed.
BatchRunner::Outcome BatchRunner::run(const TransactionControl& statement) {
  if (!connection_.options.runsStatements()) return resultUnlessNoExecute();

  Session& session = *connection_.session;
  const int countBefore = session.transactionCount();
  const bool isOpen = countBefore > 0;
  switch (statement.action) {
    case TransactionControl::Action::begin:
      session.begin(statement.name);
      break;
    case TransactionControl::Action::commit:
      isOpen ? session.commit() : reportError_(ServerError(ErrorCode::commitWithoutBegin));
      break;
    case TransactionControl::Action::rollback:
      if (!isOpen)
        reportError_(ServerError(ErrorCode::rollbackWithoutBegin));
      else if (connection_.frames.back().transactionCount > 0)
        session.rollbackForCaller(statement.name);
      else
        session.rollback(statement.name);
      break;
    case TransactionControl::Action::save:
      session.setSavepoint(statement.name);
      break;
  }

  if (connection_.frames.size() > 1)
    procedureTransactions_ = std::max(0, procedureTransactions_ + session.transactionCount() - countBefore);
  return Outcome::result;
}

// USE takes effect even under FMTONLY and NOEXEC, because the names in the statements after it depend on it, but then only for the check.
BatchRunner::Outcome BatchRunner::run(const UseDatabase& statement) {
  if (!connection_.options.runsStatements() && !connection_.stateBeforeCheck) connection_.stateBeforeCheck = connection_.state;
  useDatabase(connection_, statement);
  return Outcome::result;
}

BatchRunner::Outcome BatchRunner::run(const SetOption& statement) {
  applyOption(connection_, statement);
  if (connection_.options.runsStatements()) undoCheckedUse(connection_);
  return Outcome::noResult;
}

BatchRunner::Outcome BatchRunner::run(const Exec& call) {
  std::optional<QueryResult> result = executeCall(connection_, call);
  return result ? openResult(std::move(*result)) : Outcome::noResult;
}

BatchRunner::Outcome BatchRunner::run(const Print& statement) {
  if (const auto message = messageOf(connection_, statement)) reportError_(*message);
  return Outcome::noResult;
}

BatchRunner::Outcome BatchRunner::run(const RaiseError& statement) {
  const auto message = messageOf(connection_, statement);
  if (message && message->severity > maxInformationSeverity) throw *message;
  if (message) reportError_(*message);
  return Outcome::noResult;
}

template <typename Definition>
BatchRunner::Outcome BatchRunner::run(const Definition& statement) {
  if (connection_.options.runsStatements()) executeDefinition(connection_, statement);
  return resultUnlessNoExecute();
}

}  // namespace platform::sqlserver
