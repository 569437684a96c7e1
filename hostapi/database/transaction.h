#pragma once
// A connection to a database through one of the registered drivers. A query is read like this:
//
//   if (database.prepare("select id from emp") && database.execute()) {
//     while (database.fetch()) use(database.columns()[0].value);
//   }
//
// A function that returns bool returns true on success. After a failure, returnCode() and message() describe it until the next call.

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "hostapi/database/dbcatalog.h"
#include "hostapi/database/dbrequests.h"
#include "include/kqvm80.h"

namespace vm {

class Transaction {
 public:
  // The texts are copied to the members of DbTransaction with the same names, which are documented there.
  struct Settings {
    // The first word selects the driver, for example "MSS".
    std::string dbms{};

    std::string serverName{};
    std::string logId{};
    std::string logPass{};
    std::string database{};

    // The user and password for systems that ask for them in addition to the login.
    std::string userId{};
    std::string dbPass{};

    std::string lock{};
    std::string dbParm{};

    // If true, every statement takes effect at once. Otherwise the first statement begins a transaction.
    bool autoCommit = false;

    // Whether disconnect() commits an open transaction or rolls it back.
    bool commitOnDisconnect = true;

    // If true, connect() works as a design environment does: it asks in dialogs for a server or database that is missing, and creates the
    // tables for extended attributes. If the user cancels, it fails with an empty message.
    bool asks = false;
  };

  // Only stores the settings; the driver is not looked up before it is needed.
  explicit Transaction(Settings settings);

  // Disconnects.
  ~Transaction();

  Transaction(const Transaction&) = delete;

  // ---- The outcome of the last call ----

  // Returns a DbReturnCode or the number of the server's message.
  int returnCode() const { return block_.returnCode; }

  // Returns a DbSqlCode.
  int sqlCode() const { return block_.sqlCode; }

  const std::string& message() const { return block_.messageText; }

  // Records a failure that the caller has detected, as if the driver had reported it.
  void fail(int code, std::string text);

  // ---- The connection ----

  // Succeeds at once if the connection is open already. A failure leaves it closed.
  bool connect();

  // Ends the open transaction as the settings say and closes the connection. If ending it fails, returnCode() shows that afterwards.
  void disconnect();

  bool connected() const { return block_.connected; }

  // Changes the settings in the DBParm of an open connection that this text names.
  bool changeSettings(std::string_view dbParm);

  // Returns the login's name within the database, for example "dbo".
  std::string_view userName() const { return block_.userName; }

  // Opens a second connection in the same session. It shares this transaction but has its own pending result set.
  // Returns null if this object is not connected or the second connection fails.
  std::unique_ptr<Transaction> sibling();

  // ---- Transactions ----

  // What has happened since the transaction was begun.
  enum class Changes { none, made, keptByCaller };

  // Returns the outcome of the changes that are made now, which is set when a function of this class, a statement or a failure commits or
  // rolls them back. Null means that no transaction is open, and that the changes made so far are final.
  std::shared_ptr<const platform::TransactionOutcome> outcome() const { return block_.transactionOutcome; }

  // Begins a transaction unless one is open.
  bool begin();

  // Lets commit() and rollback() end a transaction that a statement has begun where this object had begun none.
  void adoptOpenTransaction();

  // Begins the transaction that the next statement would begin. Call it before a sibling changes data that rollback() must restore.
  bool beginUnlessAutoCommit();

  // Both succeed if no transaction is open. After a failed commit the transaction is still open, with two exceptions: if a failure such
  // as a cancelled UPDATE has made the server roll back earlier changes, commit() rolls back the later ones too and fails; and a lost
  // connection ends the transaction. In both cases commit() fails again until another transaction begins or rollback() is called.
  bool commit();
  bool rollback();

  // Returns whether statements have changed rows since the transaction was begun.
  bool hasChanges() const { return inTransaction_ && changes_ != Changes::none; }

  // Call this when the caller takes the changes for saved without committing them, so that it would not make them again.
  void keepChanges();

  // Call this after a failure, before the user reads about it, because nobody must wait for the locks of a transaction while a message box
  // is open. It rolls back, unless keepChanges has been called. If the caller does not know that this undoes earlier changes, pass
  // `failsCommit`, and the next commit() fails. The outcome of the last call stays.
  void releaseLocks(bool failsCommit);

