#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace platform::sqlserver {

class DbProcess;
// Called on the caller's thread during a call. Process null: a login is in progress.
void setMessageHandler(
    std::function<void(DbProcess*, int number, int state, int severity, std::string_view text)>);       // what the server says
void setErrorHandler(std::function<int(DbProcess*, int severity, int number, std::string_view text)>);  // what the library says

// Returns whether `word` is a keyword of the server's language, which can be used as a name only in square brackets.
bool isReservedWord(std::string_view word);

struct Login {
  std::string user{}, password{}, application{}, workstation{}, language{};
  bool integrated = false;
};
struct ServerDate {
  std::int32_t days;    // since 1 January 1900
  std::uint32_t ticks;  // 1/300 s, minutes for smalldatetime
  bool operator==(const ServerDate&) const = default;
};
using Value =
    std::variant<std::monostate, std::int64_t, double, ServerDate, std::string>;  // null; money in ten-thousandths; decimals as text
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
struct Column {
  std::string name;
  int token, userType, length, precision, scale;
  bool nullable, identity, updatable;
};
enum Results { resultFailed = 0, resultFound = 1, noMoreResults = 2 };
enum Row { noMoreRows = -2, rowFailed = 0, rowRead = 1 };

class DbProcess {  // one connection; the destructor closes it
 public:
  static std::unique_ptr<DbProcess> open(const Login&, std::string_view server,
                                         DbProcess* joined = nullptr);  // null: refused, a message was given
  ~DbProcess();
  bool use(std::string_view database);
  void command(std::string_view text);                      // appended as it is
  void setOption(int option, std::string_view value = {});  // 4 text limit, 5 text size, 10 no-exec
  void clearOption(int option);
  bool execute();
  Results results();  // the next statement's result
  bool returnsRows() const;
  bool hasRows() const;
  const std::vector<Column>& columns() const;  // empty: a result without columns
  bool bind(int column, Bind);                 // from 1; unbound columns come in their own type
  Row nextRow();
  const Value& value(int column) const;             // text storage is kept from row to row
  long count() const;                               // rows of the last statement that counts any; -1: none did
  void skipRows();                                  // the rest of this result
  void cancel();                                    // the rest of the batch, run or not
  int transactionCount() const;                     // @@trancount
  std::optional<std::string> newTimestamp() const;  // 8 bytes, after an update by timestamp only
  void setWait(std::function<bool()>);              // called ten times a second while a statement runs; false ends it with error 10024

 private:
  struct State;
  explicit DbProcess(std::unique_ptr<State> state);
  std::unique_ptr<State> state_;
};

}  // namespace platform::sqlserver
