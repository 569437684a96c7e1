#include "vantile/window/editing/selection.h"

#include <optional>

#include "include/kqvne80.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/scrolling/invalidate.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/viewport/selectedcells.h"
#include "vantile/window/windowstyle.h"

namespace vn {

void selectRow(VnInstance& vantile, std::optional<long> row, bool isSelected) {
  View& view = viewOf(vantile);
  if (row) {
    view.select(*row, isSelected);
    invalidateRow(vantile, *row);
  } else {
    for (long index = 0; index < view.rowCount(); index++) view.select(index, isSelected);
    windowOf(vantile).invalidateRect();
  }
  invalidateObjects(vantile, dependentsOf(vantile).ofSelection(), row);
}

long nextSelectedRow(VnInstance& vantile, long start) {
  const View& view = viewOf(vantile);
  for (long row = start; row < view.rowCount(); row++) {
    if (view.isSelected(row)) return row;
  }
  return noRow;
}

void selectCells(VnInstance& vantile, CellSelection selection) {
  vantile.state.get<CellSelection>() = std::move(selection);
  limitSelectedCellsToRows(vantile);
  refresh(vantile, Effects::paint);
}

void deselectCells(VnInstance& vantile) {
  if (hasSelectedCells(vantile)) selectCells(vantile, {});
}

void highlightCurrentRow(VnInstance& vantile, long previousRow) {
  const long row = currentRow(vantile);
  viewOf(vantile).invalidateSelectionAggregates();
  if (windowStyleOf(vantile) & VNS_SELECTCURRENTROW) {
    viewOf(vantile).clearSelection();
    if (row != noRow) viewOf(vantile).select(row, true);
    windowOf(vantile).invalidateRect();
    return;
  }

  invalidateRow(vantile, previousRow);
  invalidateRow(vantile, row);
  invalidateObjects(vantile, dependentsOf(vantile).ofCurrentRow());
}

}  // namespace vn
