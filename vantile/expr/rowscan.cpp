#include "vantile/expr/rowscan.h"

#include <set>

namespace vn {

namespace {

void collect(const Expression& expression, std::set<int>& columns) {
  if (expression.operation->name == "column") columns.insert(expression.index);
  forEachChild(expression, [&](const Expression& child) { collect(child, columns); });
}

}  // namespace

std::vector<int> columnsReadBy(const Expression& expression) {
  std::set<int> columns;
  collect(expression, columns);
  return {columns.begin(), columns.end()};
}

}  // namespace vn
