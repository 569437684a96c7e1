#include "vantile/expr/compare.h"

namespace vn {

namespace {

std::optional<Decimal> decimalOf(const Cell& cell) { return cell.isDecimal() ? std::optional(cell.decimal()) : std::nullopt; }

}  // namespace

std::optional<Decimal> exactValueOf(const Expression& number, Evaluation& evaluation) {
  if (number.kind() == NodeKind::literal) return number.wholeNumber;
  if (number.code() == OpCode::numberFromText) return Decimal::parse(number.operands.front()->text(evaluation));
  if (number.kind() == NodeKind::column) return decimalOf(evaluation.cell(number));
  if (number.kind() == NodeKind::retrievalArgument) return decimalOf(evaluation.rows().retrievalArgument(number.index));
  return std::nullopt;
}

int compareLastDigits(const ComparedNumber& a, const ComparedNumber& b) {
  const std::optional<Decimal> exactA = exactValueOf(*a.source, *a.evaluation);
  const std::optional<Decimal> exactB = exactA ? exactValueOf(*b.source, *b.evaluation) : std::nullopt;
  if (!exactB || *exactA == *exactB) return 0;
  return *exactA < *exactB ? -1 : 1;
}

}  // namespace vn
