#include "vantile/expr/compare.h"
#include "vantile/expr/formatting.h"
#include "vantile/expr/operations/like.h"
#include "vantile/expr/operations/table.h"

namespace vn {

using namespace vm;

namespace {

double power(double a, double b) {
  if (a >= 0 || b <= 0 || b >= 1) return std::pow(a, b);
  const double root = 1 / b;  // an odd root of a negative number is real
  return std::fmod(std::fabs(root), 2) == 1 ? -std::pow(-a, b) : nullNumber;
}

template <class T>
bool isAmong(const Expression& list, Evaluation& at) {  // the first part against all others
  const T value = ValueTraits<T>::of(*list.operands[0], at);
  if (ValueTraits<T>::isNull(value)) return false;
  return std::any_of(list.operands.begin() + 1, list.operands.end(), [&](const ExpressionPtr& part) {
    const T item = ValueTraits<T>::of(*part, at);
    return !ValueTraits<T>::isNull(item) && isEqual(value, item);
  });
}

constexpr OperationRow operatorTable[] = {
    {"^", 159, [](double a, double b) -> double { return power(a, b); }},
    {"*", 48, [](double a, double b) -> double { return a * b; }},
    {"/", 51, [](double a, double b) -> double { return b == 0 ? nullNumber : a / b; }},
    {"-", 50, [](double a, double b) -> double { return a - b; }},
    {"+", 49, [](double a, double b) -> double { return a + b; }},
    {"+", 94, [](Evaluation& at, Lazy<Text> a, const Expression& b) -> Text { return concatenateOperands(a.expression, b, at); }},
    {"+", 94, [](Evaluation& at, const Expression& a, Lazy<Text> b) -> Text { return concatenateOperands(a, b.expression, at); }},
    {"negative", 47, [](double x) -> double { return -x; }},

    {"<", 0, [](double a, double b) -> bool { return a < b; }},
    {"<=", 1, [](double a, double b) -> bool { return a <= b; }},
    {"<>", 2, [](double a, double b) -> bool { return a != b; }},
    {"=", 3, [](double a, double b) -> bool { return a == b; }},
    {">", 4, [](double a, double b) -> bool { return a > b; }},
    {">=", 5, [](double a, double b) -> bool { return a >= b; }},
    {"<", 6, [](Text a, Text b) -> bool { return compareOperands(a, b) < 0; }},
    {"<=", 7, [](Text a, Text b) -> bool { return compareOperands(a, b) <= 0; }},
    {"<>", 8, [](Text a, Text b) -> bool { return trimTrailingBlanks(a) != trimTrailingBlanks(b); }},
    {"=", 9, [](Text a, Text b) -> bool { return trimTrailingBlanks(a) == trimTrailingBlanks(b); }},
    {">", 10, [](Text a, Text b) -> bool { return compareOperands(a, b) > 0; }},
    {">=", 11, [](Text a, Text b) -> bool { return compareOperands(a, b) >= 0; }},
    {"<", 12, [](Time a, Time b) -> bool { return compareOperands(a, b) < 0; }},
    {"<=", 13, [](Time a, Time b) -> bool { return compareOperands(a, b) <= 0; }},
    {"<>", 14, [](Time a, Time b) -> bool { return compareOperands(a, b) != 0; }},
    {"=", 15, [](Time a, Time b) -> bool { return compareOperands(a, b) == 0; }},
    {">", 16, [](Time a, Time b) -> bool { return compareOperands(a, b) > 0; }},
    {">=", 17, [](Time a, Time b) -> bool { return compareOperands(a, b) >= 0; }},
    {"<", 18, [](Date a, Date b) -> bool { return compareOperands(a, b) < 0; }},
    {"<=", 19, [](Date a, Date b) -> bool { return compareOperands(a, b) <= 0; }},
    {"<>", 20, [](Date a, Date b) -> bool { return compareOperands(a, b) != 0; }},
    {"=", 21, [](Date a, Date b) -> bool { return compareOperands(a, b) == 0; }},
    {">", 22, [](Date a, Date b) -> bool { return compareOperands(a, b) > 0; }},
    {">=", 23, [](Date a, Date b) -> bool { return compareOperands(a, b) >= 0; }},

    {"and", 44, [](Evaluation& at, Lazy<bool> a, Lazy<bool> b) -> bool { return a(at) && b(at); }},
    {"or", 45, [](Evaluation& at, Lazy<bool> a, Lazy<bool> b) -> bool { return a(at) || b(at); }},
    {"not", 46, [](bool x) -> bool { return !x; }},

    {"like", 248, [](Text text, Text pattern, std::optional<Text> escape) -> bool { return matchesLikePattern(text, pattern, escape); }},
    {"in", 249, [](Evaluation& at, ThisNode list, Lazy<double>) -> bool { return isAmong<double>(list.node, at); }},
    {"in", 251, [](Evaluation& at, ThisNode list, Lazy<Text>) -> bool { return isAmong<Text>(list.node, at); }},
    {"in", 252, [](Evaluation& at, ThisNode list, Lazy<Date>) -> bool { return isAmong<Date>(list.node, at); }},
    {"in", 253, [](Evaluation& at, ThisNode list, Lazy<Time>) -> bool { return isAmong<Time>(list.node, at); }},
    {"between", 254, [](double x, double low, double high) -> bool { return low <= x && x <= high; }},
    {"between", 255, [](Text x, Text low, Text high) -> bool { return !isLess(x, low) && !isLess(high, x); }},
    {"between", 256, [](Date x, Date low, Date high) -> bool { return !isLess(x, low) && !isLess(high, x); }},
    {"between", 257, [](Time x, Time low, Time high) -> bool { return !isLess(x, low) && !isLess(high, x); }},
};

}  // namespace

const OperationTable operatorOperations = operatorTable;

}  // namespace vn
