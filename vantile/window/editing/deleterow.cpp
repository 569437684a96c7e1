#include "vantile/window/editing/deleterow.h"

#include <memory>
#include <optional>

#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/tracking.h"
#include "vantile/window/scrolling/scroll.h"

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
  DeletionMark(const View& view, long row) : rows_(view.displayedRows()), idEpoch_(rows_->idEpoch()), id_(rows_->row(row).id()) {
    rows_->setFlag(row, Row::beingDeleted, true);
  }

  DeletionMark(const DeletionMark&) = delete;

  ~DeletionMark() {
    for (const Rows::Buffer buffer : {Rows::primary, Rows::filtered, Rows::deleted}) {
      if (const std::optional<long> index = findIn(buffer)) {
        rows_->setFlag(*index, Row::beingDeleted, false, buffer);
        return;
      }
    }
  }

  std::optional<long> findIn(Rows::Buffer buffer) const {
    if (rows_->idEpoch() != idEpoch_) return std::nullopt;

    // The search runs backwards because the row is usually still the last one.
    for (long index = rows_->count(buffer) - 1; index >= 0; index--) {
      if (rows_->row(index, buffer).id() == id_) return index;
    }
    return std::nullopt;
  }

 private:
  const std::shared_ptr<Rows> rows_;
  const long idEpoch_;
  const RowId id_;
};

// Moves the current cell up from the last row, which is about to be deleted. Returns false if the owner has filtered that row out
// meanwhile.
bool leaveLastRow(VnInstance& vantile, const CellPosition& cell) {
  const DeletionMark mark(viewOf(vantile), cell.row);
  moveToRow(vantile, cell.row - 1, cell.object);
  return mark.findIn(Rows::primary) || !mark.findIn(Rows::filtered);
}

}  // namespace

bool deleteRow(VnInstance& vantile, long row) {
  View& view = viewOf(vantile);
  if (row < 0 || row >= view.rowCount() || isSortRow(vantile, row)) return false;

  const TrackedRow doomedRow(view, row);
  const CellPosition cell = currentCell(vantile);
  if (cell.row == row && row == view.rowCount() - 1 && !leaveLastRow(vantile, cell)) return false;

  if (const std::optional<long> index = doomedRow.find(view)) {
    removeRow(vantile, *index);
    refillWindow(vantile);
  }
  return true;
}

}  // namespace vn
