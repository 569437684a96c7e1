#pragma once
// The functions of T-SQL, and what else SQLite calls while a statement runs: conversions, exact arithmetic, the order of texts.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/storage/catalog.h"
#include "platform/sqlserver/storage/sqlite.h"

namespace platform::sqlserver {

// What statements can ask of the connection that runs them.
struct ConnectionState {
  std::string server{}, login{}, workstation{};
  std::string database = "master", user = "dbo", dateOrder = "mdy";
  int suid = 1, process = 1;
  std::int64_t now = 0;  // one time for a whole statement
  std::optional<std::int64_t> identity{};
  std::int64_t rowCount = 0;
  int error = 0, transactions = 0;
};

struct Orphan {  // a row that refers to nothing, as it seemed while the statement ran
  int constraint;
  std::vector<Datum> key;
};

struct CallContext {  // what SQLite's calls work on
  Catalog* catalog = nullptr;
  ConnectionState* surroundings = nullptr;
  std::string writes{};                // the database that the statement changes
  std::optional<ServerError> error{};  // why a function has failed
  std::vector<Orphan> orphans{};       // looked at again when the statement ends
  std::int64_t timestamp = 0;          // the last one given
};

void registerFunctions(Sqlite& sqlite, CallContext& running);  // both must live on
void registerCollation(Sqlite& sqlite);                        // "tsql"

// A function as an expression uses it. Parameters: t text, i whole number, f float, d date, n any number, a anything, p a part of a date;
// behind `?` they may be missing.
struct Function {
  std::string_view name, parameters;
  Type (*result)(std::span<const Type> arguments);
};
const Function* findFunction(std::string_view name);

}  // namespace platform::sqlserver
