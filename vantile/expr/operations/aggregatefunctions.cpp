// The aggregate functions. Their values are computed by the rows module; the nodes here only read them.

#include <string_view>

#include "vantile/expr/operations/table.h"

namespace vn {

namespace {

using AnyType = const Expression&;

// The parser checks the arguments against `Arguments` and then moves them into the Aggregate, which is why the lambda takes none.
template <class Result, class... Arguments>
constexpr OperationRow aggregateRow(std::string_view name, OpCode code) {
  OperationRow row(name, code, NodeKind::aggregate, [](Evaluation& eval, ThisNode self) -> OwnedCell<Result> {
    return OwnedCell<Result>{eval.rows().aggregateValue(*self.node.aggregate, eval.row())};
  });
  row.setParameters<ParameterList<Arguments...>>();
  return row;
}

constexpr OperationRow aggregateTable[] = {
    aggregateRow<double, double>("avg", OpCode::avg),
    aggregateRow<double, Text>("count", OpCode::countText),
    aggregateRow<double, Date>("count", OpCode::countDate),
    aggregateRow<double, Time>("count", OpCode::countTime),
    aggregateRow<double, AnyType>("count", OpCode::countNumber),
    aggregateRow<double, double>("cumsum", OpCode::cumulativeSum),
    aggregateRow<double, double>("cumulativesum", OpCode::cumulativeSum),
    aggregateRow<Text, Text>("first", OpCode::firstText),
    aggregateRow<Date, Date>("first", OpCode::firstDate),
    aggregateRow<Time, Time>("first", OpCode::firstTime),
    aggregateRow<double, AnyType>("first", OpCode::firstNumber),
    aggregateRow<Text, Text, AnyType, AnyType>("large", OpCode::largeText),
    aggregateRow<Date, Date, AnyType, AnyType>("large", OpCode::largeDate),
    aggregateRow<Time, Time, AnyType, AnyType>("large", OpCode::largeTime),
    aggregateRow<double, AnyType, AnyType, AnyType>("large", OpCode::largeNumber),
    aggregateRow<Text, Text>("last", OpCode::lastText),
    aggregateRow<Date, Date>("last", OpCode::lastDate),
    aggregateRow<Time, Time>("last", OpCode::lastTime),
    aggregateRow<double, AnyType>("last", OpCode::lastNumber),
    aggregateRow<Text, Text>("max", OpCode::maxText),
    aggregateRow<Date, Date>("max", OpCode::maxDate),
    aggregateRow<Time, Time>("max", OpCode::maxTime),
    aggregateRow<double, AnyType>("max", OpCode::maxNumber),
    aggregateRow<double, double>("median", OpCode::median),
    aggregateRow<Text, Text>("min", OpCode::minText),
    aggregateRow<Date, Date>("min", OpCode::minDate),
    aggregateRow<Time, Time>("min", OpCode::minTime),
    aggregateRow<double, AnyType>("min", OpCode::minNumber),
    aggregateRow<double, double>("mode", OpCode::mode),
    aggregateRow<Text, Text, AnyType, AnyType>("small", OpCode::smallText),
    aggregateRow<Date, Date, AnyType, AnyType>("small", OpCode::smallDate),
    aggregateRow<Time, Time, AnyType, AnyType>("small", OpCode::smallTime),
    aggregateRow<double, AnyType, AnyType, AnyType>("small", OpCode::smallNumber),
    aggregateRow<double, double>("stdev", OpCode::stDev),
    aggregateRow<double, double>("stdevp", OpCode::stDevP),
    aggregateRow<double, double>("sum", OpCode::sum),
    aggregateRow<double, double>("var", OpCode::var),
    aggregateRow<double, double>("varp", OpCode::varP),
};

}  // namespace

const OperationTable aggregateFunctions = aggregateTable;

}  // namespace vn
