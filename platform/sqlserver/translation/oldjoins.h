#pragma once
// The outer joins that are written in the WHERE clause, as `a.k *= b.k` or `b.k =* a.k`. Both keep all rows of `a`, and make `b` an inner
// table. Every condition among the ANDs of the clause that names an inner table belongs to that table's join, so it never removes a row of
// the preserved tables.

#include <optional>
#include <span>
#include <string>

#include "platform/sqlserver/syntax/ast.h"
#include "platform/sqlserver/translation/scope.h"
#include "platform/sqlserver/translation/translationstate.h"

namespace platform::sqlserver {

bool hasOldOuterJoin(const std::optional<Expression>& where);

// Returns the FROM and WHERE clauses, with a LEFT JOIN for each inner table. `tableSql` has the translated FROM element for each table of
// `scope`. Throws a ServerError if a join does not relate tables of the scope, or if the joins form a circle.
std::string translateOldOuterJoins(TranslationState& state, Scope& scope, std::span<const std::string> tableSql, const Expression& where);

}  // namespace platform::sqlserver
