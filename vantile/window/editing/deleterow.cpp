#include "vantile/window/editing/deleterow.h"

#include <optional>

#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/tracking.h"
#include "vantile/window/scrolling/scroll.h"

namespace vn {

namespace {

// During a retrieve as needed, the gap that a deleted row leaves at the bottom of the window is filled with further rows.
void refillWindow(VnInstance& vantile) {
  Retrieval& retrieval = retrievalOf(vantile);
  if (retrieval.state() == Retrieval::pending && visibleRows(vantile).end >= viewOf(vantile).rowCount()) retrieval.fetchMore();
}

}  // namespace

bool deleteRow(VnInstance& vantile, long row) {
  View& view = viewOf(vantile);
  if (row < 0 || row >= view.rowCount()) return false;

  // The flag keeps the row out of totals and its typed text from being validated while the owner is notified of the move.
  const TrackedRow doomedRow(view, row);
  view.rows->setFlag(row, Row::beingDeleted, true);

  const CellPosition cell = currentCell(vantile);
  if (cell.row == row && row == view.rowCount() - 1) moveToRow(vantile, row - 1, cell.object);

  if (const std::optional<long> index = doomedRow.find(view)) {
    removeRow(vantile, *index);
    refillWindow(vantile);
  }
  return true;
}

}  // namespace vn
