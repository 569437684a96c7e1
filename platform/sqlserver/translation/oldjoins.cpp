#include "platform/sqlserver/translation/oldjoins.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "platform/sqlserver/translation/expressiontranslator.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// Tables are given by their indexes in the scope.
using TableSet = std::set<std::size_t>;

void collectAndTerms(const Expression& condition, std::vector<const Expression*>& terms) {
  if (condition.kind != Expression::Kind::logicalAnd) return terms.push_back(&condition);
  for (const Expression& operand : condition.operands) collectAndTerms(operand, terms);
}

class OldJoinTranslator {
 public:
  OldJoinTranslator(TranslationState& state, Scope& scope) : state_(state), scope_(scope), translator_(state, scope) {}

  void addTerm(const Expression& term) {
    const GroupingCheck::Mark start = state_.grouping.mark();
    std::string sql = term.kind == Expression::Kind::outerJoin ? addJoin(term) : translator_.condition(term);
    terms_.push_back({std::move(sql), state_.grouping.tablesUsed(start, scope_)});
  }

  // The tables are joined from the last to the first, so that each term goes to the last inner table that it names.
  std::string clauses(std::span<const std::string> tableSql) {
    const std::vector<std::size_t> order = innerTablesInOrder();
    std::string joins;
    for (auto inner = order.rbegin(); inner != order.rend(); ++inner)
      joins.insert(0, " LEFT JOIN " + tableSql[*inner] + " ON " + takeTermsThatName(*inner));

    std::vector<std::string> preserved;
    for (std::size_t table = 0; table < tableSql.size(); table++) {
      scope_.tables[table].isOptional = preservedTablesOf_.contains(table);
      if (!scope_.tables[table].isOptional) preserved.push_back(tableSql[table]);
    }
    return " FROM " + join(",", preserved) + joins + (terms_.empty() ? "" : " WHERE " + conjunction(terms_));
  }

 private:
  struct Term {
    std::string sql;
    TableSet tables;
  };

  static std::string conjunction(std::span<const Term> terms) {
    std::vector<std::string> conditions;
    for (const Term& term : terms) conditions.push_back(term.sql);
    return join(" AND ", conditions);
  }

  std::string addJoin(const Expression& term) {
    const GroupingCheck::Mark start = state_.grouping.mark();
    const TypedSql preservedValue = translator_.value(term.operands[0]);
    const TableSet preserved = state_.grouping.tablesUsed(start, scope_);

    const GroupingCheck::Mark middle = state_.grouping.mark();
    const TypedSql innerValue = translator_.value(term.operands[1]);
    const TableSet inner = state_.grouping.tablesUsed(middle, scope_);
    if (preserved.empty() || inner.size() != 1)
      throw ServerError(ErrorCode::invalidOuterJoin, {"unless it relates two tables of its query"});

    preservedTablesOf_[*inner.begin()].insert(preserved.begin(), preserved.end());
    return translator_.comparison(preservedValue, "=", innerValue);
  }

  // An inner table can itself be preserved by a further join, and must then come first.
  std::vector<std::size_t> innerTablesInOrder() const {
    std::vector<std::size_t> order;
    std::map<std::size_t, TableSet> waiting = preservedTablesOf_;
    const auto isWaiting = [&](std::size_t table) { return waiting.contains(table); };

    while (!waiting.empty()) {
      const auto next = std::ranges::find_if(waiting, [&](const auto& entry) { return std::ranges::none_of(entry.second, isWaiting); });
      if (next == waiting.end()) throw ServerError(ErrorCode::invalidOuterJoin, {"in a circle of tables"});
      order.push_back(next->first);
      waiting.erase(next);
    }
    return order;
  }

  std::string takeTermsThatName(std::size_t table) {
    const auto taken = std::ranges::stable_partition(terms_, [&](const Term& term) { return !term.tables.contains(table); });
    const std::string sql = conjunction(taken);
    terms_.erase(taken.begin(), taken.end());
    return sql;
  }

  TranslationState& state_;
  Scope& scope_;
  const ExpressionTranslator translator_;
  std::vector<Term> terms_;

  // The keys are the inner tables.
  std::map<std::size_t, TableSet> preservedTablesOf_;
};

}  // namespace

bool hasOldOuterJoin(const std::optional<Expression>& where) {
  std::vector<const Expression*> terms;
  if (where) collectAndTerms(*where, terms);
  return std::ranges::count(terms, Expression::Kind::outerJoin, &Expression::kind) > 0;
}

std::string translateOldOuterJoins(TranslationState& state, Scope& scope, std::span<const std::string> tableSql, const Expression& where) {
  std::vector<const Expression*> terms;
  collectAndTerms(where, terms);

  OldJoinTranslator translator(state, scope);
  for (const Expression* term : terms) translator.addTerm(*term);
  return translator.clauses(tableSql);
}

}  // namespace platform::sqlserver
