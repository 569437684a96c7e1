#pragma once
// A thin wrapper around an SQLite connection. It caches prepared statements by their text, provides the server's collation, and throws
// SqliteFailure instead of returning result codes.

#include <sqlite3.h>

#include <cstdint>
#include <initializer_list>
#include <list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/values/types.h"

namespace platform::sqlserver {

struct SqliteFailure {
  int code;  // SQLite's extended result code
  std::string text;

  // Whether the statement only reads databases, and therefore writes nothing but temporary files.
  bool isInQuery = false;
};

class Sqlite;

// A statement that is borrowed from the cache of its Sqlite. The destructor resets the statement and returns it to the cache.
class PreparedStatement {
 public:
  PreparedStatement(PreparedStatement&& other) noexcept;
  PreparedStatement& operator=(PreparedStatement&&) = delete;
  ~PreparedStatement();

  sqlite3_stmt* handle() const { return statement_; }

  // Moves to the next row. Returns false if there is none.
  bool step();

  // These read the current row. Columns count from 0.
  std::int64_t integer(int column) const { return sqlite3_column_int64(statement_, column); }
  std::string text(int column) const;
  Datum datum(int column) const;

 private:
  friend class Sqlite;
  PreparedStatement(Sqlite& owner, std::string sql, sqlite3_stmt* statement);

  Sqlite* owner_;
  std::string sql_;
  sqlite3_stmt* statement_;
};

class Sqlite {
 public:
  // The file must exist, even if it is empty. This also applies to those that the connection attaches.
  explicit Sqlite(const std::string& file);
  Sqlite(const Sqlite&) = delete;
  ~Sqlite();

  sqlite3* handle() const { return handle_; }

  // Prepares `sql` and binds copies of `parameters` to it, in order.
  PreparedStatement query(std::string_view sql, std::initializer_list<Datum> parameters = {});

  // Like `query`, but the parameters are not copied and must outlive the statement. Those that `sql` does not use are ignored.
  PreparedStatement queryBorrowing(std::string_view sql, std::span<const Datum> parameters);

  // Runs `sql` to its end.
  void run(std::string_view sql, std::initializer_list<Datum> parameters = {});

  // Makes every statement be prepared anew at its next use.
  void clearStatementCache();

 private:
  friend class PreparedStatement;

  struct CachedStatement {
    std::string sql;
    sqlite3_stmt* statement;
  };

  PreparedStatement prepare(std::string_view sql);
  void returnToCache(std::string sql, sqlite3_stmt* statement);
  SqliteFailure lastFailure() const;
  SqliteFailure lastFailure(int systemError) const;

  sqlite3* handle_ = nullptr;

  // The most recently used statement comes first.
  std::list<CachedStatement> cache_;
};

// These read a value of SQLite. The views are valid as long as the value is.
Datum toDatum(sqlite3_value* value);

inline std::string_view textView(sqlite3_value* value) {
  const char* text = reinterpret_cast<const char*>(sqlite3_value_text(value));
  return text ? std::string_view(text, sqlite3_value_bytes(value)) : std::string_view();
}

inline std::string_view blobView(sqlite3_value* value) {
  const char* bytes = static_cast<const char*>(sqlite3_value_blob(value));
  return bytes ? std::string_view(bytes, sqlite3_value_bytes(value)) : std::string_view();
}

// Appended to a text expression or column definition, this makes SQLite compare with `compareTexts`.
constexpr char collateClause[] = " COLLATE dictionary";

// The name in double quotes, for use in SQLite's SQL.
std::string quoteIdentifier(std::string_view name);

// Quotes each of the names and puts `prefix` before it.
std::vector<std::string> quoteIdentifiers(const std::vector<std::string>& names, const std::string& prefix = "");

// The value as a literal of SQLite's SQL that can safely follow any operator.
std::string sqlLiteral(const Datum& value);

}  // namespace platform::sqlserver