  // The state of a transaction, or the lack of one.
  class Savepoint {
    friend class Transaction;
    std::string name{};  // Empty if no transaction was open.
    std::shared_ptr<const platform::TransactionOutcome> outcome{};
    Changes changes = Changes::none;
  };

  // Call this before work that must be done as a whole or not at all. If that fails, rollbackTo() undoes all that has been done since. It
  // keeps the earlier changes of the transaction and the outcome of the last call. If it cannot do so, the next commit() fails.
  Savepoint setSavepoint();
  void rollbackTo(const Savepoint& savepoint);

  // ---- Statements ----

  // Stores a statement, which is sent by the first call of describe() or execute() and never a second time.
  bool prepare(std::string sql);

  // Like prepare(), but the statement changes nothing and returns no rows; it can only be described.
  bool prepareToDescribe(std::string sql);

  // Like prepare(), for a call of a stored procedure. The rows come from its result set number `resultSet`, counted from 1. The
  // fetch that finds their end runs the rest of the procedure, and fails if that does.
  bool prepareProc(std::string call, int resultSet);

  // Sends the prepared statement if necessary and fills columns().
  bool describe();

  // Returns the columns of the pending result set. Between describe() and execute() the caller may change their value types.
  std::vector<DbColumnInfo>& columns();

  // Sends the prepared statement if necessary and gets its rows ready for fetch(). An empty statement succeeds and has no rows.
  bool execute();

  // Reads the next row into the values of columns(). After the last row it returns false with return code dbNoMoreRows. A failure
  // discards the pending results.
  bool fetch();

  // Returns whether the statement that was prepared last has been sent and may have more rows or results.
  bool hasResult() const { return statementState_ == StatementState::sent; }

  // Skips the remaining rows, runs the following statements up to the next result set and describes it. If there is none, it returns false
  // with return code dbNoMoreResults.
  bool nextResult();

  // Discards the pending results, or interrupts the running statement if it is called during an asynchronous wait.
  bool cancel();

  // Runs all statements in `sql` and discards any rows that they return.
  bool run(std::string sql);

  // Like run(), for a single INSERT, UPDATE or DELETE. Neither a trigger nor SET NOCOUNT can falsify rowsAffected() then, and the texts
  // that triggers print are no failure. But the next statement finds another @@rowcount than that of the change.
  bool runCounted(std::string sql);

  // Calls a stored procedure with `arguments` in the order of its parameters, and discards any rows that it returns. The outputs are
  // stored in `arguments`, and the return status in `status`. `name` must be written as a statement needs it. Afterwards rowsAffected()
  // is the count of the procedure's last INSERT, UPDATE or DELETE, or -1 if it has run none. On a server of the network it is the smallest
  // count that a statement of the procedure has reported, or -1 if there is none or the procedure returns rows.
  bool callProc(std::string_view name, std::vector<DbProcArg>& arguments, DbProcArg* status = nullptr);

  // Returns the number of rows that the last statement inserted, updated or deleted.
  long rowsAffected();

  // Returns the identity value of the row that was last inserted into `table`, or nullopt on failure. The name must be written as a
  // statement needs it; see sqlName().
  std::optional<DbValue> fetchIdentity(std::string_view table);

  // Returns the timestamp that the last UPDATE gave its row, as a literal. If the driver does not know it, the result is nullopt and the
  // caller has to select the timestamp.
  std::optional<std::string> newTimestamp();

  // ---- The catalog; these leave the last outcome unchanged, and find nothing while rows are pending or if the driver fails ----

  // True if the database had no tables for extended attributes when the connection was opened.
  bool noCatalog() const { return block_.noCatalog; }

  // After prepareToDescribe() and describe(), finds out which of the columns() are computed, and gives the others the name of their table,
  // their declaration and their extended attributes. Returns the tables that the statement reads, with their columns and fonts.
  std::vector<DbTableInfo> completeColumns();

  // Returns the columns of the table's primary key or, without one, those of its unique indexes. The names have no quotes.
  std::vector<std::string> keyColumns(std::string_view table, std::string_view owner) const;

