// The crosstab functions, which summarise the columns that a crosstab has generated within the row being evaluated.

#include <algorithm>

#include "hostapi/formats/arithmetic.h"
#include "vantile/expr/operations/table.h"
#include "vantile/record/columns.h"
#include "vantile/record/instance.h"

namespace vn {

using namespace vm;

namespace {

using NumberLiteral = LiteralOperand<double>;
using TextLiteral = LiteralOperand<Text>;

struct CrosstabTotals {
  NumberSum sum{};
  double count = 0;
  double min = nullNumber;
  double max = nullNumber;

  void add(double number) {
    min = count > 0 ? std::min(min, number) : number;
    max = count > 0 ? std::max(max, number) : number;
    sum.add(number);
    count++;
  }

  double average() const { return count > 0 ? sum.value() / count : nullNumber; }
};

CrosstabTotals totalsOf(Evaluation& eval, const CrosstabValue& value) {
  const auto* crosstab = eval.vantile().state.find<CrosstabInfo>();
  const Cell* cells = eval.rows().cells(eval.row());
  if (!crosstab || !cells) return {};

  CrosstabTotals totals;
  const auto& columns = eval.vantile().table->columns;
  for (int column = 1; column <= int(columns.size()); column++) {
    if (cells[column].isNull() || !isNumericType(columns[column - 1].type.type)) continue;
    if (crosstab->columnHolds(value, column)) totals.add(cells[column].number());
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
     [](Evaluation& eval, NumberLiteral value) -> double { return totalsOf(eval, value).count; }},
    {"crosstabcount", OpCode::crosstabCountUnderHeader, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value, NumberLiteral level, TextLiteral header) -> double {
       return totalsOf(eval, value, level, header).count;
     }},
    {"crosstabmax", OpCode::crosstabMax, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value) -> double { return totalsOf(eval, value).max; }},
    {"crosstabmax", OpCode::crosstabMaxUnderHeader, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value, NumberLiteral level, TextLiteral header) -> double {
       return totalsOf(eval, value, level, header).max;
     }},
    {"crosstabmin", OpCode::crosstabMin, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value) -> double { return totalsOf(eval, value).min; }},
    {"crosstabmin", OpCode::crosstabMinUnderHeader, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value, NumberLiteral level, TextLiteral header) -> double {
       return totalsOf(eval, value, level, header).min;
     }},
    {"crosstabsum", OpCode::crosstabSum, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value) -> double { return totalsOf(eval, value).sum.value(); }},
    {"crosstabsum", OpCode::crosstabSumUnderHeader, NodeKind::crosstabFunction,
     [](Evaluation& eval, NumberLiteral value, NumberLiteral level, TextLiteral header) -> double {
       return totalsOf(eval, value, level, header).sum.value();
     }},
};

}  // namespace

const OperationTable crosstabFunctions = crosstabTable;

}  // namespace vn
