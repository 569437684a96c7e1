// The functions of ExpressionTranslator for values other than function calls.

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/sqlserver/translation/arithmetic.h"
#include "platform/sqlserver/translation/expressiontranslator.h"
#include "platform/sqlserver/translation/queries.h"

namespace platform::sqlserver {
namespace {

// The SQL for CASE, NULLIF and AVG repeats an operand, so nesting them multiplies its length. This limit stops that growth.
constexpr std::size_t maxValueSqlLength = 1 << 20;

constexpr char serverVersion[] = "SQL Server 6.50";

TypedSql integerConstant(std::int64_t number) { return TypedSql::ofConstant(number, typeOf(TypeKind::integer).notNull()); }

TypedSql nameConstant(const std::string& text) {
  return TypedSql::ofConstant(text, sizedType(TypeKind::varChars, std::max<std::int64_t>(maxNameLength, text.size())).notNull());
}

TypedSql identityConstant(const std::optional<std::int64_t>& identity) {
  if (!identity) return TypedSql::ofConstant({}, typeOf(TypeKind::integer));

  const bool fitsInt = *identity >= INT32_MIN && *identity <= INT32_MAX;
  return TypedSql::ofConstant(*identity, fitsInt ? typeOf(TypeKind::integer) : decimalType(maxNarrowPrecision, 0));
}

struct GlobalVariable {
  std::string_view name;
  TypedSql (*read)(const ConnectionState& connection);
};

constexpr GlobalVariable globalVariables[] = {
    {"@@identity", [](const ConnectionState& connection) { return identityConstant(connection.lastIdentity); }},
    {"@@trancount", [](const ConnectionState& connection) { return integerConstant(connection.transactionCount); }},
    {"@@rowcount", [](const ConnectionState& connection) { return integerConstant(connection.lastRowCount); }},
    {"@@error", [](const ConnectionState& connection) { return integerConstant(connection.lastErrorNumber); }},
    {"@@spid", [](const ConnectionState& connection) { return integerConstant(connection.processId); }},
    {"@@servername", [](const ConnectionState& connection) { return nameConstant(connection.serverName); }},
    {"@@version", [](const ConnectionState&) { return nameConstant(serverVersion); }},
    {"@@langid", [](const ConnectionState&) { return TypedSql::ofConstant(0, typeOf(TypeKind::smallInt).notNull()); }},
};

TypedSql variableValue(const StatementContext& context, const std::string& name) {
  if (context.variables) {
    const auto local = context.variables->find(name);
    if (local != context.variables->end()) return TypedSql::ofConstant(local->second.value, local->second.type);
  }

  const auto* global = std::ranges::find(globalVariables, name, &GlobalVariable::name);
  if (global == std::end(globalVariables)) throw ServerError(ErrorCode::undeclaredVariable, {name});
  return global->read(context.connection);
}

}  // namespace

TypedSql ExpressionTranslator::value(const Expression& expression) const {
  const GroupingCheck::Mark start = state_.grouping.mark();
  TypedSql result = valueByKind(expression);
  if (result.sql.size() > maxValueSqlLength) throw tooComplex();

  state_.grouping.allowIfGroupKey(start, result.sql);
  return result;
}

TypedSql ExpressionTranslator::valueByKind(const Expression& expression) const {
  switch (expression.kind) {
    case Expression::Kind::literal:
      // Whoever means the column would change the wrong rows.
      if (!expression.text.empty() && scope_.hasColumn(expression.text))
        throw notSupported("the column \"" + expression.text + "\" in double quotes, which are those of a text; write [" + expression.text +
                           "]");
      return TypedSql::ofConstant(expression.value, expression.type);
    case Expression::Kind::nullKeyword:
      return TypedSql::nullKeyword();
    case Expression::Kind::column:
    case Expression::Kind::identityColumn:
      return columnValue(scope_.resolve(expression));
    case Expression::Kind::rowId:
      return {.sql = scope_.tables.front().sqlAlias + "." + rowIdColumn, .type = decimalType(maxNarrowPrecision, 0).notNull()};
    case Expression::Kind::variable:
      return variable(expression.text);
    case Expression::Kind::unaryMinus:
      return translateUnaryMinus(builder_, value(expression.operands[0]));
    case Expression::Kind::bitwiseNot:
      return translateBitwiseNot(builder_, value(expression.operands[0]));
    case Expression::Kind::arithmetic:
      return arithmetic(expression);
    case Expression::Kind::searchedCase:
    case Expression::Kind::simpleCase:
      return caseExpression(expression);
    case Expression::Kind::call:
      return call(expression);
    case Expression::Kind::conversion:
      return conversion(expression);
    case Expression::Kind::subquery:
      return scalarSubquery(*expression.query);
    case Expression::Kind::allColumns:
      throw notSupported("* in an expression");
    default:
      throw notSupported("a condition as a value");
  }
}

std::vector<TypedSql> ExpressionTranslator::operandValues(const Expression& expression) const {
  std::vector<TypedSql> values;
  for (const Expression& operand : expression.operands) values.push_back(value(operand));
  return values;
}

TypedSql ExpressionTranslator::columnValue(const ResolvedColumn& resolved) const {
  const TableColumn& column = *resolved.column;
  state_.context.requireRight(Action::select, *resolved.table->table, &column);
  TypedSql result{.sql = resolved.table->sqlAlias + "." + quoteIdentifier(column.name), .type = column.type, .column = &column};

  // A char column keeps its type, because one that allows nulls would lose its padding.
  if (resolved.table->isOptional && !column.type.isBlankPadded()) result.type.nullable = true;

  const GroupingCheck::Mark start = state_.grouping.mark();
  state_.grouping.recordUse(resolved);
  state_.grouping.allowIfGroupKey(start, result.sql);
  return result;
}

TypedSql ExpressionTranslator::variable(const std::string& name) const {
  TypedSql result = variableValue(state_.context, name);
  result.equalsNulls = result.isNullConstant();
  return result;
}

TypedSql ExpressionTranslator::arithmetic(const Expression& chain) const {
  const GroupingCheck::Mark start = state_.grouping.mark();
  ArithmeticChain calculation(builder_, value(chain.operands[0]));

  for (std::size_t i = 0; i < chain.text.size(); i++) {
    calculation.append(chain.text[i], value(chain.operands[i + 1]));

    // The start of a chain may be a group key, like a + b in a + b + count(*).
    state_.grouping.allowIfGroupKey(start, calculation.result().sql);
  }
  return calculation.result();
}

// A simple CASE becomes a searched one, because each of its comparisons may need conversions of its own.
TypedSql ExpressionTranslator::caseExpression(const Expression& expression) const {
  const std::vector<Expression>& operands = expression.operands;
  std::size_t next = 0;
  std::optional<TypedSql> tested;
  if (expression.kind == Expression::Kind::simpleCase) tested = value(operands[next++]);

  std::vector<std::string> conditions;
  std::vector<TypedSql> results;
  for (; next + 1 < operands.size(); next += 2) {
    if (tested && tested->sql.size() * conditions.size() > maxValueSqlLength) throw tooComplex();
    conditions.push_back(tested ? comparison(*tested, "=", value(operands[next])) : condition(operands[next]));
    results.push_back(value(operands[next + 1]));
  }
  const bool hasElse = next < operands.size();
  if (hasElse) results.push_back(value(operands[next]));

  const Type type = builder_.unify(results).withNullable(true);
  std::string sql = "(CASE";
  for (std::size_t i = 0; i < conditions.size(); i++) sql += " WHEN " + conditions[i] + " THEN " + builder_.paddedSqlOf(results[i]);
  if (hasElse) sql += " ELSE " + builder_.paddedSqlOf(results.back());
  return {sql + " END)", type};
}

TypedSql ExpressionTranslator::conversion(const Expression& expression) const {
  std::vector<TypedSql> operands = operandValues(expression);

  // A variable is converted only when the statement gets there, because a CASE may guard against values that cannot be converted.
  if (expression.operands[0].kind == Expression::Kind::variable) operands[0] = {builder_.sqlOf(operands[0]), operands[0].type};

  int style = 0;
  if (operands.size() > 1) {
    const TypedSql& given = operands[1];
    if (!given.constant || given.isNullConstant() || given.type.kind != TypeKind::integer)
      throw notSupported("a style that is no plain number");
    style = int(std::get<std::int64_t>(*given.constant));
  }
  return builder_.convertExplicitly(operands[0], expression.type, style);
}

TypedSql ExpressionTranslator::scalarSubquery(const Query& query) const {
  const TranslatedQuery subquery = translateSingleColumnQuery(state_, query, scope_);
  const Type type = subquery.first().items[0].type.varying().withNullable(true);
  const std::string sql = subquery.sql(builder_);
  if (subquery.selects.size() == 1 && subquery.first().hasAtMostOneRow) return {"(" + sql + ")", type};

  // SQLite would take the first of several rows, where T-SQL reports an error.
  return {"(SELECT " + sqlCall(internal::singleValue, {resultColumnAlias(0)}) + " FROM (" + sql + "))", type};
}

}  // namespace platform::sqlserver
