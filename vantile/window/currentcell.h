#pragma once
// The current cell of a window: the one in which the user is. The functions of editing/celleditor.h make another cell the current one.
//
// The current cell follows its row when rows are inserted, deleted or moved, and loses its column when that object is destroyed.

#include "vantile/record/instance.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/window/cellposition.h"

namespace vn {

// Returns the current cell. Its row is either noRow or a valid index, even in the middle of a change to the rows. A row can be current
// without a column object, for example in a report.
CellPosition currentCell(VnInstance& vantile);
long currentRow(VnInstance& vantile);

// A read-only Vantile has a current row, but no current column.
bool isReadOnly(const VnInstance& vantile);

// What these functions read. Only the folder editing/ changes it.
struct CurrentCell {
  TrackedRow row{};
  TrackedColumn column{};
  bool isReadOnly = false;
};

inline CurrentCell& currentCellState(VnInstance& vantile) { return vantile.state.get<CurrentCell>(); }

}  // namespace vn
