#pragma once
// The client interface of SQL Server, modelled on DB-Library. A client opens a DbProcess, appends T-SQL with `command`, calls `execute`,
// and then walks through the results with `results` and through their rows with `nextRow`. Failures arrive at two process-wide handlers,
// with the numbers of errorcode.h. All texts are in the active code page.

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/support/transactionoutcome.h"

namespace platform::sqlserver {

class DbProcess;

// Both handlers are called on the caller's thread, inside the call that caused the message. `process` is null during a login.
using MessageHandler = std::function<void(DbProcess* process, int number, int state, int severity, std::string_view text)>;
using ErrorHandler = std::function<int(DbProcess* process, int severity, int number, std::string_view text)>;

// Installs the handler for the messages of the server.
void setMessageHandler(MessageHandler handler);

// Installs the handler for the errors of the client library. Its return value is ignored.
void setErrorHandler(ErrorHandler handler);

// True if `word` is a keyword of T-SQL that can be used as a name only in brackets.
bool isReservedWord(std::string_view word);

struct Login {
  std::string user{};
  std::string password{};
  std::string application{};
  std::string workstation{};
  std::string language{};

  // Logs in as the operating system's user who owns the server's folder, without a name or password.
  bool integrated = false;

  // How long a server on the network may take for its first answer after the login.
  std::chrono::seconds patience{20};
};

struct ServerDate {
  std::int32_t days;    // since 1 January 1900
  std::uint32_t ticks;  // since midnight: 1/300 s, or minutes for smalldatetime

  bool operator==(const ServerDate&) const = default;
};

// A value of the date types that newer servers have, which are more precise than ServerDate. What is shorter than a millisecond is cut off.
struct PreciseDate {
  std::int32_t days;           // since 1 January 1900
  std::uint32_t milliseconds;  // since midnight

  bool operator==(const PreciseDate&) const = default;
};

// A value of a result row. Null is std::monostate, money is an integer count of ten-thousandths, and decimals and binary data are strings.
using Value = std::variant<std::monostate, std::int64_t, double, ServerDate, PreciseDate, std::string>;

// The types to which DbProcess::bind can convert a column.
enum class Bind {
  tinyInt = 1,
  smallInt,
  integer,
  chars,
  binary,
  dateTime = 7,
  money,
  float8,
  text = 11,
  varBinary = 13,
  float4,
  smallMoney,
  smallDateTime
};

// The numbers by which result columns and syscolumns.type identify a type.
enum TypeToken {
  imageToken = 34,
  textToken = 35,
  varBinaryToken = 37,
  varCharToken = 39,
  timeOfDayToken = 41,  // only newer servers have it
  binaryToken = 45,
  charToken = 47,
  tinyIntToken = 48,
  bitToken = 50,
  smallIntToken = 52,
  intToken = 56,
  smallDateTimeToken = 58,
  realToken = 59,
  moneyToken = 60,
  dateTimeToken = 61,
  floatToken = 62,
  decimalToken = 106,
  numericToken = 108,
  smallMoneyToken = 122,

  // These occur in syscolumns only.
  nullableIntToken = 38,
  notNullDecimalToken = 55,
  notNullNumericToken = 63,
  nullableFloatToken = 109,
  nullableMoneyToken = 110,
  nullableDateTimeToken = 111,
};

// The description of a result column.
struct Column {
  std::string name;  // empty for an expression without an alias
  int token;         // a TypeToken
  int userType;      // as in systypes
  int length;        // in bytes
  int precision;
  int scale;
  bool nullable;
  bool identity;

  // True for a plain column of a query that reads one table without grouping.
  bool updatable;
};

// An argument of DbProcess::call.
struct CallArgument {
  std::variant<std::monostate, std::int64_t, double, std::string> value{};

  // What a string stands for: a text, the bytes of an image, or a datetime or a decimal that is written as a text.
  TypeToken token = textToken;

  // The number of places to which a decimal is rounded.
  int scale = 0;

