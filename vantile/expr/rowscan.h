#pragma once
// Runs an Evaluation over many rows quickly, as filtering, sorting and aggregating need. Rows lie apart in memory, so the scan prefetches
// the cells that the expressions are about to read.

#include <vector>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"

namespace vn {

// Returns the numbers of the columns that the expression names, sorted and without duplicates. Computed fields are not searched.
std::vector<int> columnsReadBy(const Expression& expression);

// Moves `evaluation` to each row from `first` up to but excluding `end`, and calls `visit` without arguments. `columns` are prefetched.
template <class Visitor>
void forEachRow(const std::vector<int>& columns, Evaluation& evaluation, long first, long end, Visitor visit) {
  constexpr long prefetchDistance = 12;
  const auto prefetch = [&](long row) {
    const Cell* cells = row < end ? evaluation.rows().cells(row) : nullptr;
    if (!cells) return;
    for (const int column : columns) __builtin_prefetch(cells + column);
  };

  for (long row = first; row < first + prefetchDistance; row++) prefetch(row);
  for (long row = first; row < end; row++) {
    prefetch(row + prefetchDistance);
    evaluation.moveTo(row);
    visit();
  }
}

template <class Visitor>
void forEachRow(const Expression& expression, Evaluation& evaluation, long first, long end, Visitor visit) {
  forEachRow(columnsReadBy(expression), evaluation, first, end, visit);
}

}  // namespace vn
