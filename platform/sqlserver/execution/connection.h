#pragma once
// One connection: the batch that it runs, statement by statement, and the result that waits.

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/sqlserver/execution/resultset.h"
#include "platform/sqlserver/execution/session.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

class Connection {
 public:
  using Report = std::function<void(const ServerError&)>;
  Connection(std::shared_ptr<Session> session, ConnectionState surroundings, Report report);
  ~Connection();
  Connection(const Connection&) = delete;

  const std::shared_ptr<Session>& session() const { return session_; }
  const ConnectionState& surroundings() const { return surroundings_; }

  bool execute(std::string_view batch);  // UTF-8
  Results results();
  void skipRows();
  void cancel();

  const std::vector<Column>& columns() const { return columns_; }
  ResultSet* rows() { return result_ ? &result_->rows : nullptr; }
  Row next();
  long count() const { return result_ ? result_->rows.count() : count_; }
  const std::optional<std::string>& newTimestamp() const { return newTimestamp_; }

  std::size_t textLimit = SIZE_MAX;
  std::function<bool()> wait{};

 private:
  struct Result {
    std::vector<Datum> values;  // what the statement has bound
    ResultSet rows;
  };

  Results runNext();
  void failed(const ServerError& error);
  StatementContext scene();
  const std::string& databaseOf(const ObjectName& name) const { return name.database.empty() ? surroundings_.database : name.database; }
  bool isOnlyAsked() const { return formatOnly_ || noExecute_; }
  void describe(const Translation& translation);
  void noteDatabase(const std::string& name);
  long change(const Translation& translation);
  template <typename Change>
  bool runChange(const Change& statement);
  template <typename Work>
  bool define(const ObjectName& name, Work work);
  std::int64_t updateDespiteKeys(const Translation& translation);

  // Each runs one statement. False: it has no result of its own.
  bool run(const Query& query);
  bool run(const Insert& insert);
  bool run(const Update& update);
  bool run(const Delete& remove);
  bool run(const CreateTable& statement);
  bool run(const CreateIndex& statement);
  bool run(const DropTables& statement);
  bool run(const DropIndexes& statement);
  bool run(const CreateDatabase& statement);
  bool run(const DropDatabases& statement);
  bool run(const UseDatabase& statement);
  bool run(const TransactionControl& step);
  bool run(const SetOption& option);

  std::shared_ptr<Session> session_;
  ConnectionState surroundings_;
  Report report_;
  std::vector<Statement> statements_;
  std::size_t next_ = 0;
  std::optional<Results> ready_;  // of the first statement, which `execute` has run
  bool hasFailed_ = false;        // the caller need not ask for the rest
  std::unique_ptr<Result> result_;
  std::vector<Column> columns_;
  long count_ = -1;
  std::optional<std::string> newTimestamp_;
  bool formatOnly_ = false, noExecute_ = false;
  std::size_t textSize_ = INT32_MAX;
  std::optional<Table> identityInsert_;
};

}  // namespace platform::sqlserver
