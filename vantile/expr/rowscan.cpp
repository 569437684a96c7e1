#include "vantile/expr/rowscan.h"

#include <set>

namespace vn {

namespace {

void collectColumns(const Expression& expression, std::set<ReadColumn>& columns) {
  if (expression.kind() == NodeKind::column) columns.insert({expression.index, expression.type() == ResultType::text});
  forEachChild(expression, [&](const Expression& child) { collectColumns(child, columns); });
}

}  // namespace

std::vector<ReadColumn> columnsReadBy(const Expression& expression) {
  std::set<ReadColumn> columns;
  collectColumns(expression, columns);
  return {columns.begin(), columns.end()};
}

}  // namespace vn
