#pragma once
// A handle of SQLite: compiled statements are kept by their text, failures are thrown.

#include <sqlite3.h>

#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "platform/sqlserver/values/types.h"

namespace platform::sqlserver {

struct SqliteFailure {
  int code;  // extended
  std::string text;
};

class Sqlite;
class PreparedStatement {  // a statement in use; goes back to its handle
 public:
  PreparedStatement(Sqlite& owner, std::string sql, sqlite3_stmt* statement)
      : owner_(&owner), sql_(std::move(sql)), statement_(statement) {}
  PreparedStatement(PreparedStatement&& other) noexcept
      : owner_(other.owner_), sql_(std::move(other.sql_)), statement_(std::exchange(other.statement_, nullptr)) {}
  PreparedStatement& operator=(PreparedStatement&&) = delete;
  ~PreparedStatement();

  sqlite3_stmt* get() const { return statement_; }
  void bind(int place, const Datum& value);  // from 1; the value must live as long as the statement runs
  bool step();                               // false: no more rows
  std::int64_t integer(int column) const { return sqlite3_column_int64(statement_, column); }
  std::string text(int column) const;
  bool isNull(int column) const { return sqlite3_column_type(statement_, column) == SQLITE_NULL; }

 private:
  Sqlite* owner_;
  std::string sql_;
  sqlite3_stmt* statement_;
};

class Sqlite {
 public:
  explicit Sqlite(const std::string& file);
  ~Sqlite();
  Sqlite(const Sqlite&) = delete;

  sqlite3* handle() const { return handle_; }
  PreparedStatement compile(std::string_view sql);
  PreparedStatement query(std::string_view sql, std::initializer_list<Datum> values);  // ready to step; only whole numbers and short texts
  void run(std::string_view sql, std::initializer_list<Datum> values = {});            // to its end
  [[noreturn]] void fail() const;

 private:
  friend class PreparedStatement;
  void giveBack(std::string sql, sqlite3_stmt* statement);

  sqlite3* handle_ = nullptr;
  std::list<std::pair<std::string, sqlite3_stmt*>> kept_;  // the one used last in front
};

std::string quoteIdentifier(std::string_view name);  // "name"
std::string literal(const Datum& value);

}  // namespace platform::sqlserver
