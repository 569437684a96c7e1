#pragma once
// What a driver and its host hand to each other.

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "hostapi/formats/decimal.h"
#include "include/kqvm80.h"

using DbValue = std::variant<std::monostate, std::int64_t, double, vm::Decimal, VnDateTime,
                             std::string>;  // null, whole numbers, doubles, exact numbers, dates and times, text or bytes

struct DbColumnInfo {  // a column of a result
  std::string name{};
  int serverType = 0;    // the driver's type code: 1 char ... 19 numeric
  int valueType = 0;     // what the host gets; it may ask for another before the columns are bound
  int bufferLength = 0;  // bytes that the value takes at most
  int scale = 0, precision = 0;
  int updateCode = 0;  // 20 updatable, 21 not, 0 unknown
  bool quoteName = false, identity = false;
  DbValue value{};  // of the row fetched last; the storage of texts is kept from row to row
};

struct DbTypeListEntry {  // a type that columns of a new table can have
  std::string name{};
  int code = 0, valueType = 0;
  bool hasLength = false, isDecimal = false;
};

struct DbTransaction;
using DbRoutine = int (*)(DbTransaction*);  // one entry for all requests, the code stands in `operation`
struct DbConnection;                        // the driver's own
using DbArgument = std::intptr_t;           // a number, a flag or an address, as the operation says

// The host fills in settings and arguments, stores the operation and calls the routine; the answer stands in the same record. What the
// driver answers by address stays the driver's: the description until the next statement or disconnect, every other result until the next
// call.
struct DbTransaction {
  std::string messageText{};  // of the last request; empty on success
  int operation = 0;
  int returnCode = 0;  // 0 done; 1, 3 no more rows, results; 2 done with a warning; others: failed
  int sqlCode = 0;     // 0, 100 or -1
  DbArgument result = 0;
  DbRoutine routine = nullptr;

  std::string dbms{}, serverName{}, logId{}, logPass{}, database{}, userName{}, lock{}, dbParm{};
  std::string argText{}, ownerText{};  // the statement, or the object of a catalog request with its owner
  DbArgument arg1 = 0, arg2 = 0, arg3 = 0, arg4 = 0, arg5 = 0, arg6 = 0;

  std::string resultText{};                          // where `result` points when the answer is a text made for the request
  std::vector<DbColumnInfo>* description = nullptr;  // the columns of the pending result
  std::shared_ptr<DbConnection> connection{};        // from connect to disconnect
  DbTransaction* joinWith = nullptr;                 // a connected block whose session this one enters at connect
  bool connected = false, async = false;
  int openTransactions = -1;  // open on the server after the request; below 0: the driver does not tell
  enum State { idle, waiting, cancelled, rowsPending } state = idle;
  std::function<void()> idleCallback{};  // run while a request waits for the server
};
