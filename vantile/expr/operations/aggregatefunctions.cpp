#include "vantile/expr/operations/table.h"

namespace vn {

namespace {

using Any = const Expression&;

// `rows` computes aggregates; here they are only read.
template <class T, class... P>
constexpr OperationRow aggregate(std::string_view name, int code) {
  return aggregateRow(name, code, ParameterList<P...>::list.data(), int(sizeof...(P)), [](Evaluation& at, ThisNode x) -> OwnedCell<T> {
    return OwnedCell<T>{at.rows().aggregateValue(*x.node.aggregate, at.row())};
  });
}

constexpr OperationRow aggregateTable[] = {
    aggregate<double, double>("avg", 54),
    aggregate<double, Text>("count", 56),
    aggregate<double, Date>("count", 57),
    aggregate<double, Time>("count", 58),
    aggregate<double, Any>("count", 55),
    aggregate<double, double>("cumsum", 59),
    aggregate<double, double>("cumulativesum", 59),
    aggregate<Text, Text>("first", 72),
    aggregate<Date, Date>("first", 73),
    aggregate<Time, Time>("first", 74),
    aggregate<double, Any>("first", 71),
    aggregate<Text, Text, Any, Any>("large", 210),
    aggregate<Date, Date, Any, Any>("large", 211),
    aggregate<Time, Time, Any, Any>("large", 212),
    aggregate<double, Any, Any, Any>("large", 209),
    aggregate<Text, Text>("last", 76),
    aggregate<Date, Date>("last", 77),
    aggregate<Time, Time>("last", 78),
    aggregate<double, Any>("last", 75),
    aggregate<Text, Text>("max", 84),
    aggregate<Date, Date>("max", 85),
    aggregate<Time, Time>("max", 86),
    aggregate<double, Any>("max", 83),
    aggregate<double, double>("median", 217),
    aggregate<Text, Text>("min", 88),
    aggregate<Date, Date>("min", 89),
    aggregate<Time, Time>("min", 90),
    aggregate<double, Any>("min", 87),
    aggregate<double, double>("mode", 218),
    aggregate<Text, Text, Any, Any>("small", 214),
    aggregate<Date, Date, Any, Any>("small", 215),
    aggregate<Time, Time, Any, Any>("small", 216),
    aggregate<double, Any, Any, Any>("small", 213),
    aggregate<double, double>("stdev", 171),
    aggregate<double, double>("stdevp", 172),
    aggregate<double, double>("sum", 53),
    aggregate<double, double>("var", 173),
    aggregate<double, double>("varp", 174),
};

}  // namespace

const OperationTable aggregateFunctions = aggregateTable;

}  // namespace vn
