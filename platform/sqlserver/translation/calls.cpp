// The functions of ExpressionTranslator for function calls and aggregates.

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/translation/expressiontranslator.h"
#include "platform/sqlserver/values/dates.h"
#include "platform/sqlserver/values/decimal.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

constexpr std::string_view aggregateNames[] = {"count", "sum", "avg", "min", "max"};

// The average of decimals has at least this many places.
constexpr int minAverageScale = 6;

ServerError wrongArgumentCount(const Expression& call) { return ServerError(ErrorCode::wrongArgumentCount, {call.text}); }

bool passesOwnType(Parameter parameter) {
  return parameter == Parameter::anyNumber || parameter == Parameter::numberToRound || parameter == Parameter::anyValue;
}

TypedSql datePartArgument(const Expression& argument) {
  const auto part = argument.kind == Expression::Kind::column ? parseDatePart(argument.text) : std::nullopt;
  if (!part) throw ServerError(ErrorCode::invalidColumnName, {argument.text});
  return {sqlLiteral(std::string(datePartName(*part))), nameType()};
}

// The type in which a function calculates with a number of this type and returns its result.
Type calculationType(Parameter parameter, const Type& type) {
  if (!type.isNumber()) return typeOf(TypeKind::floating);

  // An integer literal has only the precision of its digits, which need not hold the result.
  if (type.isInteger()) return typeOf(type.kind);

  Type result = type;
  if (parameter == Parameter::numberToRound && type.isDecimal() && type.precision < maxPrecision) {
    result.precision++;
    result.length++;
  }
  return result;
}

// `argument` is the SQL between the parentheses of the aggregate.
TypedSql sumOf(const std::string& argument, const Type& type) {
  if (!type.isNumber() || type.kind == TypeKind::bit) throw invalidOperand(type);
  if (type.isDecimal()) return {sqlCall(internal::decimalSum, {argument}), decimalType(maxPrecision, type.scale)};

  const TypeKind kind = type.isInteger() ? TypeKind::integer : type.isMoney() ? TypeKind::money : TypeKind::floating;
  return {"sum(" + argument + ")", typeOf(kind)};
}

// SQLite's own average is a float. Without rows the sum is null, so the count of zero is never divided by.
TypedSql averageOf(const std::string& argument, const Type& type) {
  const TypedSql sum = sumOf(argument, type);
  const std::string count = "count(" + argument + ")";
  if (!type.isDecimal()) return {"(" + sum.sql + "/" + count + ")", sum.type};

  const Type result = decimalType(maxPrecision, std::max(minAverageScale, type.scale));
  const std::string countType = sqlTypeArgument(typeOf(TypeKind::integer));
  return {sqlCall(internal::arithmetic('/'), {sum.sql, sqlTypeArgument(sum.type), count, countType, sqlTypeArgument(result)}), result};
}

}  // namespace

TypedSql ExpressionTranslator::call(const Expression& expression) const {
  const std::string& name = expression.text;
  if (std::ranges::count(aggregateNames, name) > 0) return aggregate(expression);
  if (name == "isnull" || name == "coalesce") return coalesce(expression);
  if (name == "nullif") return nullIf(expression);

  const Function* function = findFunction(name);
  if (!function) throw ServerError(ErrorCode::unknownFunction, {name});
  return builtInCall(*function, expression);
}

TypedSql ExpressionTranslator::coalesce(const Expression& expression) const {
  if (expression.operands.size() < 2) throw wrongArgumentCount(expression);
  std::vector<TypedSql> values = operandValues(expression);
  const Type type = builder_.unify(values).varying();

  std::vector<std::string> arguments;
  for (const TypedSql& argument : values) arguments.push_back(builder_.paddedSqlOf(argument));
  const bool isNullable = std::ranges::all_of(values, [](const TypedSql& argument) { return argument.type.nullable; });
  return {"coalesce(" + join(",", arguments) + ")", type.withNullable(isNullable)};
}

TypedSql ExpressionTranslator::nullIf(const Expression& expression) const {
  if (expression.operands.size() != 2) throw wrongArgumentCount(expression);
  const std::vector<TypedSql> values = operandValues(expression);

  const std::string areEqual = comparison(values[0], "=", values[1]);
  return {"(CASE WHEN " + areEqual + " THEN NULL ELSE " + builder_.paddedSqlOf(values[0]) + " END)", values[0].type.withNullable(true)};
}

TypedSql ExpressionTranslator::builtInCall(const Function& function, const Expression& expression) const {
  const bool hasOnlyNull = expression.operands.size() == 1 && expression.operands[0].kind == Expression::Kind::nullKeyword;
  const std::size_t count = function.takesNullAsOmitted && hasOnlyNull ? 0 : expression.operands.size();
  if (count > function.parameters.size() || count + function.optionalCount < function.parameters.size())
    throw wrongArgumentCount(expression);

  std::vector<std::string> arguments;
  std::vector<Type> types;
  for (std::size_t i = 0; i < count; i++) {
    const TypedSql argument = argumentFor(function.parameters[i], expression.operands[i]);
    arguments.push_back(builder_.paddedSqlOf(argument));
    types.push_back(argument.type);
  }
  for (std::size_t i = 0; i < count; i++) {
    if (passesOwnType(function.parameters[i])) arguments.push_back(sqlTypeArgument(types[i]));
  }
  return {sqlCall(function.sqlName(), arguments), function.resultType(types).withNullable(true)};
}

TypedSql ExpressionTranslator::argumentFor(Parameter parameter, const Expression& argument) const {
  if (parameter == Parameter::datePart) return datePartArgument(argument);

  const TypedSql given = value(argument);
  switch (parameter) {
    case Parameter::text:
      return given.type.isText() ? given : builder_.convertImplicitly(given, sizedType(TypeKind::varChars, maxStringLength));
    case Parameter::integer:
      return builder_.convertImplicitly(given, typeOf(TypeKind::integer));
    case Parameter::floating:
      return builder_.convertImplicitly(given, typeOf(TypeKind::floating));
    case Parameter::dateTime:
      return builder_.convertImplicitly(given, typeOf(TypeKind::dateTime));
    case Parameter::anyNumber:
    case Parameter::numberToRound:
      return builder_.convertImplicitly(given, calculationType(parameter, given.type));
    default:
      return given;
  }
}

TypedSql ExpressionTranslator::aggregate(const Expression& expression) const {
  if (aggregates_ == Aggregates::notInAnAggregate) throw notSupported("an aggregate in an aggregate");
  if (aggregates_ == Aggregates::notInThisClause) throw notSupported("an aggregate outside of a select list");
  if (expression.operands.size() != 1) throw wrongArgumentCount(expression);
  scope_.hasAggregate = true;

  const std::string& name = expression.text;
  const Type countType = typeOf(TypeKind::integer).notNull();
  if (expression.operands[0].kind == Expression::Kind::allColumns) {
    if (name != "count") throw ServerError(ErrorCode::unknownFunction, {name + "(*)"});
    return {"count(*)", countType};
  }

  const GroupingCheck::Mark start = state_.grouping.mark();
  const TypedSql operand = ExpressionTranslator(state_, scope_, Aggregates::notInAnAggregate).value(expression.operands[0]);
  state_.grouping.allowInAggregate(start, scope_);

  const std::string argument = (expression.distinct ? "DISTINCT " : "") + builder_.collatedSqlOf(operand);
  if (name == "sum") return sumOf(argument, operand.type);
  if (name == "avg") return averageOf(argument, operand.type);
  return {name + "(" + argument + ")", name == "count" ? countType : operand.type.varying().withNullable(true)};
}

}  // namespace platform::sqlserver
