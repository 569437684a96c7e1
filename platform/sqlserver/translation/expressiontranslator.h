#pragma once
// Translates the values and conditions of one clause. The object is small and never changes: a subquery or the argument of an aggregate
// gets a translator of its own. The functions are spread over several sources by subject, as the comments below show.

#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/functions/functions.h"
#include "platform/sqlserver/syntax/ast.h"
#include "platform/sqlserver/translation/scope.h"
#include "platform/sqlserver/translation/translationstate.h"
#include "platform/sqlserver/translation/typedsql.h"

namespace platform::sqlserver {

class ExpressionTranslator {
 public:
  // Whether the clause may contain aggregates, and if not, why.
  enum class Aggregates { allowed, notInThisClause, notInAnAggregate };

  ExpressionTranslator(TranslationState& state, Scope& scope, Aggregates aggregates = Aggregates::notInThisClause)
      : state_(state), builder_(state.builder), scope_(scope), aggregates_(aggregates) {}

  TypedSql value(const Expression& expression) const;
  TypedSql columnValue(const ResolvedColumn& column) const;

  // The result can be combined with NOT, AND and OR without further parentheses.
  std::string condition(const Expression& expression) const;
  std::string comparison(const TypedSql& left, const std::string& comparisonOperator, const TypedSql& right) const;

 private:
  // Values (values.cpp)
  TypedSql valueByKind(const Expression& expression) const;
  std::vector<TypedSql> operandValues(const Expression& expression) const;
  TypedSql variable(const std::string& name) const;
  TypedSql arithmetic(const Expression& chain) const;
  TypedSql caseExpression(const Expression& expression) const;
  TypedSql conversion(const Expression& expression) const;
  TypedSql scalarSubquery(const Query& query) const;

  // Function calls (calls.cpp)
  TypedSql call(const Expression& expression) const;
  TypedSql coalesce(const Expression& expression) const;
  TypedSql nullIf(const Expression& expression) const;
  TypedSql builtInCall(const Function& function, const Expression& expression) const;
  TypedSql argumentFor(Parameter parameter, const Expression& argument) const;
  TypedSql aggregate(const Expression& expression) const;

  // Conditions (conditions.cpp)
  std::string logicalChain(const Expression& expression, std::string_view separator) const;
  std::string between(const Expression& expression) const;
  std::string inList(const Expression& expression) const;
  std::string inSubquery(const Expression& expression) const;
  std::string like(const Expression& expression) const;

  TranslationState& state_;
  SqlBuilder& builder_;
  Scope& scope_;
  const Aggregates aggregates_;
};

}  // namespace platform::sqlserver
