// The operations that are neither operators nor built-in functions: references, literals, CASE, host calls and lists. The parser finds them
// by their code or kind, so their names only help when debugging.

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>

#include "vantile/expr/compare.h"
#include "vantile/expr/operations/hostfunctions.h"
#include "vantile/expr/operations/table.h"
#include "vantile/record/columns.h"

namespace vn {

namespace {

// Returns whether the subject of a CASE, which is not null, passes one of the tests after a WHEN. A null value in the test fails.
template <class T>
bool passesWhenTest(const Expression& test, const T& subject, Evaluation& eval) {
  const bool isPlainValue = test.kind() != NodeKind::whenTest;
  const T value = ValueTraits<T>::of(isPlainValue ? test : *test.operands[0], eval);
  if (ValueTraits<T>::isNull(value)) return false;

  switch (test.code()) {
    case OpCode::whenRange: {
      if (isLess(subject, value)) return false;
      const T high = ValueTraits<T>::of(*test.operands[1], eval);
      return !ValueTraits<T>::isNull(high) && !isLess(high, subject);
    }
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

// The operands of the node are the subject, which has type T, then a list of tests and a result for each WHEN, and last the result of ELSE
// if there is one.
template <class T>
const Expression* selectCaseResultBy(const Expression& node, Evaluation& eval) {
  const auto& operands = node.operands;
  const T subject = ValueTraits<T>::of(*operands[0], eval);
  const auto passes = [&](const ExpressionPtr& test) { return passesWhenTest(*test, subject, eval); };

  if (!ValueTraits<T>::isNull(subject)) {
    for (std::size_t when = 1; when + 1 < operands.size(); when += 2) {
      if (std::ranges::any_of(operands[when]->operands, passes)) return operands[when + 1].get();
    }
  }
  const bool hasElse = operands.size() % 2 == 0;
  return hasElse ? operands.back().get() : nullptr;
}

const Expression* selectCaseResult(const Expression& caseExpression, Evaluation& evaluation) {
  switch (caseExpression.operands[0]->type()) {
    case ResultType::number:
      return selectCaseResultBy<ComparedNumber>(caseExpression, evaluation);
    case ResultType::text:
      return selectCaseResultBy<Text>(caseExpression, evaluation);
    case ResultType::date:
      return selectCaseResultBy<Date>(caseExpression, evaluation);
    case ResultType::time:
      return selectCaseResultBy<Time>(caseExpression, evaluation);
    default:
      return nullptr;
  }
}

template <class T>
T evaluateCase(const Expression& node, Evaluation& eval) {
  const Expression* result = selectCaseResult(node, eval);
  return result ? ValueTraits<T>::of(*result, eval) : ValueTraits<T>::null();
}

constexpr auto evaluatedByParent = []() -> NoValue { return {}; };

// The rows may be those of another Vantile, which stores a time of day with the date.
Date dateOfColumn(Evaluation& eval, const Expression& reference) {
  const VnColumn* const column = columnAt(eval.vantile(), reference.index);
  const Date date = ValueTraits<Date>::of(eval.cell(reference));
  return column ? Date{restrictToType(column->type.type, date)} : date;
}

constexpr OperationRow syntaxTable[] = {
    {"column", OpCode::columnNumber, NodeKind::column,
     [](Evaluation& eval, ThisNode self) -> double { return ValueTraits<double>::of(eval.cell(self.node)); }},
    {"column", OpCode::columnText, NodeKind::column,
     [](Evaluation& eval, ThisNode self) -> Text { return protectFromHostFunctions(ValueTraits<Text>::of(eval.cell(self.node)), eval); }},
    {"column", OpCode::columnDate, NodeKind::column, [](Evaluation& eval, ThisNode self) -> Date { return dateOfColumn(eval, self.node); }},
    {"column", OpCode::columnTime, NodeKind::column,
     [](Evaluation& eval, ThisNode self) -> Time { return ValueTraits<Time>::of(eval.cell(self.node)); }},

    {"literal", OpCode::literalNumber, NodeKind::literal, [](ThisNode self) -> double { return self.node.numberValue; }},
    {"literal", OpCode::literalText, NodeKind::literal, [](ThisNode self) -> Text { return self.node.name; }},
    {"literal", OpCode::literalDate, NodeKind::literal, [](ThisNode self) -> Date { return {self.node.dateTimeValue}; }},
    {"literal", OpCode::literalTime, NodeKind::literal, [](ThisNode self) -> Time { return {self.node.dateTimeValue}; }},

    {"argument", OpCode::argumentNumber, NodeKind::retrievalArgument,
     [](Evaluation& eval, ThisNode self) -> OwnedCell<double> { return {eval.rows().retrievalArgument(self.node.index)}; }},
    {"argument", OpCode::argumentText, NodeKind::retrievalArgument,
     [](Evaluation& eval, ThisNode self) -> OwnedCell<Text> { return {eval.rows().retrievalArgument(self.node.index)}; }},
    {"argument", OpCode::argumentDate, NodeKind::retrievalArgument,
     [](Evaluation& eval, ThisNode self) -> OwnedCell<Date> { return {eval.rows().retrievalArgument(self.node.index)}; }},
    {"argument", OpCode::argumentTime, NodeKind::retrievalArgument,
     [](Evaluation& eval, ThisNode self) -> OwnedCell<Time> { return {eval.rows().retrievalArgument(self.node.index)}; }},

    {"field", OpCode::computedFieldNumber, NodeKind::computedField,
     [](Evaluation& eval, ThisNode self) -> double { return eval.computedField(self.node.name).number; }},
    {"field", OpCode::computedFieldText, NodeKind::computedField,
     [](Evaluation& eval, ThisNode self) -> Text { return eval.computedField(self.node.name).text; }},
    {"field", OpCode::computedFieldDate, NodeKind::computedField,
     [](Evaluation& eval, ThisNode self) -> Date { return {eval.computedField(self.node.name).dateTime}; }},
    {"field", OpCode::computedFieldTime, NodeKind::computedField,
     [](Evaluation& eval, ThisNode self) -> Time { return {eval.computedField(self.node.name).dateTime}; }},

    {"case", OpCode::caseNumber, NodeKind::caseExpression,
     [](Evaluation& eval, ThisNode self) -> double { return evaluateCase<double>(self.node, eval); }},
    {"case", OpCode::caseText, NodeKind::caseExpression,
     [](Evaluation& eval, ThisNode self) -> Text { return evaluateCase<Text>(self.node, eval); }},
    {"case", OpCode::caseDate, NodeKind::caseExpression,
     [](Evaluation& eval, ThisNode self) -> Date { return evaluateCase<Date>(self.node, eval); }},
    {"case", OpCode::caseTime, NodeKind::caseExpression,
     [](Evaluation& eval, ThisNode self) -> Time { return evaluateCase<Time>(self.node, eval); }},
    {"when", OpCode::whenList, evaluatedByParent},
    {"to", OpCode::whenRange, NodeKind::whenTest, evaluatedByParent},
    {"=", OpCode::whenEqual, NodeKind::whenTest, evaluatedByParent},
    {">=", OpCode::whenGreaterOrEqual, NodeKind::whenTest, evaluatedByParent},
    {">", OpCode::whenGreater, NodeKind::whenTest, evaluatedByParent},
    {"<=", OpCode::whenLessOrEqual, NodeKind::whenTest, evaluatedByParent},
    {"<", OpCode::whenLess, NodeKind::whenTest, evaluatedByParent},
    {"<>", OpCode::whenNotEqual, NodeKind::whenTest, evaluatedByParent},

    {"host", OpCode::hostCallNumber, NodeKind::hostCall,
     [](Evaluation& eval, ThisNode self) -> double { return callHostForNumber(self.node, eval); }},
    {"host", OpCode::hostCallText, NodeKind::hostCall,
     [](Evaluation& eval, ThisNode self) -> std::optional<std::string> { return callHostForText(self.node, eval); }},
    {"host", OpCode::hostCallDate, NodeKind::hostCall,
     [](Evaluation& eval, ThisNode self) -> Date { return {callHostForDateTime(self.node, eval)}; }},
    {"host", OpCode::hostCallTime, NodeKind::hostCall,
     [](Evaluation& eval, ThisNode self) -> Time { return {callHostForDateTime(self.node, eval)}; }},
    {"host", OpCode::hostCallBoolean, NodeKind::hostCall,
     [](Evaluation& eval, ThisNode self) -> bool { return callHostForBoolean(self.node, eval); }},

    // An item of a list passes on the value of its operand. It exists to hold the source text.
    {"item", OpCode::itemNumber, NodeKind::listItem, [](double value) -> double { return value; }},
    {"item", OpCode::itemText, NodeKind::listItem, [](Text value) -> Text { return value; }},
    {"item", OpCode::itemBoolean, NodeKind::listItem, [](bool value) -> bool { return value; }},
    {"item", OpCode::itemTime, NodeKind::listItem, [](Time value) -> Time { return value; }},
    {"item", OpCode::itemDate, NodeKind::listItem, [](Evaluation& eval, Lazy<Date> value) -> Date { return value(eval); }},
    {"list", OpCode::list, evaluatedByParent},
};

}  // namespace

const OperationTable syntaxOperations = syntaxTable;

}  // namespace vn
