#pragma once
// What the translators of all queries and expressions in one statement share. Whatever belongs to a single query is in its Scope instead.

#include <string>
#include <vector>

#include "platform/sqlserver/translation/scope.h"
#include "platform/sqlserver/translation/translate.h"
#include "platform/sqlserver/translation/typedsql.h"

namespace platform::sqlserver {

struct TranslationState {
  explicit TranslationState(const StatementContext& statementContext, SqlBuilder::Constants constants = SqlBuilder::Constants::asParameters)
      : context(statementContext), builder(statementContext.connection.dateOrder, constants) {}

  // Returns t1, t2 and so on. Every table gets such an alias in the translated SQL, so that no scope hides a name of another.
  std::string newTableAlias(const Table& table) {
    return tableAliases.emplace("t" + std::to_string(tableAliases.size() + 1), &table).first->first;
  }

  // This is a copy, because its definer changes while the query of a view is translated.
  StatementContext context;

  SqlBuilder builder;
  GroupingCheck grouping{};
  TableAliases tableAliases{};

  // The tables in all FROM clauses so far.
  std::vector<const Table*> queriedTables{};

  // The views whose queries are being translated, from the outermost to the innermost.
  std::vector<const Table*> openViews{};

  // The number of SELECTs so far that may leave out rows of their tables.
  int filteringSelects = 0;

  // The elements of the WITH clause for the views that the outermost open view has used so far.
  std::vector<std::string> innerViews{};

  // The database of a table with a locking hint, or empty.
  std::string lockedDatabase{};
};

}  // namespace platform::sqlserver
