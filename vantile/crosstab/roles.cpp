#include "vantile/crosstab/roles.h"

#include <algorithm>
#include <cstddef>
#include <tuple>
#include <unordered_set>

#include "vantile/expr/expression.h"

namespace vn::crosstab {

namespace {

// What a computed field reads, itself or through other fields.
struct Readings {
  bool hasValueColumn = false;
  bool hasTotal = false;

  // The highest second argument of a crosstab function, or 0.
  int level = 0;
};

Readings readingsOf(const Expression& field, const VnInstance& design, int rowColumnCount) {
  constexpr std::size_t levelArgument = 1;
  Readings readings;
  std::vector<const Expression*> pending{&field};
  std::unordered_set<const Expression*> visitedFields{&field};
  while (!pending.empty()) {
    const Expression& node = *pending.back();
    pending.pop_back();
    forEachChild(node, [&](const Expression& child) { pending.push_back(&child); });

    if (node.kind() == NodeKind::column && node.index > rowColumnCount) readings.hasValueColumn = true;
    if (node.kind() == NodeKind::crosstabFunction) {
      readings.hasTotal = true;
      if (node.operands.size() > levelArgument) readings.level = std::max(readings.level, toInt(node.operands[levelArgument]->numberValue));
    }
    const ExpressionPtr other = node.kind() == NodeKind::computedField ? computedFieldExpression(design, node.name) : nullptr;
    if (other && visitedFields.insert(other.get()).second) pending.push_back(other.get());
  }
  return readings;
}

DesignedColumn classify(const GridTable::Entry& entry, const VnInstance& design, int rowColumnCount) {
  if (const auto* const column = cast<VnColumnObject>(entry.column))
    return {&entry, column->column.value > rowColumnCount ? Role::valueColumn : Role::rowSide};

  const AnyAttr& expression = cast<VnCompute>(entry.column)->expression;
  const Readings readings = expression && expression->expression ? readingsOf(*expression->expression, design, rowColumnCount) : Readings();

  // A value's share of its subtotal belongs to the key.
  if (readings.hasValueColumn) return {&entry, Role::valueField};
  if (readings.level > 0) return {&entry, Role::subtotal, readings.level - 1};
  return {&entry, readings.hasTotal ? Role::total : Role::rowSide};
}

}  // namespace

std::vector<DesignedColumn> designedColumnsOf(const VnInstance& design, int rowColumnCount) {
  std::vector<DesignedColumn> columns;
  for (const GridTable::Entry& entry : gridTableOf(design)->entries()) columns.push_back(classify(entry, design, rowColumnCount));
  std::ranges::stable_sort(columns, {}, [](const DesignedColumn& column) { return std::tuple(column.role, column.closedLevels); });
  return columns;
}

}  // namespace vn::crosstab
