#include "vantile/window/editing/deleterow.h"

#include <memory>
#include <optional>

#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/viewport/scroll.h"

namespace vn {

namespace {

// During a retrieve as needed, the gap that a deleted row leaves at the bottom of the window is filled with further rows.
void refillWindow(VnInstance& vantile) {
  if (hasRemainingRows(vantile) && visibleRows(vantile).end >= viewOf(vantile).rowCount()) fetchMoreRows(vantile);
}

// Marks a row as being deleted, which keeps it out of totals and its typed text from being validated. The destructor removes the mark if
// the row still exists, even if the owner has moved it to another buffer or destroyed the window.
class DeletionMark {
 public:
  DeletionMark(const View& view, long row) : rows_(view.displayedRows()), row_(*rows_, row) {
    rows_->setFlag(row, Row::beingDeleted, true);
  }

  DeletionMark(const DeletionMark&) = delete;

  ~DeletionMark() {
    if (const auto position = locateRow()) rows_->setFlag(position->index, Row::beingDeleted, false, position->buffer);
  }

  std::optional<Rows::Position> locateRow() const { return row_.locate(*rows_); }

 private:
  const std::shared_ptr<Rows> rows_;
  const TrackedRow row_;
};

// Moves the current cell up from the last row, which is about to be deleted. Returns false if the owner has filtered that row out
// meanwhile.
bool leaveLastRow(VnInstance& vantile, const CellPosition& cell) {
  const DeletionMark mark(viewOf(vantile), cell.row);
  moveToRow(vantile, cell.row - 1, cell.object);
  const auto position = mark.locateRow();
  return !position || position->buffer != Rows::filtered;
}

}  // namespace

bool deleteRow(VnInstance& vantile, long row) {
  View& view = viewOf(vantile);
  if (row < 0 || row >= view.rowCount() || isSortRow(vantile, row)) return false;

  const TrackedRow doomedRow(*view.displayedRows(), row);
  const CellPosition cell = currentCell(vantile);
  if (cell.row == row && row == view.rowCount() - 1 && !leaveLastRow(vantile, cell)) return false;

  if (const std::optional<long> index = doomedRow.find(*view.displayedRows())) {
    removeRow(vantile, *index);
    refillWindow(vantile);
  }
  return true;
}

}  // namespace vn
