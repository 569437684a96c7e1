#include "vantile/window/currentcell.h"

#include <optional>

#include "vantile/rows/query/querystyle.h"
#include "vantile/rows/store/view.h"

namespace vn {

CellPosition currentCell(VnInstance& vantile) {
  const CurrentCell& cell = currentCellState(vantile);
  const std::optional<long> row = cell.row.find(*viewOf(vantile).displayedRows());
  if (!row) return {};

  VnColumnObject* const object = cell.column.get();
  return {*row, object, object ? queryEditStyle(vantile, *object, *row) : nullptr};
}

long currentRow(VnInstance& vantile) { return currentCell(vantile).row; }

bool isReadOnly(const VnInstance& vantile) {
  const auto* const cell = vantile.state.find<CurrentCell>();
  return cell && cell->isReadOnly;
}

}  // namespace vn
