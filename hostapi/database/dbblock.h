#pragma once
// The records that a host and a database driver exchange. The host fills in a DbTransaction, stores the operation in it and calls the
// driver's routine, which leaves the outcome in the same record. Most code uses vm::Transaction, which wraps this protocol.

#include <any>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "hostapi/database/dbcodes.h"
#include "hostapi/formats/decimal.h"
#include "include/kqvm80.h"
#include "platform/support/transactionoutcome.h"

// A value that comes from or goes to a database. std::monostate is null, and std::string holds text or raw bytes.
using DbValue = std::variant<std::monostate, std::int64_t, double, vm::Decimal, VnDateTime, std::string>;

// The extended attributes of a column: how forms and reports present it by default. The driver only stores the codes and sizes; their
// meaning is up to the host.
struct DbColumnAttributes {
  std::string label{};
  std::string heading{};

  // The names of the display format and of the validation rule.
  std::string mask{};
  std::string pattern{};

  // The value of the column in a new row.
  std::string initial{};

  std::string comment{};

  // The name of the edit style.
  std::string editStyle{};

  int labelPosition = 0;
  int headingPosition = 0;
  int justification = 0;
  int letterCase = 0;
  int height = 0;
  int width = 0;

  // Whether the column holds the name of a picture file.
  bool bitmap = false;

  bool operator==(const DbColumnAttributes&) const = default;
};

// Describes a column of a result set or of a table, or a parameter of a procedure. For a result set it also holds the current value.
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

  // ---- Only the requests of the catalog and of table design use the following members ----

  // The declared length, or the precision of a decimal type.
  int length = 0;

  // The position in the table, counted from 1.
  int number = 0;

  DbNullSetting nullSetting = DbNullSetting::unknown;

  // Whether a declaration of the type includes a length or a precision.
  bool hasLength = false;

  // Whether the column belongs to a system table.
  bool system = false;

  // Whether a parameter of a procedure is declared OUTPUT.
  bool output = false;

  // Whether a column of a result set is an expression or has an alias; see vm::Transaction::completeColumns.
  bool computed = false;

  // Whether the server computes this column of a table from others, so that no statement can write it.
  bool computedByServer = false;

  // That function and DbOperation::lookUpColumn set this name.
  std::string tableName{};

  // The name that DbOperation::renameColumn replaces with `name`.
  std::string formerName{};

  // The default value as an SQL expression, or empty if there is none.
  std::string defaultText{};

  DbColumnAttributes attributes{};
};

// An argument of DbOperation::callProcedure. After the call, an output argument holds the value that the procedure has returned.
struct DbProcArg {
  // The alternative that is held decides what is sent.
  DbValue value{};

  // What a null or a string stands for, and the form in which an output is returned.
  DbValueType valueType = DbValueType::none;

  // The number of decimals of a decimal text, or 0 to take it from the text.
  int scale = 0;

  bool output = false;

  // Whether a value of type varchar is a decimal number in the form of a text.
  bool decimalText = false;
};

// A column of a result set or cursor that the host reads through DbTransaction::describedColumns.
struct DbColumnSlot {
  // The size in bytes of a buffer that can hold any value of the column.
  int length = 0;

  // The form in which values are delivered. The host may change it before it binds the slots.
  DbValueType valueType = DbValueType::none;

  DbServerType serverType = DbServerType::none;

  // The number of decimals when a floating-point number is delivered as a decimal; 0 stands for as many as fit into 18 digits.
  int decimals = 0;

  // The value type with which the driver has last bound the slot.
  DbValueType boundType = DbValueType::none;

  // The value in the row that was fetched last.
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

struct DbCatalogEntry;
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

  // DbOperation documents what these mean for each request. After a statement that succeeds with a message of the server, such as a COMMIT
  // without a transaction, arg5 holds the number of that message.
  DbArgument arg1 = 0;
  DbArgument arg2 = 0;
  DbArgument arg3 = 0;
  DbArgument arg4 = 0;
  DbArgument arg5 = 0;
  DbArgument arg6 = 0;

  // The host's slots for the cursor requests.
  std::vector<DbColumnSlot>* describedColumns = nullptr;

  // The rows that are stored for the edit style which DbOperation::saveEditStyle replaces, or null for a new style.
  const std::vector<DbCatalogEntry>* editStyleRows = nullptr;

  // If set, large values are read and written through this connected block.
  DbTransaction* secondTransaction = nullptr;

  // With dbKeepStatements, the requests that design tables or save attributes append their statements to `keptStatements` and run none.
  int collectMode = dbRunStatements;
  std::vector<std::string> keptStatements{};

  // If this is 0 and there is no connection, DbOperation::createTable derives the type of each column from its value type.
  int tableOptions = 0;

  // If set, the driver does not create the tables that hold extended attributes where they are missing, but sets `noCatalog`.
  bool catalogOptions = false;

  // An option of the requests that describe a procedure or return its source.
  bool procedureFlag = false;

  // ---- The outcome of the last request ----

  // A DbReturnCode or the number of a server message.
  int returnCode = dbSuccess;

  int sqlCode = dbSqlSuccess;

  // Why the request failed; empty after a success.
  std::string messageText{};

  DbArgument result = 0;

  // If the result is a text that was made for this request, `result` points at the characters of this string.
  std::string resultText{};

  // If the result is a record or a list, `result` points at the object that is held here; see dbResult().
  std::any resultObject{};

  // The status that the procedure of DbOperation::callProcedure has returned.
  int returnStatus = 0;

  // The columns of the pending result set, or null if it has not been described.
  std::vector<DbColumnInfo>* description = nullptr;

  // The nesting depth of transactions on the server. It stays negative with a driver that does not report it.
  int openTransactions = -1;

  // The outcome of the changes that are made now. The driver sets it when they are committed or rolled back, by whatever statement or
  // failure, also to a savepoint. Null outside a transaction.
  std::shared_ptr<const platform::TransactionOutcome> transactionOutcome{};

  // True from the moment when a failure makes the server roll back uncommitted changes until the next transaction begins.
  bool hasLostChanges = false;

  // ---- The connection ----

  std::shared_ptr<DbConnection> connection{};
  bool connected = false;

  // Whether statements run asynchronously, so that windows keep working and the user can cancel.
  bool async = false;

  // True if the database lacks the tables that hold extended attributes.
  bool noCatalog = false;

  State state = idle;
};

// Returns the record or list that the last request has returned, or null if it has returned none or one of another type. The host may
// move the object away.
template <typename Object>
Object* dbResult(DbTransaction& block) {
  return block.result ? std::any_cast<Object>(&block.resultObject) : nullptr;
}