  // Returns the result of DbOperation::listFormats, listValidationRules or listEditStyles. It is cached until the next connect.
  std::span<const DbCatalogEntry> entries(DbOperation list);

  // ---- Large values; both work while rows are pending, and take names as a statement needs them ----

  // Returns the whole value of a text, image or binary column in the one row that `fromWhere`, the FROM and WHERE clauses, selects.
  // Returns nullopt for null, for no row and on failure; returnCode() is dbSuccess in the first two cases.
  std::optional<std::string> selectBlob(std::string_view column, std::string_view fromWhere);

  // Replaces such a value in the row that the WHERE clause in `where` selects. Afterwards rowsAffected() is 0 if there was no such row.
  bool updateBlob(std::string_view table, std::string_view column, std::string_view where, std::string_view bytes);

  // ---- Questions that need no connection, are allowed while rows are pending and leave the last outcome unchanged ----

  // Returns one part of a name as a statement needs it: unchanged if it is a plain identifier, otherwise in square brackets.
  std::string qualifyName(std::string_view name) const;

  // Returns the literal for a date, a time or both, including its quotes.
  std::string dateTimeLiteral(VnDateTime value) const;

  // Returns the condition for the WHERE clause, or an empty string if outer joins have to be written into the FROM clause.
  std::string outerJoinCondition(const DbOuterJoin& join) const;

  // Returns the driver's result for a question such as DbOperation::excludesDateTimesFromWhere. It is cached until the next connect.
  int capability(DbOperation question) const;

  // ---- Direct access, for requests that have no function here ----

  // Makes a request with the arguments that are in the block, and returns its result.
  DbArgument request(DbOperation operation);

  DbTransaction& block() { return block_; }

 private:
  enum class StatementState { none, prepared, sent, failed };

  // Makes a request with the arguments that are in the block.
  bool call(DbOperation operation);

  template <typename... Parameters>
  bool call(DbRequest<Parameters...> request, typename Parameters::Type... arguments) {
    setArguments(block_, request, arguments...);
    return call(request.operation);
  }

  // Makes a request through a temporary block and returns that block.
  template <typename... Parameters>
  DbTransaction callDetached(DbRequest<Parameters...> request, typename Parameters::Type... arguments) const {
    DbTransaction block{.userName = block_.userName, .connection = block_.connection};
    setArguments(block, request, arguments...);
    callDriver(block);
    return block;
  }

  // Passes a temporary block to the driver, even if there is no connection.
  void callDriver(DbTransaction& block) const;

  // Returns a temporary block for requests of the catalog, so that they do not disturb the prepared statement.
  DbTransaction catalogBlock() const;

  void lookForAttributeTables();

  // These set the outcome of a call that has not asked the driver. They return what that call should return.
  bool succeed();
  bool reportNoMoreRows();

  void noteChanges(long rowsAffected);

  // Makes a request that cleans up. If the previous request has failed, its code and message stay.
  void callKeepingFailure(DbOperation operation);

  bool readRow(DbOperation fetchOperation);

  bool openConnection();
  bool commitOpenTransaction();
  bool endTransaction(DbOperation commitOrRollback);
  bool storeStatement(std::string sql, DbOperation sendOperation);
  bool sendStatement();

  template <typename... Parameters>
  bool callForBlob(std::string_view clauses, DbRequest<Parameters...> request, typename Parameters::Type... arguments);

  Settings settings_;
  DbTransaction block_;
  bool inTransaction_ = false;

  Changes changes_ = Changes::none;
  int savepointCount_ = 0;

  // True if changes were rolled back that the caller has not yet tried to commit or roll back.
  bool mustFailCommit_ = false;

  // Why the last commit has failed, if it has ended the transaction. A caller that repeats it must not take the changes for saved.
  struct Failure {
    int code;
    std::string text;
  };
  std::optional<Failure> failedCommit_{};
  StatementState statementState_ = StatementState::none;

  // The request with which the prepared statement is sent.
  DbOperation sendOperation_ = DbOperation::none;

  // The count that run() has read for its statements.
  std::optional<long> rowsAffected_;

  mutable std::map<DbOperation, int> capabilities_;
  std::map<DbOperation, std::vector<DbCatalogEntry>> entries_;
};

}  // namespace vm
