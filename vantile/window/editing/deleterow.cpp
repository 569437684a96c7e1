#include "vantile/window/editing/deleterow.h"

#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/scrolling/scroll.h"

namespace vn {

// The current cell leaves the last row before that goes; elsewhere the next row takes the place of a deleted one.
int deleteRow(VnInstance& vantile, long number) {
  const long row = number ? number - 1 : currentRow(vantile);
  const auto rows = viewOf(vantile).rows;
  if (row < 0 || row >= rows->count()) return -1;
  const RowId id = rows->row(row).id();
  rows->setFlag(row, Row::beingDeleted, true);
  const long perLine = std::max(vantile.rowsPerDetail, 1);
  if (row + 1 == rows->count() && row == currentRow(vantile))
    moveToCell(vantile, row ? (row - 1) / perLine * perLine : -1, row ? currentCell(vantile).column : -1);

  const auto now = viewOf(vantile).rows == rows ? rows->find(id) : std::nullopt;  // the owner has been told meanwhile
  if (!now) return 1;
  removeRow(vantile, *now);
  const bool showsEnd = visibleRows(vantile).second >= viewOf(vantile).rowCount();
  if (showsEnd && retrievalOf(vantile).state() == Retrieval::pending) retrievalOf(vantile).fetchMore();
  return 1;
}

}  // namespace vn
