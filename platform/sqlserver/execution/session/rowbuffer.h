#pragma once
// Keeps rows of a query that the client has not read yet. SQLite holds a few megabytes of them in memory and writes the others to a
// temporary file, so that a program with a large half retrieved result does not run out of memory.

#include "platform/sqlserver/storage/sqlite.h"

namespace platform::sqlserver {

class RowBuffer {
 public:
  explicit RowBuffer(int columnCount);

  // Appends a copy of a statement's current row. Do not call this after the first `next`.
  void append(sqlite3_stmt* row);

  // Moves to the next row, at first to the first one. Returns false if there is none.
  bool next() { return select_.step(); }

  // The statement from which the values of the current row can be read.
  sqlite3_stmt* currentRow() const { return select_.handle(); }

 private:
  const int columnCount_;
  Sqlite file_;
  PreparedStatement insert_;
  PreparedStatement select_;
};

}  // namespace platform::sqlserver
