#include "vantile/expr/operations/table.h"

namespace vn {

namespace {

using Any = const Expression&;

// `rows` computes aggregates; here they are only read.
template <class T, class... P>
constexpr OperationRow aggregate(std::string_view name, OpCode code) {
  return aggregateRow(name, code, ParameterList<P...>::list.data(), int(sizeof...(P)), [](Evaluation& at, ThisNode x) -> OwnedCell<T> {
    return OwnedCell<T>{at.rows().aggregateValue(*x.node.aggregate, at.row())};
  });
}

constexpr OperationRow aggregateTable[] = {
    aggregate<double, double>("avg", OpCode::avg),
    aggregate<double, Text>("count", OpCode::countText),
    aggregate<double, Date>("count", OpCode::countDate),
    aggregate<double, Time>("count", OpCode::countTime),
    aggregate<double, Any>("count", OpCode::countNumber),
    aggregate<double, double>("cumsum", OpCode::cumulativeSum),
    aggregate<double, double>("cumulativesum", OpCode::cumulativeSum),
    aggregate<Text, Text>("first", OpCode::firstText),
    aggregate<Date, Date>("first", OpCode::firstDate),
    aggregate<Time, Time>("first", OpCode::firstTime),
    aggregate<double, Any>("first", OpCode::firstNumber),
    aggregate<Text, Text, Any, Any>("large", OpCode::largeText),
    aggregate<Date, Date, Any, Any>("large", OpCode::largeDate),
    aggregate<Time, Time, Any, Any>("large", OpCode::largeTime),
    aggregate<double, Any, Any, Any>("large", OpCode::largeNumber),
    aggregate<Text, Text>("last", OpCode::lastText),
    aggregate<Date, Date>("last", OpCode::lastDate),
    aggregate<Time, Time>("last", OpCode::lastTime),
    aggregate<double, Any>("last", OpCode::lastNumber),
    aggregate<Text, Text>("max", OpCode::maxText),
    aggregate<Date, Date>("max", OpCode::maxDate),
    aggregate<Time, Time>("max", OpCode::maxTime),
    aggregate<double, Any>("max", OpCode::maxNumber),
    aggregate<double, double>("median", OpCode::median),
    aggregate<Text, Text>("min", OpCode::minText),
    aggregate<Date, Date>("min", OpCode::minDate),
    aggregate<Time, Time>("min", OpCode::minTime),
    aggregate<double, Any>("min", OpCode::minNumber),
    aggregate<double, double>("mode", OpCode::mode),
    aggregate<Text, Text, Any, Any>("small", OpCode::smallText),
    aggregate<Date, Date, Any, Any>("small", OpCode::smallDate),
    aggregate<Time, Time, Any, Any>("small", OpCode::smallTime),
    aggregate<double, Any, Any, Any>("small", OpCode::smallNumber),
    aggregate<double, double>("stdev", OpCode::stDev),
    aggregate<double, double>("stdevp", OpCode::stDevP),
    aggregate<double, double>("sum", OpCode::sum),
    aggregate<double, double>("var", OpCode::var),
    aggregate<double, double>("varp", OpCode::varP),
};

}  // namespace

const OperationTable aggregateFunctions = aggregateTable;

}  // namespace vn
