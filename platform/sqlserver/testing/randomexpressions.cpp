#include "platform/sqlserver/testing/randomexpressions.h"

#include <algorithm>
#include <cstdint>

namespace platform::sqlserver::model {
namespace {

// What every form needs in order to generate its operands.
struct Context {
  RandomExpressions& random;
  const VisibleTables& visible;
  int depth;

  ValueExpression value(Type type) const { return random.value(type, visible, depth); }
  Condition condition() const { return random.condition(visible, depth); }

  // A type that can be compared with `type`.
  Type comparableWith(Type type) const { return type == Type::text ? type : random.numberType(); }
};

// Values

ValueExpression constantOf(const Value& value, Type type) {
  return {literal(value, type), [=](const CurrentRows&) { return value; }};
}

ValueExpression columnOrConstant(const Context& context, Type type) {
  std::vector<ValueExpression> columns;
  for (std::size_t table = 0; table < context.visible.size(); table++) {
    for (const std::size_t column : context.visible[table].columns) {
      if (context.visible[table].table->columns[column].type == type) columns.push_back(columnOf(context.visible, table, column));
    }
  }
  if (columns.empty() || context.random.below(4) == 0) return constantOf(context.random.constant(type), type);
  return context.random.pick(columns);
}

ValueExpression binary(const ValueExpression& left, char operation, const ValueExpression& right) {
  return {"(" + left.sql + " " + operation + " " + right.sql + ")",
          [=](const CurrentRows& rows) { return calculate(left.evaluate(rows), operation, right.evaluate(rows)); }};
}

ValueExpression sumOrDifference(const Context& context, Type type) {
  const ValueExpression left = context.value(type == Type::decimal ? context.random.numberType() : type);
  const ValueExpression right = context.value(type);
  return binary(left, context.random.pick(std::string("+-")), right);
}

ValueExpression scaledByConstant(const Context& context, Type type) {
  const char operation = type == Type::integer ? context.random.pick(std::string("*/%")) : '*';
  const std::int64_t factor = context.random.pick(std::vector{-2, 1, 2, 3}) * one;
  return binary(context.value(type), operation, constantOf(factor, Type::integer));
}

ValueExpression plusNullKeyword(const Context& context, Type type) {
  return binary(context.value(type), '+', {"null", constantOf({}, type).evaluate});
}

ValueExpression negated(const Context& context, Type type) {
  const ValueExpression operand = context.value(type);
  return {"(- " + operand.sql + ")", binary(constantOf(0, type), '-', operand).evaluate};
}

ValueExpression concatenation(const Context& context, Type type) {
  const ValueExpression left = context.value(type);
  const ValueExpression right = context.value(type);
  return {"(" + left.sql + " + " + right.sql + ")",
          [=](const CurrentRows& rows) { return concatenate(left.evaluate(rows), right.evaluate(rows)); }};
}

ValueExpression isNullFunction(const Context& context, Type type) {
  const ValueExpression first = context.value(type);
  const ValueExpression second = context.value(type);
  return {"isnull(" + first.sql + ", " + second.sql + ")",
          [=](const CurrentRows& rows) { return isNull(first.evaluate(rows)) ? second.evaluate(rows) : first.evaluate(rows); }};
}

ValueExpression nullIfFunction(const Context& context, Type type) {
  const ValueExpression first = context.value(type);
  const ValueExpression second = context.value(context.comparableWith(type));
  return {"nullif(" + first.sql + ", " + second.sql + ")", [=](const CurrentRows& rows) {
            const Value value = first.evaluate(rows);
            return compare(value, "=", second.evaluate(rows)) == Truth::yes ? Value() : value;
          }};
}

ValueExpression searchedCase(const Context& context, Type type) {
  const Condition test = context.condition();
  const ValueExpression then = context.value(type);
  const ValueExpression otherwise = context.value(type == Type::decimal ? context.random.numberType() : type);
  return {"case when " + test.sql + " then " + then.sql + " else " + otherwise.sql + " end",
          [=](const CurrentRows& rows) { return test.evaluate(rows) == Truth::yes ? then.evaluate(rows) : otherwise.evaluate(rows); }};
}

ValueExpression simpleCase(const Context& context, Type type) {
  const Type testedType = context.random.anyType();
  const ValueExpression tested = context.value(testedType);
  const ValueExpression when = context.value(context.comparableWith(testedType));
  const ValueExpression then = context.value(type);
  return {"case " + tested.sql + " when " + when.sql + " then " + then.sql + " end", [=](const CurrentRows& rows) {
            return compare(tested.evaluate(rows), "=", when.evaluate(rows)) == Truth::yes ? then.evaluate(rows) : Value();
          }};
}

ValueExpression aggregateSubquery(const Context& context, Type type) {
  const Selection selection = context.random.selection(context.visible, context.depth);
  const Aggregate function = context.random.aggregate(type, selection.visible, context.depth);
  return {"(select " + function.sql + selection.sql + ")",
          [=](const CurrentRows& rows) { return function.evaluate(selection.evaluate(rows)); }};
}

// The subquery finds at most one row, because it selects by the key.
ValueExpression lookupSubquery(const Context& context, Type type) {
  const ValueExpression wantedKey = context.value(Type::integer);
  const Selection selection = context.random.selection(context.visible, context.depth);
  const ValueExpression key = columnOf(selection.visible, context.visible.size(), 0);
  const ValueExpression item = context.random.value(type, selection.visible, context.depth);

  return {"(select " + item.sql + selection.sql + " and " + key.sql + " = " + wantedKey.sql + ")", [=](const CurrentRows& rows) {
            for (const CurrentRows& inner : selection.evaluate(rows)) {
              if (compare(key.evaluate(inner), "=", wantedKey.evaluate(rows)) == Truth::yes) return item.evaluate(inner);
            }
            return Value();
          }};
}

using ValueForm = ValueExpression (*)(const Context&, Type);

constexpr ValueForm numberForms[] = {columnOrConstant,  sumOrDifference,   sumOrDifference, scaledByConstant, plusNullKeyword,
                                     negated,           isNullFunction,    nullIfFunction,  searchedCase,     simpleCase,
                                     aggregateSubquery, aggregateSubquery, lookupSubquery};
constexpr ValueForm textForms[] = {columnOrConstant, concatenation, isNullFunction, nullIfFunction,
                                   searchedCase,     simpleCase,    lookupSubquery};

// Conditions

// Writes the test either as it is or with NOT before `rest`.
Condition maybeNegated(const Context& context, const std::string& start, const std::string& rest,
                       const std::function<Truth(const CurrentRows&)>& test) {
  if (context.random.below(2) == 0) return {start + " " + rest, test};
  return {start + " not " + rest, [=](const CurrentRows& rows) { return negate(test(rows)); }};
}

Condition comparison(const Context& context) {
  const Type type = context.random.anyType();
  const ValueExpression left = context.value(type);
  const ValueExpression right = context.value(context.comparableWith(type));
  const std::string comparisonOperator = context.random.comparisonOperator();
  return {left.sql + " " + comparisonOperator + " " + right.sql,
          [=](const CurrentRows& rows) { return compare(left.evaluate(rows), comparisonOperator, right.evaluate(rows)); }};
}

Condition nullTest(const Context& context) {
  const ValueExpression tested = context.value(context.random.anyType());
  const bool wantsNull = context.random.below(2) == 0;
  const bool usesOperator = context.random.below(2) == 0;
  const char* spelling = usesOperator ? (wantsNull ? " = null" : " <> null") : (wantsNull ? " is null" : " is not null");
  return {tested.sql + spelling, [=](const CurrentRows& rows) { return truthOf(isNull(tested.evaluate(rows)) == wantsNull); }};
}

Condition between(const Context& context) {
  const Type type = context.random.anyType();
  const ValueExpression tested = context.value(type);
  const ValueExpression low = context.value(context.comparableWith(type));
  const ValueExpression high = context.value(context.comparableWith(type));
  return maybeNegated(context, tested.sql, "between " + low.sql + " and " + high.sql, [=](const CurrentRows& rows) {
    const Value value = tested.evaluate(rows);
    return std::min(compare(value, ">=", low.evaluate(rows)), compare(value, "<=", high.evaluate(rows)));
  });
}

Condition like(const Context& context) {
  const ValueExpression tested = context.value(Type::text);
  const std::string pattern = context.random.pick(std::vector{"a", "A%", "%b", "_", "%a%b%", "_b%", "% %"});
  return maybeNegated(context, tested.sql, "like '" + pattern + "'",
                      [=](const CurrentRows& rows) { return isLike(tested.evaluate(rows), pattern); });
}

Condition inList(const Context& context) {
  const Type type = context.random.anyType();
  const ValueExpression tested = context.value(type);
  const ValueExpression first = context.value(context.comparableWith(type));
  const ValueExpression second = context.value(context.comparableWith(type));
  return maybeNegated(context, tested.sql, "in (" + first.sql + ", " + second.sql + ")", [=](const CurrentRows& rows) {
    return isIn(tested.evaluate(rows), {first.evaluate(rows), second.evaluate(rows)});
  });
}

// The subquery is one SELECT or the union of two.
Condition inSubquery(const Context& context) {
  struct Branch {
    Selection selection;
    ValueExpression item;
  };
  const Type type = context.random.anyType();
  const ValueExpression tested = context.value(type);

  std::vector<Branch> branches;
  std::string sql;
  for (int count = context.random.pick(std::vector{1, 1, 2}); count > 0; count--) {
    const Selection selection = context.random.selection(context.visible, context.depth);
    branches.push_back({selection, context.random.value(context.comparableWith(type), selection.visible, context.depth)});
    sql += (sql.empty() ? "select " : " union select ") + branches.back().item.sql + selection.sql;
  }

  return maybeNegated(context, tested.sql, "in (" + sql + ")", [=](const CurrentRows& rows) {
    Truth result = Truth::no;
    for (const Branch& branch : branches)
      result = std::max(result, isIn(tested.evaluate(rows), evaluateAll(branch.item, branch.selection.evaluate(rows))));
    return result;
  });
}

Condition exists(const Context& context) {
  const Selection selection = context.random.selection(context.visible, context.depth);
  return maybeNegated(context, "", "exists (select *" + selection.sql + ")",
                      [=](const CurrentRows& rows) { return truthOf(!selection.evaluate(rows).empty()); });
}

Condition andOr(const Context& context) {
  const Condition left = context.condition();
  const Condition right = context.condition();
  const bool isAnd = context.random.below(2) == 0;
  return maybeNegated(context, "", "(" + left.sql + (isAnd ? " and " : " or ") + right.sql + ")", [=](const CurrentRows& rows) {
    return isAnd ? std::min(left.evaluate(rows), right.evaluate(rows)) : std::max(left.evaluate(rows), right.evaluate(rows));
  });
}

using ConditionForm = Condition (*)(const Context&);

constexpr ConditionForm simpleConditionForms[] = {comparison, comparison, comparison, nullTest, between, like, inList};
constexpr ConditionForm nestingConditionForms[] = {comparison, comparison, nullTest, between, like,
                                                   inList,     inSubquery, exists,   andOr,   andOr};

}  // namespace

VisibleTable withAllColumns(const Table& table, const std::string& alias) {
  VisibleTable visible{&table, alias, {}};
  for (std::size_t column = 0; column < table.columns.size(); column++) visible.columns.push_back(column);
  return visible;
}

ValueExpression columnOf(const VisibleTables& visible, std::size_t table, std::size_t column) {
  return {visible[table].alias + "." + visible[table].table->columns[column].name,
          [=](const CurrentRows& rows) { return (*rows[table])[column]; }};
}

std::vector<Value> evaluateAll(const ValueExpression& expression, const std::vector<CurrentRows>& rows) {
  std::vector<Value> values;
  for (const CurrentRows& current : rows) values.push_back(expression.evaluate(current));
  return values;
}

Type RandomExpressions::anyType() { return pick(std::vector{Type::integer, Type::integer, Type::decimal, Type::text}); }
Type RandomExpressions::numberType() { return pick(std::vector{Type::integer, Type::decimal}); }
std::string RandomExpressions::comparisonOperator() { return pick(std::vector{"=", "<>", "<", "<=", ">", ">="}); }

// There are few different values, so that equal ones are common.
Value RandomExpressions::constant(Type type) {
  if (below(5) == 0) return {};
  if (type == Type::text) return pick(std::vector<std::string>{"a", "A", "a ", "ab", "B", "b a", ""});
  return type == Type::integer ? (below(9) - 2) * one : (below(17) - 4) * (one / 4);
}

VisibleTable RandomExpressions::anyTable() { return withAllColumns(tables_[below(tables_.size())], "x" + std::to_string(++aliasCount_)); }

ValueExpression RandomExpressions::value(Type type, const VisibleTables& visible, int depth) {
  const Context context{*this, visible, depth - 1};
  if (depth <= 0 || below(4) == 0) return columnOrConstant(context, type);
  return (type == Type::text ? pick(textForms) : pick(numberForms))(context, type);
}

Condition RandomExpressions::condition(const VisibleTables& visible, int depth) {
  return (depth <= 0 ? pick(simpleConditionForms) : pick(nestingConditionForms))({*this, visible, depth - 1});
}

Selection RandomExpressions::selection(const VisibleTables& outer, int depth) {
  VisibleTables visible = outer;
  visible.push_back(anyTable());
  const Table* table = visible.back().table;
  const Condition where = condition(visible, depth);

  return {" from " + table->name + " " + visible.back().alias + " where " + where.sql, visible, [=](const CurrentRows& outerRows) {
            std::vector<CurrentRows> selected;
            for (const Row& row : table->rows) {
              CurrentRows current = outerRows;
              current.push_back(&row);
              if (where.evaluate(current) == Truth::yes) selected.push_back(current);
            }
            return selected;
          }};
}

// The argument uses only the last table, because the server refuses an aggregate of nothing but outer columns.
Aggregate RandomExpressions::aggregate(Type type, const VisibleTables& visible, int depth) {
  const bool isCount = type == Type::integer && below(3) == 0;
  if (isCount && below(2) == 0) return {"count(*)", [](const std::vector<CurrentRows>& group) { return Value(std::ssize(group) * one); }};

  VisibleTables ownTable = visible;
  for (std::size_t outer = 0; outer + 1 < ownTable.size(); outer++) ownTable[outer].columns.clear();
  const std::string function = isCount ? "count" : pick(std::vector{"sum", "min", "max"});
  const ValueExpression argument = value(isCount ? anyType() : type, ownTable, depth);
  const bool isDistinct = below(4) == 0;

  return {function + (isDistinct ? "(distinct " : "(") + argument.sql + ")", [=](const std::vector<CurrentRows>& group) {
            const std::vector<Value> values = evaluateAll(argument, group);
            return model::aggregate(function, isDistinct ? distinct(values) : values);
          }};
}

}  // namespace platform::sqlserver::model
