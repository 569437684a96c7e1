// The operators. Their precedence and syntax are defined in parser.cpp.

#include <cmath>
#include <optional>

#include "hostapi/formats/arithmetic.h"
#include "hostapi/text.h"
#include "vantile/expr/compare.h"
#include "vantile/expr/formatting.h"
#include "vantile/expr/operations/like.h"
#include "vantile/expr/operations/table.h"

namespace vn {

using namespace vm;

namespace {

// Unlike std::pow, this finds the odd roots of negative numbers: (-8) ^ (1 / 3) is -2. Their other roots are null.
double power(double base, double exponent) {
  const bool isRootOfNegative = !(base >= 0 || exponent <= 0 || exponent >= 1);
  if (!isRootOfNegative) return std::pow(base, exponent);

  const bool isOddRoot = std::fmod(divideNumbers(1, exponent), 2) == 1;
  return isOddRoot ? -std::pow(-base, exponent) : nullNumber;
}

// The first operand of an IN node is the tested value, and the others are the list.
template <class T>
bool isAmong(const Expression& node, Evaluation& eval) {
  const T tested = ValueTraits<T>::of(*node.operands[0], eval);
  if (ValueTraits<T>::isNull(tested)) return false;

  return std::any_of(node.operands.begin() + 1, node.operands.end(), [&](const ExpressionPtr& operand) {
    const T item = ValueTraits<T>::of(*operand, eval);
    return !ValueTraits<T>::isNull(item) && isEqual(tested, item);
  });
}

constexpr OperationRow operatorTable[] = {
    {"^", OpCode::power, [](double a, double b) -> double { return power(a, b); }},
    {"*", OpCode::multiply, [](double a, double b) -> double { return a * b; }},
    {"/", OpCode::divide, [](double a, double b) -> double { return b == 0 ? nullNumber : divideNumbers(a, b); }},
    {"-", OpCode::subtract, [](double a, double b) -> double { return subtractNumbers(a, b); }},
    {"+", OpCode::add, [](double a, double b) -> double { return addNumbers(a, b); }},
    {"+", OpCode::concatenate,
     [](Evaluation& eval, Lazy<Text> a, const Expression& b) -> Text { return concatenateOperands(a.expression, b, eval); }},
    {"+", OpCode::concatenate,
     [](Evaluation& eval, const Expression& a, Lazy<Text> b) -> Text { return concatenateOperands(a, b.expression, eval); }},

    // The unary minus has a name of its own, because it must not be an overload of subtraction.
    {"negative", OpCode::negate, [](double x) -> double { return -x; }},

    {"<", OpCode::numberLess, [](ComparedNumber a, ComparedNumber b) -> bool { return isLess(a, b); }},
    {"<=", OpCode::numberLessOrEqual, [](ComparedNumber a, ComparedNumber b) -> bool { return isLessOrEqual(a, b); }},
    {"<>", OpCode::numberNotEqual, [](ComparedNumber a, ComparedNumber b) -> bool { return !isEqual(a, b); }},
    {"=", OpCode::numberEqual, [](ComparedNumber a, ComparedNumber b) -> bool { return isEqual(a, b); }},
    {">", OpCode::numberGreater, [](ComparedNumber a, ComparedNumber b) -> bool { return isLess(b, a); }},
    {">=", OpCode::numberGreaterOrEqual, [](ComparedNumber a, ComparedNumber b) -> bool { return isLessOrEqual(b, a); }},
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

    {"and", OpCode::logicalAnd, [](Evaluation& eval, Lazy<bool> a, Lazy<bool> b) -> bool { return a(eval) && b(eval); }},
    {"or", OpCode::logicalOr, [](Evaluation& eval, Lazy<bool> a, Lazy<bool> b) -> bool { return a(eval) || b(eval); }},
    {"not", OpCode::logicalNot, [](bool x) -> bool { return !x; }},

    {"like", OpCode::like,
     [](Text text, Text pattern, std::optional<Text> escape) -> bool { return matchesLikePattern(text, pattern, escape); }},
    {"in", OpCode::inNumber,
     [](Evaluation& eval, ThisNode self, Lazy<double>) -> bool { return isAmong<ComparedNumber>(self.node, eval); }},
    {"in", OpCode::inText, [](Evaluation& eval, ThisNode self, Lazy<Text>) -> bool { return isAmong<Text>(self.node, eval); }},
    {"in", OpCode::inDate, [](Evaluation& eval, ThisNode self, Lazy<Date>) -> bool { return isAmong<Date>(self.node, eval); }},
    {"in", OpCode::inTime, [](Evaluation& eval, ThisNode self, Lazy<Time>) -> bool { return isAmong<Time>(self.node, eval); }},
    {"between", OpCode::betweenNumber,
     [](ComparedNumber x, ComparedNumber low, ComparedNumber high) -> bool { return isLessOrEqual(low, x) && isLessOrEqual(x, high); }},
    {"between", OpCode::betweenText, [](Text x, Text low, Text high) -> bool { return !isLess(x, low) && !isLess(high, x); }},
    {"between", OpCode::betweenDate, [](Date x, Date low, Date high) -> bool { return !isLess(x, low) && !isLess(high, x); }},
    {"between", OpCode::betweenTime, [](Time x, Time low, Time high) -> bool { return !isLess(x, low) && !isLess(high, x); }},
};

}  // namespace

const OperationTable operatorOperations = operatorTable;

}  // namespace vn
