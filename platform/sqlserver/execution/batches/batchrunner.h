#pragma once
// Runs a connection's batch statement by statement, as far as the client asks for results, and holds the current result.
// Every error of a statement ends here: it is passed to the error reporter, and no exception leaves this class.
// The public functions are those of DbProcess, where they are described.

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/execution/batches/program.h"
#include "platform/sqlserver/execution/session/connection.h"
#include "platform/sqlserver/execution/statements/dml.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

class BatchRunner {
 public:
  using ErrorReporter = std::function<void(const ServerError&)>;

  // `connection` must outlive the runner.
  BatchRunner(Connection& connection, ErrorReporter reportError);
  BatchRunner(const BatchRunner&) = delete;
  ~BatchRunner();

  // `batch` and `procedure` are UTF-8.
  bool execute(std::string_view batch);
  bool call(std::string_view procedure, std::span<const CallArgument> arguments);
  bool openOutputs();
  Results nextResult();
  Row nextRow();
  void skipRows();
  void finishProcedures();
  bool isInProcedureTransaction() const;
  void cancel();

  const std::vector<Column>& columns() const { return query_.columns; }

  // Null unless the current result is that of a query that has run.
  ResultSet* rows() const { return query_.rows.get(); }

  long rowCount() const { return rows() && batchKind_ == BatchKind::text ? rows()->rowsRead() : rowCount_; }
  const std::optional<std::string>& newTimestamp() const { return newTimestamp_; }
  std::optional<std::int64_t> newIdentity() const { return newIdentity_; }

 private:
  static constexpr long noRowCount = -1;

  // Statements like SET have no result. Most others have one even if they return no rows.
  enum class Outcome { result, noResult, endOfBatch };

  enum class BatchKind { text, remoteCall };

  bool start(BatchKind kind, const std::function<Program()>& makeBatch);
  bool hasPendingResults() const;
  Results runToNextResult();
  Outcome runNextStatement();
  void reportEnd(const Statement& statement, Outcome outcome) const;
  bool finishResult();

  // Runs `work` on behalf of the connection. Returns false if it has thrown an error, which is then reported.
  template <typename Work>
  bool attempt(Work work);
  void reportFailure(ServerError error, bool wasInTransaction);
  void endProcedureTransactions();

  Outcome run(const Query& query);
  Outcome run(const Insert& statement) { return recordChange(executeChange(connection_, statement)); }
  Outcome run(const Update& statement) { return recordChange(executeChange(connection_, statement)); }
  Outcome run(const Delete& statement) { return recordChange(executeChange(connection_, statement)); }
  Outcome run(const TransactionControl& statement);
  Outcome run(const UseDatabase& statement);
  Outcome run(const SetOption& statement);
  Outcome run(const Jump& statement) { return runStep(statement); }
  Outcome run(const AssignVariables& statement) { return runStep(statement); }
  Outcome run(const Return& statement) { return runStep(statement); }
  Outcome run(const Exec& call);
  Outcome run(const Print& statement);
  Outcome run(const RaiseError& statement);

  template <typename Step>
  Outcome runStep(const Step& statement) {
    executeStep(connection_, statement);
    return Outcome::noResult;
  }

  // Runs every other kind of statement: CREATE, ALTER and DROP.
  template <typename Definition>
  Outcome run(const Definition& statement);

  Outcome openResult(QueryResult result);
  Outcome openPlan(const std::vector<std::string>& lines);
  Outcome recordChange(std::optional<ChangeResult> change);
  Outcome resultUnlessNoExecute() const { return connection_.options.noExecute ? Outcome::noResult : Outcome::result; }

  Connection& connection_;
  ErrorReporter reportError_;

  // `execute` runs the batch up to its first result, and the first `nextResult` returns it.
  std::optional<Results> firstResult_;

  // After a failure the client may start a new batch without asking for the remaining results.
  bool hasFailed_ = false;

  // How many levels of the session's transaction the running procedures have begun and not yet ended.
  int procedureTransactions_ = 0;

  BatchKind batchKind_ = BatchKind::text;
  QueryResult query_;
  long rowCount_ = noRowCount;
  std::optional<std::string> newTimestamp_;
  std::optional<std::int64_t> newIdentity_;
};

}  // namespace platform::sqlserver
