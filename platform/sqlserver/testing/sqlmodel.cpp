#include "platform/sqlserver/testing/sqlmodel.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <string_view>

namespace platform::sqlserver::model {
namespace {

bool matches(std::string_view text, std::string_view pattern) {
  if (pattern.empty()) return text.empty();
  if (pattern[0] == '%') return matches(text, pattern.substr(1)) || (!text.empty() && matches(text.substr(1), pattern));
  return !text.empty() && (pattern[0] == '_' || pattern[0] == text[0]) && matches(text.substr(1), pattern.substr(1));
}

}  // namespace

Truth negate(Truth truth) { return truth == Truth::unknown ? truth : truthOf(truth == Truth::no); }

Value normalize(const Value& value) {
  if (!std::holds_alternative<std::string>(value)) return value;

  std::string text = std::get<std::string>(value);
  while (text.ends_with(' ')) text.pop_back();
  for (char& c : text) c = char(std::tolower(c));
  return text;
}

Truth compare(const Value& left, const std::string& comparisonOperator, const Value& right) {
  if (isNull(left) || isNull(right)) return Truth::unknown;

  // Each operator is spelled with the outcomes for which it holds.
  const char outcome = normalize(left) < normalize(right) ? '<' : normalize(left) == normalize(right) ? '=' : '>';
  return truthOf(comparisonOperator.find(outcome) != std::string::npos);
}

Truth isIn(const Value& value, const std::vector<Value>& list) {
  Truth result = Truth::no;
  for (const Value& element : list) result = std::max(result, compare(value, "=", element));
  return result;
}

Truth isLike(const Value& text, const std::string& pattern) {
  if (isNull(text)) return Truth::unknown;
  return truthOf(matches(std::get<std::string>(normalize(text)), std::get<std::string>(normalize(pattern))));
}

Value calculate(const Value& left, char operation, const Value& right) {
  if (isNull(left) || isNull(right)) return {};

  const std::int64_t a = std::get<std::int64_t>(left);
  const std::int64_t b = std::get<std::int64_t>(right);
  switch (operation) {
    case '+':
      return a + b;
    case '-':
      return a - b;
    case '*':
      return a * (b / one);
    case '/':
      return a / b * one;
    default:
      return a % b;
  }
}

Value concatenate(const Value& left, const Value& right) {
  if (isNull(left)) return right;
  if (isNull(right)) return left;
  return std::get<std::string>(left) + std::get<std::string>(right);
}

Value aggregate(const std::string& function, std::vector<Value> values) {
  std::erase_if(values, isNull);
  if (function == "count") return std::ssize(values) * one;
  if (values.empty()) return {};
  if (function == "min") return std::ranges::min(values, {}, normalize);
  if (function == "max") return std::ranges::max(values, {}, normalize);

  std::int64_t sum = 0;
  for (const Value& value : values) sum += std::get<std::int64_t>(value);
  return sum;
}

std::vector<Value> distinct(std::vector<Value> values) {
  std::ranges::sort(values, {}, normalize);
  values.erase(std::ranges::unique(values, {}, normalize).begin(), values.end());
  return values;
}

std::string literal(const Value& value, Type type) {
  if (isNull(value))
    return type == Type::text ? "convert(varchar, null)" : type == Type::integer ? "convert(int, null)" : "convert(decimal(3,2), null)";
  return type == Type::text ? "'" + printed(value, type) + "'" : printed(value, type);
}

std::string printed(const Value& value, Type type) {
  if (isNull(value)) return "null";
  if (type == Type::text) return std::get<std::string>(value);

  const std::int64_t number = std::get<std::int64_t>(value);
  const std::string whole = (number < 0 ? "-" : "") + std::to_string(std::abs(number) / one);
  return type == Type::integer ? whole : whole + "." + std::to_string(one + std::abs(number) % one).substr(1);
}

}  // namespace platform::sqlserver::model
