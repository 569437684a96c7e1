#pragma once
// Runs an Evaluation over many rows quickly, as filtering, sorting and aggregating need. Rows lie apart in memory, so the scan prefetches
// the cells that the expressions are about to read.

#include <algorithm>
#include <compare>
#include <vector>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"

namespace vn {

struct ReadColumn {
  int number;
  bool isText;
  auto operator<=>(const ReadColumn&) const = default;
};

// Returns the columns that the expression names, sorted and without duplicates. Computed fields are not searched.
std::vector<ReadColumn> columnsReadBy(const Expression& expression);

// Moves `evaluation` to each row from `first` up to but excluding `end`, and calls `visit` without arguments. `columns` are prefetched.
template <class Visitor>
void forEachRow(const std::vector<ReadColumn>& columns, Evaluation& evaluation, long first, long end, Visitor visit) {
  // A long text lies outside its cell, so it can be prefetched only when the cell has arrived.
  constexpr long cellDistance = 12;
  constexpr long textDistance = 6;
  const bool readsText = std::ranges::any_of(columns, &ReadColumn::isText);
  const auto cellsOf = [&](long row) { return row >= first && row < end ? evaluation.rows().cells(row) : nullptr; };

  for (long row = first - cellDistance; row < end; row++) {
    if (const Cell* const cells = cellsOf(row + cellDistance))
      for (const ReadColumn& column : columns) __builtin_prefetch(cells + column.number);

    if (const Cell* const cells = readsText ? cellsOf(row + textDistance) : nullptr)
      for (const ReadColumn& column : columns)
        if (column.isText) __builtin_prefetch(cells[column.number].text().data());

    if (row < first) continue;
    evaluation.moveTo(row);
    visit();
  }
}

template <class Visitor>
void forEachRow(const Expression& expression, Evaluation& evaluation, long first, long end, Visitor visit) {
  forEachRow(columnsReadBy(expression), evaluation, first, end, visit);
}

}  // namespace vn
