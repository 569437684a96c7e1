#include "vantile/expr/operations/table.h"
#include "vantile/record/instance.h"

namespace vn {

namespace {

struct Totals {
  double sum = 0, count = 0, least = nullNumber, greatest = nullNumber;
};

Totals totals(Evaluation& at, const CrosstabValue& value) {
  Totals all;
  const auto* crosstab = at.vantile().state.find<CrosstabInfo>();
  const Cell* cells = at.rows().cells(at.row());
  if (!crosstab || !cells) return all;
  const auto& columns = at.vantile().table->columns;
  for (int column = 1; column <= int(columns.size()); column++) {
    const double number = cells[column].number();
    if (isNull(number) || columns[column - 1].type.type == VnValueType::blob || !crosstab->columnHolds(value, column)) continue;
    all.least = all.count ? std::min(all.least, number) : number;
    all.greatest = all.count ? std::max(all.greatest, number) : number;
    all.sum += number;
    all.count++;
  }
  return all;
}

using Number = LiteralOperand<double>;
using Header = LiteralOperand<Text>;
Totals totals(Evaluation& at, Number value) { return totals(at, {toInt(value.literal.numberValue)}); }
Totals totals(Evaluation& at, Number value, Number level, Header header) {
  return totals(at, {toInt(value.literal.numberValue), toInt(level.literal.numberValue), header.literal.name});
}
double average(const Totals& all) { return all.count ? all.sum / all.count : nullNumber; }

constexpr OperationRow crosstabTable[] = {
    {"crosstabavg", OpCode::crosstabAvg, [](Evaluation& at, Number value) -> double { return average(totals(at, value)); }},
    {"crosstabavg", OpCode::crosstabAvgUnderHeader,
     [](Evaluation& at, Number value, Number level, Header header) -> double { return average(totals(at, value, level, header)); }},
    {"crosstabcount", OpCode::crosstabCount, [](Evaluation& at, Number value) -> double { return totals(at, value).count; }},
    {"crosstabcount", OpCode::crosstabCountUnderHeader,
     [](Evaluation& at, Number value, Number level, Header header) -> double { return totals(at, value, level, header).count; }},
    {"crosstabmax", OpCode::crosstabMax, [](Evaluation& at, Number value) -> double { return totals(at, value).greatest; }},
    {"crosstabmax", OpCode::crosstabMaxUnderHeader,
     [](Evaluation& at, Number value, Number level, Header header) -> double { return totals(at, value, level, header).greatest; }},
    {"crosstabmin", OpCode::crosstabMin, [](Evaluation& at, Number value) -> double { return totals(at, value).least; }},
    {"crosstabmin", OpCode::crosstabMinUnderHeader,
     [](Evaluation& at, Number value, Number level, Header header) -> double { return totals(at, value, level, header).least; }},
    {"crosstabsum", OpCode::crosstabSum, [](Evaluation& at, Number value) -> double { return totals(at, value).sum; }},
    {"crosstabsum", OpCode::crosstabSumUnderHeader,
     [](Evaluation& at, Number value, Number level, Header header) -> double { return totals(at, value, level, header).sum; }},
};

}  // namespace

const OperationTable crosstabFunctions = crosstabTable;

}  // namespace vn