  bool isOutput = false;
};

// The options of DbProcess::setOption.
enum ProcessOption {
  // The client library cuts text and image values to this many bytes.
  textLimitOption = 4,

  // This adds SET TEXTSIZE to the batch, so it takes effect when the batch runs.
  textSizeOption = 5,

  // Statements are only translated, as under SET NOEXEC, until the option is cleared. The batch cannot turn that off.
  noExecuteOption = 10,

  // Until the option is cleared, the server is asked behind each batch that changes rows how many these were. `count` is then right
  // whatever a trigger or SET NOCOUNT does, but the next batch finds another @@rowcount. The embedded server needs no question.
  askForCountOption = 11,
};

enum Results { resultFailed = 0, resultFound = 1, noMoreResults = 2 };
enum Row { noMoreRows = -2, rowFailed = 0, rowRead = 1 };

// Keyset and dynamic cursors both keep the rows that the query found at first, and show their present values. An insensitive cursor shows
// a copy. The values are those of the client library.
enum class CursorScroll { insensitive = -2, keyset = -1, forward = 0, dynamic = 1 };

// How a cursor keeps two users from overwriting each other's changes. With `lock` it takes the right to write when it is opened inside a
// transaction. Like `timestamps` and `values`, it refuses to change a row whose values are no longer those that it has fetched.
enum class CursorLock { readOnly = 1, lock, timestamps, values };

struct CursorOptions {
  CursorScroll scroll = CursorScroll::dynamic;
  CursorLock lock = CursorLock::timestamps;

  // Whether text and image values come whole, whatever limits the connection has for them.
  bool ignoresTextLimits = false;
};

enum class Fetch { first, next, previous, absolute, relative, last };

// Names one text or image value: that of `column` in the first row of `table` that `where`, a WHERE clause, selects. Names are quoted as a
// statement needs them.
struct LargeValuePlace {
  std::string table;
  std::string column;
  std::string where;
};

// A query whose rows can be read in any order and changed one at a time. Only a cursor over plain columns of one table can change rows.
// It is independent of the batch and the results of its DbProcess, which has to outlive it. Failures go to the handlers.
class ServerCursor {
 public:
  virtual ~ServerCursor() = default;

  // These three work as those of DbProcess do.
  virtual const std::vector<Column>& columns() const = 0;
  virtual bool bind(int column, Bind type) = 0;
  virtual const Value& value(int column) const = 0;

  // The number of rows that the query found when the cursor was opened.
  virtual std::ptrdiff_t rowCount() const = 0;

  // Moves to another row, skipping deleted ones. `offset` is the row's number from 1 for Fetch::absolute, and the distance for
  // Fetch::relative. After noMoreRows there is no current row.
  virtual Row fetch(Fetch direction, long offset = 0) = 0;

  // These change and delete the current row. `statement` is an UPDATE or DELETE of the cursor's table, whose WHERE clause is ignored.
  // For `remove` it may be empty.
  virtual bool update(std::string_view statement) = 0;
  virtual bool remove(std::string_view statement) = 0;
};

// One connection to a server. The destructor closes it; the last connection of a session rolls back an open transaction.
class DbProcess {
 public:
  // Logs in to `server`, or returns null after reporting the reason to the handlers. With `joined`, the new connection enters that
  // connection's session without a login and shares its transaction.
  static std::unique_ptr<DbProcess> open(const Login& login, std::string_view server, DbProcess* joined = nullptr);
  virtual ~DbProcess() = default;

  // Changes the current database. Returns false if there is no such database or results are pending.
  virtual bool use(std::string_view database) = 0;

  // Appends `text` unchanged to the batch. The first call after `execute` starts a new batch.
  virtual void command(std::string_view text) = 0;

  // Sets or clears a ProcessOption. `value` is a decimal number for the options that take one.
  virtual void setOption(int option, std::string_view value = {}) = 0;
  virtual void clearOption(int option) = 0;

