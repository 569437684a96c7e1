#pragma once
// The records that a host and a database driver exchange. The host fills in a DbTransaction, stores the operation in it and calls the
// driver's routine, which leaves the outcome in the same record. Most code uses vm::Transaction, which wraps this protocol.

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "hostapi/database/dbcodes.h"
#include "hostapi/formats/decimal.h"
#include "include/kqvm80.h"

// A value that comes from or goes to a database. std::monostate is null, and std::string holds text or raw bytes.
using DbValue = std::variant<std::monostate, std::int64_t, double, vm::Decimal, VnDateTime, std::string>;

// Describes one column of a result set and holds its value in the current row.
struct DbColumnInfo {
  std::string name{};
  DbServerType serverType = DbServerType::none;

  // The form in which values are delivered. The host may change it before it binds the columns.
  DbValueType valueType = DbValueType::none;

  // The size in bytes of a buffer that can hold any value of the column.
  int bufferLength = 0;

  int scale = 0;
  int precision = 0;
  DbUpdateCode updateCode = DbUpdateCode::unknown;

  // Whether the name must be quoted when it is used in a statement.
  bool quoteName = false;

  // Whether the server numbers this column automatically.
  bool identity = false;

  // The value in the row that was fetched last. A string reuses its buffer from row to row.
  DbValue value{};
};

// A data type that the columns of a new table can have.
struct DbTypeListEntry {
  std::string name{};
  DbServerType code = DbServerType::none;
  DbValueType valueType = DbValueType::none;

  // Whether a declaration of this type includes a length or a precision.
  bool hasLength = false;

  bool isDecimal = false;
};

struct DbTransaction;

// The single entry point of a driver. It carries out DbTransaction::operation and always returns 0.
using DbRoutine = int (*)(DbTransaction*);

// The state of an open connection, which each driver defines for itself.
struct DbConnection;

// An argument or result of a request: a number, a flag or an address, depending on the operation.
using DbArgument = std::intptr_t;

inline DbArgument toDbArgument(const void* address) { return reinterpret_cast<DbArgument>(address); }

// The block through which all requests on one connection are made. The driver owns whatever it returns by address: `description` is valid
// until the next statement or the disconnect, and every other result until the next request.
struct DbTransaction {
  enum State {
    idle,
    // An asynchronous statement is running. The driver refuses every request but a cancel.
    waiting,
    // The running statement has been cancelled and has not returned yet. The driver ignores all requests.
    cancelled,
    // The host sets this state to make the driver refuse everything but fetches and a cancel.
    rowsPending
  };

  // ---- Settings, which the host fills in before it connects ----

  DbRoutine routine = nullptr;
  std::string dbms{};
  std::string serverName{};
  std::string logId{};
  std::string logPass{};
  std::string database{};

  // The login's name within the database. DbOperation::findUserName overwrites it.
  std::string userName{};

  // The isolation level: "RU", "RC", "RR" or "TS" (serializable). Any other text leaves the server's default.
  std::string lock{};

  // Further settings, in the syntax of vm::DbParm.
  std::string dbParm{};

  // If set, the connect joins the session of that connected block, and so shares its login and its transaction.
  DbTransaction* joinWith = nullptr;

  // If set, the driver calls this function repeatedly while it waits for an asynchronous statement.
  std::function<void()> idleCallback{};

  // ---- The request ----

  DbOperation operation = DbOperation::none;

  // The statement, or the name of the object that a catalog request is about.
  std::string argText{};

  // The owner of the object named in `argText`.
  std::string ownerText{};

  // DbOperation documents what these mean for each request. After a statement, arg5 holds the number of the server's message, if any.
  DbArgument arg1 = 0;
  DbArgument arg2 = 0;
  DbArgument arg3 = 0;
  DbArgument arg4 = 0;
  DbArgument arg5 = 0;
  DbArgument arg6 = 0;

  // ---- The outcome of the last request ----

  // A DbReturnCode or the number of a server message.
  int returnCode = dbSuccess;

  int sqlCode = dbSqlSuccess;

  // Why the request failed; empty after a success.
  std::string messageText{};

  DbArgument result = 0;

  // If the result is a text that was made for this request, `result` points at the characters of this string.
  std::string resultText{};

  // The columns of the pending result set, or null if it has not been described.
  std::vector<DbColumnInfo>* description = nullptr;

  // The nesting depth of transactions on the server. It stays negative with a driver that does not report it.
  int openTransactions = -1;

  // True from the moment when a failure makes the server roll back uncommitted changes until the next transaction begins.
  bool hasLostChanges = false;

  // ---- The connection ----

  std::shared_ptr<DbConnection> connection{};
  bool connected = false;

  // Whether statements run asynchronously, so that windows keep working and the user can cancel.
  bool async = false;

  State state = idle;
};
