// The functions of ExpressionTranslator for conditions.

#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/translation/expressiontranslator.h"
#include "platform/sqlserver/translation/queries.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {

std::string ExpressionTranslator::condition(const Expression& expression) const {
  const auto enclose = [&](const std::string& test) { return (expression.negated ? "(NOT " : "(") + test + ")"; };

  switch (expression.kind) {
    case Expression::Kind::logicalAnd:
      return logicalChain(expression, " AND ");
    case Expression::Kind::logicalOr:
      return logicalChain(expression, " OR ");
    case Expression::Kind::logicalNot:
      return "(NOT " + condition(expression.operands[0]) + ")";
    case Expression::Kind::comparison: {
      const std::vector<TypedSql> sides = operandValues(expression);
      return comparison(sides[0], expression.text, sides[1]);
    }
    case Expression::Kind::between:
      return enclose(between(expression));
    case Expression::Kind::inList:
      return enclose(inList(expression));
    case Expression::Kind::inSubquery:
      return enclose(inSubquery(expression));
    case Expression::Kind::like:
      return enclose(like(expression));
    case Expression::Kind::isNull:
      return "(" + builder_.sqlOf(value(expression.operands[0])) + (expression.negated ? " IS NOT NULL)" : " IS NULL)");
    case Expression::Kind::exists:
      return "EXISTS(" + translateQuery(state_, *expression.query, &scope_).sql(builder_) + ")";
    case Expression::Kind::outerJoin:
      throw ServerError(ErrorCode::invalidOuterJoin, {"beside OR or NOT, or outside the WHERE clause of a query"});
    case Expression::Kind::timestampEqual:
      throw notSupported("tsequal beside OR or NOT");
    default:
      throw notSupported("a value as a condition");
  }
}

std::string ExpressionTranslator::logicalChain(const Expression& expression, std::string_view separator) const {
  std::vector<std::string> conditions;
  for (const Expression& operand : expression.operands) conditions.push_back(condition(operand));
  return "(" + join(separator, conditions) + ")";
}

std::string ExpressionTranslator::comparison(const TypedSql& left, const std::string& comparisonOperator, const TypedSql& right) const {
  const bool isNullTest = (left.equalsNulls || right.equalsNulls) && (comparisonOperator == "=" || comparisonOperator == "<>");
  if (isNullTest)
    return "(" + builder_.sqlOf(left.equalsNulls ? right : left) + (comparisonOperator == "=" ? " IS NULL)" : " IS NOT NULL)");

  const std::vector<std::string> sides = builder_.comparableSqlOf({left, right});
  return "(" + sides[0] + comparisonOperator + sides[1] + ")";
}

std::string ExpressionTranslator::between(const Expression& expression) const {
  const std::vector<std::string> operands = builder_.comparableSqlOf(operandValues(expression));
  return operands[0] + " BETWEEN " + operands[1] + " AND " + operands[2];
}

std::string ExpressionTranslator::inList(const Expression& expression) const {
  const std::vector<std::string> operands = builder_.comparableSqlOf(operandValues(expression));
  return operands[0] + " IN (" + join(",", {operands.begin() + 1, operands.end()}) + ")";
}

std::string ExpressionTranslator::inSubquery(const Expression& expression) const {
  const TypedSql tested = value(expression.operands[0]);
  TranslatedQuery subquery = translateSingleColumnQuery(state_, *expression.query, scope_);
  TypedSql& item = subquery.selects[0].items[0];

  // The column of a union is converted outside the union, and that of a single SELECT in place.
  if (subquery.selects.size() > 1) {
    const TypedSql unionColumn{.sql = resultColumnAlias(0), .type = item.type, .isUntyped = item.isUntyped};
    const std::vector<std::string> sides = builder_.comparableSqlOf({tested, unionColumn});
    return sides[0] + " IN (SELECT " + sides[1] + " FROM (" + subquery.sql(builder_) + "))";
  }

  const std::vector<std::string> sides = builder_.comparableSqlOf({tested, item});
  item = {sides[1], item.type};
  return sides[0] + " IN (" + subquery.sql(builder_) + ")";
}

std::string ExpressionTranslator::like(const Expression& expression) const {
  std::vector<std::string> arguments;
  for (const Expression& operand : expression.operands) arguments.push_back(builder_.paddedSqlOf(argumentFor(Parameter::text, operand)));
  return sqlCall(internal::like, arguments);
}

}  // namespace platform::sqlserver
