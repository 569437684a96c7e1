#pragma once
// A plain model of SQL for the random test: tables are vectors of rows, and every operation is a simple loop. It shares no code with the
// server. Texts are ASCII letters and blanks, and all numbers count hundredths.

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

namespace platform::sqlserver::model {

// A decimal has two places.
enum class Type { integer, decimal, text };

// Null is std::monostate.
using Value = std::variant<std::monostate, std::int64_t, std::string>;
using Row = std::vector<Value>;

// The number 1 in hundredths.
constexpr std::int64_t one = 100;

// The outcome of a condition. In this order, AND is the minimum and OR the maximum.
enum class Truth { no, unknown, yes };

struct Column {
  std::string name;
  Type type;
};

struct Table {
  std::string name;
  std::vector<Column> columns;
  std::vector<Row> rows{};
};

inline bool isNull(const Value& value) { return std::holds_alternative<std::monostate>(value); }
inline Truth truthOf(bool holds) { return holds ? Truth::yes : Truth::no; }
Truth negate(Truth truth);

// The value in a form that is equal for values that SQL treats as equal: texts in lower case and without trailing blanks.
Value normalize(const Value& value);

// `comparisonOperator` is one of = <> < <= > >=.
Truth compare(const Value& left, const std::string& comparisonOperator, const Value& right);
Truth isIn(const Value& value, const std::vector<Value>& list);

// The pattern may contain % and _, and does not end with a blank.
Truth isLike(const Value& text, const std::string& pattern);

// `operation` is one of + - * / %. A factor must be an integer on the right, and / and % need integers on both sides.
Value calculate(const Value& left, char operation, const Value& right);

// Nulls are skipped.
Value concatenate(const Value& left, const Value& right);

// `function` is one of count, sum, min and max.
Value aggregate(const std::string& function, std::vector<Value> values);

// Sorts the values and removes those that equal another.
std::vector<Value> distinct(std::vector<Value> values);

// The value as a literal of T-SQL, and as TestClient prints it.
std::string literal(const Value& value, Type type);
std::string printed(const Value& value, Type type);

}  // namespace platform::sqlserver::model
