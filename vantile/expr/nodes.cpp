#include "vantile/expr/compare.h"
#include "vantile/expr/external.h"
#include "vantile/expr/operation.h"

namespace vn {

namespace {

template <class T>
T column(Evaluation& at, Self x) {
  return Value<T>::of(at.cell(x.node));
}
template <class T>
Kept<T> argument(Evaluation& at, Self x) {
  return {at.rows().argument(x.node.index)};
}
template <class T>
T field(Evaluation& at, Self x) {
  const Evaluation::Field field(at, x.node.name);
  return field.expression() ? Value<T>::of(*field.expression(), at) : Value<T>::null();
}

// CASE: its parts are the subject, a list of tests and a result for each WHEN, and the result of ELSE if there is one.
template <class T>
bool isMet(const Expression& test, const T& subject, Evaluation& at) {
  const bool isRange = test.operation->code == rangeTest,
             isComparison = test.operation->code >= equalTest && test.operation->code <= unequalTest;
  const T value = Value<T>::of(isRange || isComparison ? *test.parts[0] : test, at);
  if (Value<T>::isNull(value)) return false;
  if (isRange) {
    if (isBelow(subject, value)) return false;
    const T high = Value<T>::of(*test.parts[1], at);
    return !Value<T>::isNull(high) && !isBelow(high, subject);
  }
  switch (test.operation->code) {
    case greaterOrEqualTest:
      return !isBelow(subject, value);
    case greaterTest:
      return isBelow(value, subject);
    case lessOrEqualTest:
      return !isBelow(value, subject);
    case lessTest:
      return isBelow(subject, value);
    case unequalTest:
      return !isEqual(subject, value);
    default:
      return isEqual(subject, value);
  }
}
template <class T>
const Expression* chosen(const Expression& node, Evaluation& at) {
  const auto& parts = node.parts;
  const T subject = Value<T>::of(*parts[0], at);
  std::size_t when = 1;
  for (; when + 1 < parts.size(); when += 2) {
    const auto& tests = parts[when]->parts;
    if (Value<T>::isNull(subject)) continue;
    if (std::any_of(tests.begin(), tests.end(), [&](const ExpressionPtr& test) { return isMet(*test, subject, at); })) {
      return parts[when + 1].get();
    }
  }
  return when < parts.size() ? parts[when].get() : nullptr;
}
template <class T>
T chosenValue(Evaluation& at, Self x) {
  const Expression* result = nullptr;
  switch (x.node.parts[0]->type()) {
    case ResultType::number:
      result = chosen<double>(x.node, at);
      break;
    case ResultType::text:
      result = chosen<Text>(x.node, at);
      break;
    case ResultType::date:
      result = chosen<Date>(x.node, at);
      break;
    case ResultType::time:
      result = chosen<Time>(x.node, at);
      break;
    default:
      break;
  }
  return result ? Value<T>::of(*result, at) : Value<T>::null();
}

constexpr auto none = []() -> std::monostate { return {}; };  // only the node around it knows what to do

constexpr OperationRow nodeTable[] = {
    {"column", 24, [](Evaluation& at, Self x) -> double { return column<double>(at, x); }},
    {"column", 25, [](Evaluation& at, Self x) -> Text { return column<Text>(at, x); }},
    {"column", 28, [](Evaluation& at, Self x) -> Date { return column<Date>(at, x); }},
    {"column", 27, [](Evaluation& at, Self x) -> Time { return column<Time>(at, x); }},
    {"literal", 29, [](Self x) -> double { return x.node.value; }},
    {"literal", 30, [](Self x) -> Text { return x.node.name; }},
    {"literal", 33, [](Self x) -> Date { return {x.node.moment}; }},
    {"literal", 32, [](Self x) -> Time { return {x.node.moment}; }},
    {"argument", 239, [](Evaluation& at, Self x) -> Kept<double> { return argument<double>(at, x); }},
    {"argument", 240, [](Evaluation& at, Self x) -> Kept<Text> { return argument<Text>(at, x); }},
    {"argument", 241, [](Evaluation& at, Self x) -> Kept<Date> { return argument<Date>(at, x); }},
    {"argument", 242, [](Evaluation& at, Self x) -> Kept<Time> { return argument<Time>(at, x); }},
    {"field", 204, [](Evaluation& at, Self x) -> double { return field<double>(at, x); }},
    {"field", 205, [](Evaluation& at, Self x) -> Text { return field<Text>(at, x); }},
    {"field", 206, [](Evaluation& at, Self x) -> Date { return field<Date>(at, x); }},
    {"field", 207, [](Evaluation& at, Self x) -> Time { return field<Time>(at, x); }},

    {"case", 258, [](Evaluation& at, Self x) -> double { return chosenValue<double>(at, x); }},
    {"case", 259, [](Evaluation& at, Self x) -> Text { return chosenValue<Text>(at, x); }},
    {"case", 260, [](Evaluation& at, Self x) -> Date { return chosenValue<Date>(at, x); }},
    {"case", 261, [](Evaluation& at, Self x) -> Time { return chosenValue<Time>(at, x); }},

    {"external", 185, [](Evaluation& at, Self x) -> double { return externalNumber(x.node, at); }},
    {"external", 183, [](Evaluation& at, Self x) -> std::optional<std::string> { return externalText(x.node, at); }},
    {"external", 184, [](Evaluation& at, Self x) -> Date { return {externalMoment(x.node, at)}; }},
    {"external", 187, [](Evaluation& at, Self x) -> Time { return {externalMoment(x.node, at)}; }},
    {"external", 186, [](Evaluation& at, Self x) -> bool { return externalTruth(x.node, at); }},

    // An item of a list: its expression, with the text that it was written as.
    {"item", 35, [](double value) -> double { return value; }},
    {"item", 37, [](Text value) -> Text { return value; }},
    {"item", 34, [](bool value) -> bool { return value; }},
    {"item", 41, [](Late<Date> value, Evaluation& at) -> Date { return value(at); }},
    {"item", 40, [](Time value) -> Time { return value; }},

    {"list", 182, none},
    {"tests", 250, none},
    {"to", rangeTest, none},
    {"=", equalTest, none},
    {">=", greaterOrEqualTest, none},
    {">", greaterTest, none},
    {"<=", lessOrEqualTest, none},
    {"<", lessTest, none},
    {"<>", unequalTest, none},
};

}  // namespace

const OperationTable nodeRows = nodeTable;

}  // namespace vn