  // Parses the whole batch and runs it up to its first result. Returns false if that fails or results of the last batch are pending.
  virtual bool execute() = 0;

  // Like `execute`, for a call of a procedure with these arguments in the order of its parameters. From then on, `count` is that of the
  // procedure's last INSERT, UPDATE or DELETE, even if queries have followed it. The library for servers on the network does not say which
  // statement it counts, so it is the smallest number there, and -1 if the procedure returns rows.
  virtual bool call(std::string_view procedure, std::span<const CallArgument> arguments) = 0;

  // These two apply once `results` has reached the end of a `call`. The status is nullopt if the procedure has not returned.
  // `openOutputs` makes the values of the output arguments the current result, which has one row. It returns false if there are none.
  virtual std::optional<int> returnStatus() const = 0;
  virtual bool openOutputs() = 0;

  // Ends the current result and moves to the next one, running statements as needed. A statement that is never reached does not run.
  virtual Results results() = 0;

  // True if the current result has columns.
  bool returnsRows() const { return !columns().empty(); }

  // The columns of the current result. The vector is empty for statements other than queries.
  virtual const std::vector<Column>& columns() const = 0;

  // Converts the values of `column`, counted from 1, to `type` from now on. Unbound columns come in their own type.
  virtual bool bind(int column, Bind type) = 0;

  virtual Row nextRow() = 0;

  // A value of the row that `nextRow` has read; `column` counts from 1. The reference is valid until the result ends.
  virtual const Value& value(int column) const = 0;

  // The number of rows that the batch's last query or change has read or affected, or -1 if there was no such statement.
  virtual long count() const = 0;

  // Discards the remaining rows of the current result.
  virtual void skipRows() = 0;

  // If the batch has stopped inside a procedure, runs that procedure and its callers to their end and discards their rows. The statements
  // of the batch itself stay pending. Failures go to the handlers as usual.
  virtual void finishProcedures() = 0;

  // True if the batch has stopped inside a procedure that has begun a transaction and not yet ended it. `cancel` would leave it open.
  virtual bool isInProcedureTransaction() const = 0;

  // Discards the current result and the rest of the batch.
  virtual void cancel() = 0;

  // Runs a SELECT as a cursor, even while results are pending. Returns null if that fails.
  virtual std::unique_ptr<ServerCursor> openCursor(std::string_view select, const CursorOptions& options) = 0;

  // Replaces a text or image value, even while results are pending. Returns noMoreRows if there is no such row.
  virtual Row writeLargeValue(const LargeValuePlace& place, std::string_view bytes) = 0;

  // The nesting level of the session's transaction, like @@trancount.
  virtual int transactionCount() const = 0;

  // The outcome of the changes that are made now, which is set when they are committed or rolled back, also to a savepoint. Null outside a
  // transaction.
  virtual std::shared_ptr<const TransactionOutcome> transactionOutcome() const = 0;

  // True if a failure, such as a cancelled UPDATE or a full disk, has rolled back a transaction that contained changes. It stays true
  // until the next transaction begins.
  virtual bool hasLostChanges() const = 0;

  // The order of day, month and year in dates that are written as texts, such as "mdy". SET DATEFORMAT changes it.
  virtual const std::string& dateOrder() const = 0;

  // The row's new 8-byte timestamp, if the last change was an UPDATE of one row with `tsequal`.
  virtual std::optional<std::string> newTimestamp() const = 0;

  // The identity value of the new row, if the last change of the batch was an INSERT, outside procedures, into a table that has one.
  virtual std::optional<std::int64_t> newIdentity() const = 0;

  // Installs a callback that is called ten times a second while a statement runs. If it returns false, the statement ends with
  // ErrorCode::timedOut. Interrupting a change rolls back the open transaction; the error's text then says so.
  virtual void setWait(std::function<bool()> keepWaiting) = 0;

 protected:
  DbProcess() = default;

  // Opens another connection in this one's session.
  virtual std::unique_ptr<DbProcess> join() = 0;
};

}  // namespace platform::sqlserver
