#pragma once
// The rows of one result, from SQLite's values to those of the caller.

#include <deque>
#include <vector>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/translation/translate.h"

namespace platform::sqlserver {

class ResultSet {
 public:
  ResultSet(PreparedStatement statement, std::vector<ResultColumn> columns, std::size_t textLimit);  // reads the first row ahead

  bool waiting() const { return waiting_; }  // there is a next row
  bool next();                               // false: no more; what can be thrown by a step is thrown here
  const Value& value(int column) const { return cells_[column - 1].value; }
  bool bind(int column, Bind as);
  bool didNotFit() const { return didNotFit_; }  // a value of this row had to give way to the nearest one
  long count() const { return count_; }
  void keep();                                                  // reads what is left into memory: the session is about to write
  void failLater(const ServerError& error) { later_ = error; }  // thrown behind the rows that were kept

 private:
  enum class Reading { whole, real, money, narrowDecimal, wideDecimal, dateTime, smallDateTime, text, bytes, converted };
  struct Cell {
    Value value{};
    std::string spare{};  // keeps the room of a text while the value is null
    Type type{};
    Reading reading = Reading::converted;
    Type wanted{};  // when it is converted
  };
  using KeptValue = std::unique_ptr<sqlite3_value, decltype(&sqlite3_value_free)>;

  static Reading readingOf(const Type& type);
  void read(Cell& cell, sqlite3_value* value);
  void readText(Cell& cell, std::string_view utf8) const;
  void readConverted(Cell& cell, sqlite3_value* value);

  PreparedStatement statement_;
  std::vector<Cell> cells_;
  std::size_t textLimit_;
  std::deque<std::vector<KeptValue>> kept_;
  std::optional<ServerError> later_;
  bool waiting_ = false, isKept_ = false, didNotFit_ = false;
  bool first_ = true;  // the row read ahead
  long count_ = 0;
};

}  // namespace platform::sqlserver
