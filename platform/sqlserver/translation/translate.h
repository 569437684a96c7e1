#pragma once
// One statement and the catalog become SQLite's text, the values bound to it, and the columns of its result.

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/sqlserver/functions/functions.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

struct ResultColumn {
  std::string name;
  Type type;
  bool identity = false, updatable = false;
};
struct Translation {
  std::string sql{};
  std::vector<Datum> values{};          // ?1 …
  std::vector<ResultColumn> columns{};  // of a query
  std::string lockedDatabase{};         // a query that keeps its rows from being changed
  const Table* table = nullptr;         // of a change
  bool byTimestamp = false;             // a change of the row with the timestamp that was given
  std::string hits{};                   // of an update: a query, with the same values, for the rows that it changes
};

struct StatementContext {  // where a statement stands
  Catalog& catalog;
  const ConnectionState& surroundings;
  const Table* identityInsert = nullptr;  // the table that takes given identity values
};

Translation translate(const StatementContext& scene, const Query& query);
Translation translate(const StatementContext& scene, const Insert& insert);
Translation translate(const StatementContext& scene, const Update& update);
Translation translate(const StatementContext& scene, const Delete& remove);

// A condition on the new row of a table, for a trigger: nothing is bound.
std::string translateCheck(const StatementContext& scene, const Table& table, const Expression& condition);
const Table& findTable(const StatementContext& scene, const ObjectName& name);            // throws 208
const Table& findChangeableTable(const StatementContext& scene, const ObjectName& name);  // throws 259 too

}  // namespace platform::sqlserver
