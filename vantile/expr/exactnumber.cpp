#include "vantile/expr/exactnumber.h"

#include <cstdint>
#include <optional>
#include <string_view>

#include "hostapi/formats/number.h"

namespace vn {

namespace {

// The rows may be criteria, whose cells hold texts.
Cell numberIn(const Cell& cell) { return cell.isDecimal() ? cell : Cell(cell.number()); }

Cell parsedNumber(const Expression& conversion, Evaluation& evaluation) {
  const std::string_view text = conversion.operands[0]->text(evaluation);
  if (isNull(text)) return {};

  const double number = vm::parseLeadingNumber(vm::UserText(text));
  const std::optional<Decimal> decimal = vm::parseDecimal(vm::UserText(text));
  return decimal && decimal->toDouble() == number ? Cell(*decimal) : Cell(number);
}

}  // namespace

Cell exactNumber(const Expression& number, Evaluation& evaluation) {
  const Expression* const source = sourceOfNumber(number, evaluation);
  if (!source) return {};

  const std::optional<Cell> stored = storedNumber(*source, evaluation);
  return stored ? *stored : Cell(source->number(evaluation));
}

const Expression* sourceOfNumber(const Expression& number, Evaluation& evaluation) {
  const Expression* source = &number;
  while (source) {
    if (source->code() == OpCode::ifNumber)
      source = source->operands[source->operands[0]->boolean(evaluation) ? 1 : 2].get();
    else if (source->code() == OpCode::caseNumber)
      source = selectCaseResult(*source, evaluation);
    else if (source->code() == OpCode::itemNumber)
      source = source->operands[0].get();
    else
      break;
  }
  return source;
}

std::optional<Cell> storedNumber(const Expression& source, Evaluation& evaluation) {
  if (source.type() != ResultType::number) return std::nullopt;
  switch (source.kind()) {
    case NodeKind::column:
      return numberIn(evaluation.cell(source));
    case NodeKind::literal:
      return source.exactValue && !isFraction(source) ? Cell(*source.exactValue) : Cell(source.numberValue);
    case NodeKind::retrievalArgument:
      return numberIn(evaluation.rows().retrievalArgument(source.index));
    case NodeKind::computedField:
      return evaluation.computedField(source.name).number;
    case NodeKind::aggregate:
      return numberIn(evaluation.rows().aggregateValue(*source.aggregate, evaluation.row()));
    case NodeKind::crosstabFunction:
      return storedCrosstabNumber(source, evaluation);
    default:
      return source.code() == OpCode::numberFromText ? std::optional(parsedNumber(source, evaluation)) : std::nullopt;
  }
}

Cell displayedNumber(const Expression& number, Evaluation& evaluation) {
  const Cell exact = exactNumber(number, evaluation);
  return hasMoreDigitsThanDouble(exact) ? exact : Cell(exact.number());
}

bool isFraction(const Expression& number) {
  return number.kind() == NodeKind::literal && number.exactValue && number.exactValue->scale > 0;
}

// Operators and functions calculate.
bool mayPassDecimalOn(const Expression& number) {
  return number.kind() != NodeKind::other || number.code() == OpCode::ifNumber || number.code() == OpCode::numberFromText;
}

bool hasMoreDigitsThanDouble(const Cell& number) {
  constexpr std::uint64_t exactUnits = 1'000'000'000'000'000;
  return number.isDecimal() && number.decimal().magnitude() >= exactUnits;
}

}  // namespace vn
