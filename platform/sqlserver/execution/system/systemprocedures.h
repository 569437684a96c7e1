#pragma once
// The server's own procedures, whose names begin with sp_. They exist in every database that has no procedure of the same name, and are
// written in C++. Each subject has a source with a table of its procedures; systemprocedures.cpp lists those tables.

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/sqlserver/execution/session/connection.h"
#include "platform/sqlserver/syntax/ast.h"
#include "platform/sqlserver/translation/translate.h"

namespace platform::sqlserver {

// One call of a system procedure. While it runs, the connection's current database is the one that the call names, as in sales..sp_tables.
struct SystemCall {
  Connection& connection;

  // One value for each parameter, in the order of the parameters and converted to their types.
  std::vector<Datum> arguments;

  // Arguments count from 0. A null is read as an empty text or as 0.
  bool isNull(std::size_t index) const { return sqlserver::isNull(arguments[index]); }
  std::string text(std::size_t index) const { return isNull(index) ? std::string() : std::get<std::string>(arguments[index]); }
  std::int64_t integer(std::size_t index) const { return isNull(index) ? 0 : std::get<std::int64_t>(arguments[index]); }
};

// The rows that a system procedure returns, given as a query in SQLite's SQL with its parameters and columns, or nullopt for no rows.
using SystemResult = std::optional<QueryTranslation>;

struct SystemProcedure {
  // The name in lower case.
  std::string_view name;

  // The parameters as CREATE PROCEDURE declares them, like "@table_name varchar(255), @table_owner varchar(255) = null".
  std::string_view parameters;

  // Checks who is calling, makes any changes inside Session::write, and throws a ServerError if the call fails.
  SystemResult (*run)(const SystemCall& call);
};

// Returns null if the server has no procedure of this name.
const SystemProcedure* findSystemProcedure(std::string_view name);

// The tables of the subjects.
std::vector<SystemProcedure> catalogProcedures();
std::vector<SystemProcedure> renamingProcedures();
std::vector<SystemProcedure> accountProcedures();

}  // namespace platform::sqlserver
