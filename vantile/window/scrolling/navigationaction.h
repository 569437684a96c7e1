#pragma once
// The moves that keys, buttons and messages ask for. editing/navigation.h performs them among the cells, and paging.h among the sheets of
// the print preview.

namespace vn {

enum class NavigationAction {
  priorRow,
  nextRow,

  // These two follow the tab order and continue in the neighbouring row.
  priorColumn,
  nextColumn,

  // These two stay in the current row.
  firstColumn,
  lastColumn,

  // These two also go to the first or last column.
  firstRow,
  lastRow,

  priorPage,
  nextPage,

  // The argument is the row, counted from 1.
  toRow,

  // The argument is the number of a table column.
  toColumn,

  // The current cell stays and is only scrolled into view.
  ensureVisible,
};

enum class NavigationResult {
  done,
  // The typed text was rejected, or the owner refused the move.
  refused,
  // There is no further cell in that direction, or there are no rows.
  atEdge,
};

}  // namespace vn
