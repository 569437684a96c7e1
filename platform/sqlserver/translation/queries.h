#pragma once
// Translates SELECT, UNION and ORDER BY, for whole statements and for subqueries.

#include <cstddef>
#include <string>
#include <vector>

#include "platform/sqlserver/syntax/ast.h"
#include "platform/sqlserver/translation/scope.h"
#include "platform/sqlserver/translation/translationstate.h"
#include "platform/sqlserver/translation/typedsql.h"

namespace platform::sqlserver {

// The select list is not yet text, so that a UNION or IN can still convert its values.
struct TranslatedSelect {
  bool isUnionAll = false;
  bool distinct = false;
  std::vector<TypedSql> items{};
  std::vector<std::string> itemNames{};

  // The SQL from FROM to HAVING.
  std::string clauses{};

  bool hasAtMostOneRow = false;

  // True if every result row is one row of one table.
  bool isUpdatable = false;
};

struct TranslatedQuery {
  // The items of all selects of a union have the same types.
  std::vector<TranslatedSelect> selects{};

  std::vector<std::string> sortKeys{};

  // The first select gives the result its names and types.
  const TranslatedSelect& first() const { return selects.front(); }

  std::string sql(SqlBuilder& builder) const;
};

// The name of a result column in the translated SQL. `index` counts from 0.
inline std::string resultColumnAlias(std::size_t index) { return "c" + std::to_string(index + 1); }

// `outer` is the scope of the enclosing query, or null.
TranslatedQuery translateQuery(TranslationState& state, const Query& query, const Scope* outer);

// Throws a ServerError if the query has more than one column.
TranslatedQuery translateSingleColumnQuery(TranslationState& state, const Query& query, const Scope& outer);

}  // namespace platform::sqlserver
