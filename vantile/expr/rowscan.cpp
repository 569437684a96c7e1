#include "vantile/expr/rowscan.h"

#include <set>

namespace vn {

namespace {

void collectColumns(const Expression& expression, std::set<int>& columns) {
  if (expression.kind() == NodeKind::column) columns.insert(expression.index);
  forEachChild(expression, [&](const Expression& child) { collectColumns(child, columns); });
}

}  // namespace

std::vector<int> columnsReadBy(const Expression& expression) {
  std::set<int> columns;
  collectColumns(expression, columns);
  return {columns.begin(), columns.end()};
}

}  // namespace vn
