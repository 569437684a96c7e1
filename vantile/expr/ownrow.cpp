#include "vantile/expr/ownrow.h"

#include <vector>

namespace vn {

namespace {

// Does not consider the children of the node.
bool dependsOnContext(const Expression& node) {
  switch (node.kind()) {
    case NodeKind::aggregate:
    case NodeKind::crosstabFunction:
    case NodeKind::hostCall:
    case NodeKind::retrievalArgument:
      return true;
    case NodeKind::column:
      return node.rowOffset != 0 || node.readsOriginal;
    default:
      return node.operation->reads != Reads::none;
  }
}

}  // namespace

std::optional<std::set<int>> ownRowColumnsReadBy(const VnInstance& vantile, const Expression& expression) {
  std::set<int> columns;
  std::set<const Expression*> knownFields;
  std::vector<const Expression*> pending{&expression};
  while (!pending.empty()) {
    const Expression& node = *pending.back();
    pending.pop_back();
    if (dependsOnContext(node)) return std::nullopt;

    if (node.kind() == NodeKind::column) columns.insert(node.index);
    if (node.kind() == NodeKind::computedField) {
      const Expression* const field = computedFieldExpression(vantile, node.name).get();
      if (field && knownFields.insert(field).second) pending.push_back(field);
    }
    for (const ExpressionPtr& operand : node.operands) pending.push_back(operand.get());
  }
  return columns;
}

}  // namespace vn
