// The crosstab functions, which summarise the columns that a crosstab has generated within the row being evaluated.

#include <optional>

#include "hostapi/formats/arithmetic.h"
#include "vantile/expr/compare.h"
#include "vantile/expr/exactnumber.h"
#include "vantile/expr/operations/table.h"
#include "vantile/record/instance.h"

namespace vn {

using namespace vm;

namespace {

using NumberLiteral = LiteralOperand<double>;
using TextLiteral = LiteralOperand<Text>;

struct CrosstabTotals {
  // There are no totals under a header that could be several ones.
  bool isAmbiguous = false;

  NumberSum sum{};
  double numberCount = 0;
  Cell min{};
  Cell max{};

  // Texts and dates count, too.
  double count = 0;

  void add(const Cell& cell) {
    count++;
    const double number = cell.number();
    if (isNull(number)) return;
    if (numberCount == 0 || isLessNumber(cell, min)) min = cell;
    if (numberCount == 0 || isLessNumber(max, cell)) max = cell;
    sum.add(number);
    numberCount++;
  }

  double total() const { return isAmbiguous ? nullNumber : sum.value(); }
  double cellCount() const { return isAmbiguous ? nullNumber : count; }
  double average() const { return numberCount > 0 ? divideNumbers(sum.value(), numberCount) : nullNumber; }
};

CrosstabTotals totalsOf(Evaluation& eval, const CrosstabValue& value) {
  const auto* crosstab = eval.vantile().state.find<CrosstabInfo>();
  const Cell* cells = eval.rows().cells(eval.row());
  if (!crosstab || !cells) return {};
  if (crosstab->isAmbiguous(value)) return {.isAmbiguous = true};

  CrosstabTotals totals;
  const auto& columns = eval.vantile().table->columns;
  for (int column = 1; column <= int(columns.size()); column++) {
    // The cell of a blob column holds a number that only identifies the blob.
    if (cells[column].isNull() || columns[column - 1].type.type == VnValueType::blob) continue;
    if (crosstab->columnHolds(value, column)) totals.add(cells[column]);
  }
  return totals;
}

CrosstabTotals totalsOf(Evaluation& eval, NumberLiteral value) { return totalsOf(eval, CrosstabValue{toInt(value.literal.numberValue)}); }

CrosstabTotals totalsOf(Evaluation& eval, NumberLiteral value, NumberLiteral level, TextLiteral header) {
  return totalsOf(eval, {toInt(value.literal.numberValue), toInt(level.literal.numberValue), header.literal.name});
}

constexpr OperationRow crosstabTable[] = {
    {"crosstabavg", OpCode::crosstabAvg, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value) -> double { return totalsOf(eval, value).average(); }},
    {"crosstabavg", OpCode::crosstabAvgUnderHeader, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value, NumberLiteral level, TextLiteral header) -> double {
       return totalsOf(eval, value, level, header).average();
     }},
    {"crosstabcount", OpCode::crosstabCount, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value) -> double { return totalsOf(eval, value).cellCount(); }},
    {"crosstabcount", OpCode::crosstabCountUnderHeader, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value, NumberLiteral level, TextLiteral header) -> double {
       return totalsOf(eval, value, level, header).cellCount();
     }},
    {"crosstabmax", OpCode::crosstabMax, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value) -> double { return totalsOf(eval, value).max.number(); }},
    {"crosstabmax", OpCode::crosstabMaxUnderHeader, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value, NumberLiteral level, TextLiteral header) -> double {
       return totalsOf(eval, value, level, header).max.number();
     }},
    {"crosstabmin", OpCode::crosstabMin, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value) -> double { return totalsOf(eval, value).min.number(); }},
    {"crosstabmin", OpCode::crosstabMinUnderHeader, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value, NumberLiteral level, TextLiteral header) -> double {
       return totalsOf(eval, value, level, header).min.number();
     }},
    {"crosstabsum", OpCode::crosstabSum, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value) -> double { return totalsOf(eval, value).total(); }},
    {"crosstabsum", OpCode::crosstabSumUnderHeader, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value, NumberLiteral level, TextLiteral header) -> double {
       return totalsOf(eval, value, level, header).total();
     }},
};

}  // namespace

const OperationTable crosstabFunctions = crosstabTable;

std::optional<Cell> storedCrosstabNumber(const Expression& call, Evaluation& evaluation) {
  const auto totals = [&] {
    const auto& operands = call.operands;
    const NumberLiteral value{*operands[0]};
    return operands.size() == 1 ? totalsOf(evaluation, value) : totalsOf(evaluation, value, {*operands[1]}, {*operands[2]});
  };
  switch (call.code()) {
    case OpCode::crosstabMin:
    case OpCode::crosstabMinUnderHeader:
      return totals().min;
    case OpCode::crosstabMax:
    case OpCode::crosstabMaxUnderHeader:
      return totals().max;
    default:
      return std::nullopt;
  }
}

}  // namespace vn
