#pragma once

#include <array>
#include <vector>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"

namespace vn {

std::vector<int> columnsReadBy(const Expression& expression);  // each once, by number

// Moves `at` from row to row and calls f(). Rows lie apart in memory: the cells that will be read are fetched ahead.
template <class F>
void forEachRow(const std::vector<int>& columns, Evaluation& at, long first, long end, F f) {
  constexpr long ahead = 12;
  const auto fetch = [&](long row) {
    if (const Cell* cells = row < end ? at.rows().cells(row) : nullptr)
      for (const int column : columns) __builtin_prefetch(cells + column);
  };
  for (long row = first; row < first + ahead; row++) fetch(row);
  for (long row = first; row < end; row++) {
    fetch(row + ahead);
    at.moveTo(row);
    f();
  }
}
template <class F>
void forEachRow(const Expression& expression, Evaluation& at, long first, long end, F f) {
  forEachRow(columnsReadBy(expression), at, first, end, f);
}

}  // namespace vn
