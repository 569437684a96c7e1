#include "vantile/expr/compare.h"
#include "vantile/expr/operations/hostfunctions.h"
#include "vantile/expr/operations/table.h"

namespace vn {

namespace {

template <class T>
T column(Evaluation& at, ThisNode x) {
  return ValueTraits<T>::of(at.cell(x.node));
}
template <class T>
OwnedCell<T> argument(Evaluation& at, ThisNode x) {
  return {at.rows().retrievalArgument(x.node.index)};
}
template <class T>
T field(Evaluation& at, ThisNode x) {
  const Evaluation::Field field(at, x.node.name);
  return field.expression() ? ValueTraits<T>::of(*field.expression(), at) : ValueTraits<T>::null();
}

// CASE: its parts are the subject, a list of tests and a result for each WHEN, and the result of ELSE if there is one.
template <class T>
bool isMet(const Expression& test, const T& subject, Evaluation& at) {
  const bool isRange = test.operation->code == OpCode::whenRange,
             isComparison = test.operation->code >= OpCode::whenEqual && test.operation->code <= OpCode::whenNotEqual;
  const T value = ValueTraits<T>::of(isRange || isComparison ? *test.operands[0] : test, at);
  if (ValueTraits<T>::isNull(value)) return false;
  if (isRange) {
    if (isLess(subject, value)) return false;
    const T high = ValueTraits<T>::of(*test.operands[1], at);
    return !ValueTraits<T>::isNull(high) && !isLess(high, subject);
  }
  switch (test.operation->code) {
    case OpCode::whenGreaterOrEqual:
      return !isLess(subject, value);
    case OpCode::whenGreater:
      return isLess(value, subject);
    case OpCode::whenLessOrEqual:
      return !isLess(value, subject);
    case OpCode::whenLess:
      return isLess(subject, value);
    case OpCode::whenNotEqual:
      return !isEqual(subject, value);
    default:
      return isEqual(subject, value);
  }
}
template <class T>
const Expression* chosen(const Expression& node, Evaluation& at) {
  const auto& parts = node.operands;
  const T subject = ValueTraits<T>::of(*parts[0], at);
  std::size_t when = 1;
  for (; when + 1 < parts.size(); when += 2) {
    const auto& tests = parts[when]->operands;
    if (ValueTraits<T>::isNull(subject)) continue;
    if (std::any_of(tests.begin(), tests.end(), [&](const ExpressionPtr& test) { return isMet(*test, subject, at); })) {
      return parts[when + 1].get();
    }
  }
  return when < parts.size() ? parts[when].get() : nullptr;
}
template <class T>
T chosenValue(Evaluation& at, ThisNode x) {
  const Expression* result = nullptr;
  switch (x.node.operands[0]->type()) {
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
  return result ? ValueTraits<T>::of(*result, at) : ValueTraits<T>::null();
}

constexpr auto none = []() -> std::monostate { return {}; };  // only the node around it knows what to do

constexpr OperationRow nodeTable[] = {
    {"column", OpCode::columnNumber, [](Evaluation& at, ThisNode x) -> double { return column<double>(at, x); }},
    {"column", OpCode::columnText, [](Evaluation& at, ThisNode x) -> Text { return column<Text>(at, x); }},
    {"column", OpCode::columnDate, [](Evaluation& at, ThisNode x) -> Date { return column<Date>(at, x); }},
    {"column", OpCode::columnTime, [](Evaluation& at, ThisNode x) -> Time { return column<Time>(at, x); }},
    {"literal", OpCode::literalNumber, [](ThisNode x) -> double { return x.node.numberValue; }},
    {"literal", OpCode::literalText, [](ThisNode x) -> Text { return x.node.name; }},
    {"literal", OpCode::literalDate, [](ThisNode x) -> Date { return {x.node.dateTimeValue}; }},
    {"literal", OpCode::literalTime, [](ThisNode x) -> Time { return {x.node.dateTimeValue}; }},
    {"argument", OpCode::argumentNumber, [](Evaluation& at, ThisNode x) -> OwnedCell<double> { return argument<double>(at, x); }},
    {"argument", OpCode::argumentText, [](Evaluation& at, ThisNode x) -> OwnedCell<Text> { return argument<Text>(at, x); }},
    {"argument", OpCode::argumentDate, [](Evaluation& at, ThisNode x) -> OwnedCell<Date> { return argument<Date>(at, x); }},
    {"argument", OpCode::argumentTime, [](Evaluation& at, ThisNode x) -> OwnedCell<Time> { return argument<Time>(at, x); }},
    {"field", OpCode::computedFieldNumber, [](Evaluation& at, ThisNode x) -> double { return field<double>(at, x); }},
    {"field", OpCode::computedFieldText, [](Evaluation& at, ThisNode x) -> Text { return field<Text>(at, x); }},
    {"field", OpCode::computedFieldDate, [](Evaluation& at, ThisNode x) -> Date { return field<Date>(at, x); }},
    {"field", OpCode::computedFieldTime, [](Evaluation& at, ThisNode x) -> Time { return field<Time>(at, x); }},

    {"case", OpCode::caseNumber, [](Evaluation& at, ThisNode x) -> double { return chosenValue<double>(at, x); }},
    {"case", OpCode::caseText, [](Evaluation& at, ThisNode x) -> Text { return chosenValue<Text>(at, x); }},
    {"case", OpCode::caseDate, [](Evaluation& at, ThisNode x) -> Date { return chosenValue<Date>(at, x); }},
    {"case", OpCode::caseTime, [](Evaluation& at, ThisNode x) -> Time { return chosenValue<Time>(at, x); }},

    {"external", OpCode::hostCallNumber, [](Evaluation& at, ThisNode x) -> double { return callHostForNumber(x.node, at); }},
    {"external", OpCode::hostCallText,
     [](Evaluation& at, ThisNode x) -> std::optional<std::string> { return callHostForText(x.node, at); }},
    {"external", OpCode::hostCallDate, [](Evaluation& at, ThisNode x) -> Date { return {callHostForDateTime(x.node, at)}; }},
    {"external", OpCode::hostCallTime, [](Evaluation& at, ThisNode x) -> Time { return {callHostForDateTime(x.node, at)}; }},
    {"external", OpCode::hostCallBoolean, [](Evaluation& at, ThisNode x) -> bool { return callHostForBoolean(x.node, at); }},

    // An item of a list: its expression, with the text that it was written as.
    {"item", OpCode::itemNumber, [](double value) -> double { return value; }},
    {"item", OpCode::itemText, [](Text value) -> Text { return value; }},
    {"item", OpCode::itemBoolean, [](bool value) -> bool { return value; }},
    {"item", OpCode::itemDate, [](Lazy<Date> value, Evaluation& at) -> Date { return value(at); }},
    {"item", OpCode::itemTime, [](Time value) -> Time { return value; }},

    {"list", OpCode::list, none},
    {"tests", OpCode::whenList, none},
    {"to", OpCode::whenRange, none},
    {"=", OpCode::whenEqual, none},
    {">=", OpCode::whenGreaterOrEqual, none},
    {">", OpCode::whenGreater, none},
    {"<=", OpCode::whenLessOrEqual, none},
    {"<", OpCode::whenLess, none},
    {"<>", OpCode::whenNotEqual, none},
};

}  // namespace

const OperationTable syntaxOperations = nodeTable;

}  // namespace vn
