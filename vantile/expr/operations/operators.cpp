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
    {"^", OpCode::power, [](double a, double b) -> double { return power(a, b); }},
    {"*", OpCode::multiply, [](double a, double b) -> double { return a * b; }},
    {"/", OpCode::divide, [](double a, double b) -> double { return b == 0 ? nullNumber : a / b; }},
    {"-", OpCode::subtract, [](double a, double b) -> double { return a - b; }},
    {"+", OpCode::add, [](double a, double b) -> double { return a + b; }},
    {"+", OpCode::concatenate,
     [](Evaluation& at, Lazy<Text> a, const Expression& b) -> Text { return concatenateOperands(a.expression, b, at); }},
    {"+", OpCode::concatenate,
     [](Evaluation& at, const Expression& a, Lazy<Text> b) -> Text { return concatenateOperands(a, b.expression, at); }},
    {"negative", OpCode::negate, [](double x) -> double { return -x; }},

    {"<", OpCode::numberLess, [](double a, double b) -> bool { return a < b; }},
    {"<=", OpCode::numberLessOrEqual, [](double a, double b) -> bool { return a <= b; }},
    {"<>", OpCode::numberNotEqual, [](double a, double b) -> bool { return a != b; }},
    {"=", OpCode::numberEqual, [](double a, double b) -> bool { return a == b; }},
    {">", OpCode::numberGreater, [](double a, double b) -> bool { return a > b; }},
    {">=", OpCode::numberGreaterOrEqual, [](double a, double b) -> bool { return a >= b; }},
    {"<", OpCode::textLess, [](Text a, Text b) -> bool { return compareOperands(a, b) < 0; }},
    {"<=", OpCode::textLessOrEqual, [](Text a, Text b) -> bool { return compareOperands(a, b) <= 0; }},
    {"<>", OpCode::textNotEqual, [](Text a, Text b) -> bool { return trimTrailingBlanks(a) != trimTrailingBlanks(b); }},
    {"=", OpCode::textEqual, [](Text a, Text b) -> bool { return trimTrailingBlanks(a) == trimTrailingBlanks(b); }},
    {">", OpCode::textGreater, [](Text a, Text b) -> bool { return compareOperands(a, b) > 0; }},
    {">=", OpCode::textGreaterOrEqual, [](Text a, Text b) -> bool { return compareOperands(a, b) >= 0; }},
    {"<", OpCode::timeLess, [](Time a, Time b) -> bool { return compareOperands(a, b) < 0; }},
    {"<=", OpCode::timeLessOrEqual, [](Time a, Time b) -> bool { return compareOperands(a, b) <= 0; }},
    {"<>", OpCode::timeNotEqual, [](Time a, Time b) -> bool { return compareOperands(a, b) != 0; }},
    {"=", OpCode::timeEqual, [](Time a, Time b) -> bool { return compareOperands(a, b) == 0; }},
    {">", OpCode::timeGreater, [](Time a, Time b) -> bool { return compareOperands(a, b) > 0; }},
    {">=", OpCode::timeGreaterOrEqual, [](Time a, Time b) -> bool { return compareOperands(a, b) >= 0; }},
    {"<", OpCode::dateLess, [](Date a, Date b) -> bool { return compareOperands(a, b) < 0; }},
    {"<=", OpCode::dateLessOrEqual, [](Date a, Date b) -> bool { return compareOperands(a, b) <= 0; }},
    {"<>", OpCode::dateNotEqual, [](Date a, Date b) -> bool { return compareOperands(a, b) != 0; }},
    {"=", OpCode::dateEqual, [](Date a, Date b) -> bool { return compareOperands(a, b) == 0; }},
    {">", OpCode::dateGreater, [](Date a, Date b) -> bool { return compareOperands(a, b) > 0; }},
    {">=", OpCode::dateGreaterOrEqual, [](Date a, Date b) -> bool { return compareOperands(a, b) >= 0; }},

    {"and", OpCode::logicalAnd, [](Evaluation& at, Lazy<bool> a, Lazy<bool> b) -> bool { return a(at) && b(at); }},
    {"or", OpCode::logicalOr, [](Evaluation& at, Lazy<bool> a, Lazy<bool> b) -> bool { return a(at) || b(at); }},
    {"not", OpCode::logicalNot, [](bool x) -> bool { return !x; }},

    {"like", OpCode::like,
     [](Text text, Text pattern, std::optional<Text> escape) -> bool { return matchesLikePattern(text, pattern, escape); }},
    {"in", OpCode::inNumber, [](Evaluation& at, ThisNode list, Lazy<double>) -> bool { return isAmong<double>(list.node, at); }},
    {"in", OpCode::inText, [](Evaluation& at, ThisNode list, Lazy<Text>) -> bool { return isAmong<Text>(list.node, at); }},
    {"in", OpCode::inDate, [](Evaluation& at, ThisNode list, Lazy<Date>) -> bool { return isAmong<Date>(list.node, at); }},
    {"in", OpCode::inTime, [](Evaluation& at, ThisNode list, Lazy<Time>) -> bool { return isAmong<Time>(list.node, at); }},
    {"between", OpCode::betweenNumber, [](double x, double low, double high) -> bool { return low <= x && x <= high; }},
    {"between", OpCode::betweenText, [](Text x, Text low, Text high) -> bool { return !isLess(x, low) && !isLess(high, x); }},
    {"between", OpCode::betweenDate, [](Date x, Date low, Date high) -> bool { return !isLess(x, low) && !isLess(high, x); }},
    {"between", OpCode::betweenTime, [](Time x, Time low, Time high) -> bool { return !isLess(x, low) && !isLess(high, x); }},
};

}  // namespace

const OperationTable operatorOperations = operatorTable;

}  // namespace vn
