#include "vantile/expr/exactnumber.h"

#include <cstdint>
#include <optional>

namespace vn {

namespace {

// The rows may be criteria, whose cells hold texts.
Cell numberIn(const Cell& cell) { return cell.isDecimal() ? cell : Cell(cell.number()); }

}  // namespace

std::optional<Cell> storedNumber(const Expression& number, Evaluation& evaluation) {
  if (number.type() != ResultType::number) return std::nullopt;
  switch (number.kind()) {
    case NodeKind::column:
      return numberIn(evaluation.cell(number));
    case NodeKind::literal:
      return number.exactValue ? Cell(*number.exactValue) : Cell(number.numberValue);
    case NodeKind::retrievalArgument:
      return numberIn(evaluation.rows().retrievalArgument(number.index));
    case NodeKind::aggregate:
      return numberIn(evaluation.rows().aggregateValue(*number.aggregate, evaluation.row()));
    case NodeKind::listItem:
      return storedNumber(*number.operands[0], evaluation);
    default:
      return std::nullopt;
  }
}

Cell exactNumber(const Expression& number, Evaluation& evaluation) {
  const std::optional<Cell> stored = storedNumber(number, evaluation);
  return stored ? *stored : Cell(number.number(evaluation));
}

Cell displayedNumber(const Expression& number, Evaluation& evaluation) {
  const Cell exact = exactNumber(number, evaluation);
  return hasMoreDigitsThanDouble(exact) ? exact : Cell(exact.number());
}

bool hasMoreDigitsThanDouble(const Cell& number) {
  constexpr std::uint64_t exactUnits = 1'000'000'000'000'000;
  return number.isDecimal() && number.decimal().magnitude() >= exactUnits;
}

}  // namespace vn
