#include "platform/sqlserver/execution/session/rowbuffer.h"

#include <string>
#include <vector>

#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// SQLite gives a database without a name a temporary file, which nobody else can open.
constexpr char temporaryFile[] = "";

// The columns have no types, so they take every value as it is. The transaction stays open, because there is nothing to commit.
PreparedStatement createTable(Sqlite& file, int columnCount) {
  std::vector<std::string> columns;
  for (int number = 0; number < columnCount; number++) columns.push_back("c" + std::to_string(number));

  file.run("PRAGMA journal_mode = OFF");
  file.run("BEGIN");
  file.run("CREATE TABLE buffer (" + join(", ", columns) + ")");
  return file.query("INSERT INTO buffer VALUES (" + join(", ", std::vector<std::string>(columns.size(), "?")) + ")");
}

}  // namespace

RowBuffer::RowBuffer(int columnCount)
    : columnCount_(columnCount),
      file_(temporaryFile),
      insert_(createTable(file_, columnCount)),
      select_(file_.query("SELECT * FROM buffer ORDER BY rowid")) {}

void RowBuffer::append(sqlite3_stmt* row) {
  for (int column = 0; column < columnCount_; column++) {
    sqlite3_bind_value(insert_.handle(), column + 1, sqlite3_column_value(row, column));
  }
  insert_.step();
  sqlite3_reset(insert_.handle());
}

}  // namespace platform::sqlserver
