#pragma once
// The rows of a running query. They are fetched from SQLite one at a time and converted from their stored form into the client's values.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/execution/session/rowbuffer.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/translation/translate.h"

namespace platform::sqlserver {

// The constructor, `next` and `bufferRemainingRows` run the query, so they can throw a ServerError or SqliteFailure.
class ResultSet {
 public:
  // Runs the query up to its first row. Text and image values are cut to `textLimit` bytes.
  ResultSet(Sqlite& sqlite, QueryTranslation query, std::size_t textLimit);

  // Before the first `next`, this is exact. Afterwards it may stay true until `next` has found the end.
  bool mayHaveMoreRows() const { return mayHaveMoreRows_; }

  // Moves to the next row. Returns false if there is none.
  bool next();

  // Columns count from 1. `bind` returns false if the column or type does not exist.
  bool bind(int column, Bind type);
  const Value& value(int column) const { return cells_[column - 1].value; }

  // True if a number of the current row did not fit its bound type and was replaced by the nearest one that does.
  bool hasClampedValue() const { return hasClampedValue_; }

  long rowsRead() const { return rowsRead_; }

  // Reads the remaining rows into a buffer, so that the session can change their tables. If that fails, pass the error to
  // `failAfterBufferedRows`; `next` then throws it in place of the row that failed.
  void bufferRemainingRows();
  void failAfterBufferedRows(const ServerError& error) { deferredError_ = error; }

 private:
  // How a column is read. This is decided once, so that the common cases need no general conversion for each row.
  enum class Reader { integer, floating, money, narrowDecimal, wideDecimal, dateTime, smallDateTime, text, binary, converted };

  struct Cell {
    Type type{};
    Reader reader = Reader::converted;

    // The target type if the reader is `converted`.
    Type boundType{};

    Value value{};

    // The string's memory is parked here while the value is null, so that later rows need no allocation.
    std::string spareString{};

    // Makes the value a string, with any content, and returns it.
    std::string& string();
  };

  static Reader readerFor(const Type& type);
  bool advanceStatement();
  void appendToBuffer();
  void read(Cell& cell, sqlite3_value* stored);
  void readText(Cell& cell, std::string_view utf8) const;
  void readConverted(Cell& cell, sqlite3_value* stored);

  // The statement borrows the parameters, so they are declared first.
  std::vector<Datum> parameters_;
  PreparedStatement statement_;

  std::vector<Cell> cells_;
  std::size_t textLimit_;
  long rowsRead_ = 0;
  bool mayHaveMoreRows_ = false;
  bool hasClampedValue_ = false;

  // True while the statement is positioned on the first row, which the constructor has fetched ahead.
  bool hasUnreadRow_ = false;

  // If set, the next rows come from here instead of the statement.
  std::optional<RowBuffer> buffer_;

  std::optional<ServerError> deferredError_;
};

}  // namespace platform::sqlserver
