#include "vantile/window/editing/selection.h"

#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/scrolling/hittest.h"
#include "vantile/window/scrolling/refresh.h"

namespace vn {

namespace {

void repaintRow(VnInstance& vantile, long row) {
  if (const auto place = rowRect(vantile, row)) windowOf(vantile).invalidateRect(*place);
}

}  // namespace

long currentRow(VnInstance& vantile) {
  const CurrentCell& cell = currentCell(vantile);
  if (cell.row < 0 || cell.column < 0 || vantile.rowsPerDetail <= 1) return cell.row;
  return cell.row + vantile.columnObjects()[std::size_t(cell.column)]->rowInDetail - 1;
}

void selectRow(VnInstance& vantile, std::optional<long> row, bool on) {
  View& view = viewOf(vantile);
  const long first = row.value_or(0), end = row ? first + 1 : view.rowCount();
  for (long each = first; each < end; each++) view.select(each, on);
  if (row)
    repaintRow(vantile, *row);
  else
    windowOf(vantile).invalidateRect();
  invalidateObjects(vantile, dependentsOf(vantile).ofSelection(), row);
}

long nextSelectedRow(VnInstance& vantile, long from) {
  const View& view = viewOf(vantile);
  for (long row = from; row < view.rowCount(); row++)
    if (view.isSelected(row)) return row;
  return -1;
}

void onCurrentRowChanged(VnInstance& vantile, long before, long row) {
  if (windowStyleOf(vantile) & styleSelectCurrentRow) {
    viewOf(vantile).clearSelection();
    windowOf(vantile).invalidateRect();
    if (row >= 0) selectRow(vantile, row, true);
  }
  for (const long each : {before, row}) repaintRow(vantile, each);
  invalidateObjects(vantile, dependentsOf(vantile).ofCurrentRow());
  notify(vantile, rowFocusChanged, row + 1);
}

}  // namespace vn
