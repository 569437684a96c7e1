#pragma once
// Determines which cells can become the current one, and in which order the Tab key visits them. Nothing here notifies the owner.
//
// A "tab stop" is a column object in the tab order. Whether one of its cells can have the focus also depends on the row, because the
// properties protect, visible and width can be expressions. Rows are counted from 0, and table columns from 1.

#include <optional>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/window/cellposition.h"

namespace vn {

bool isTabStop(const VnInstance& vantile, const VnColumnObject& object);

// Returns the tab stops in tab order. Labels, composite reports, drop-down children and read-only Vantiles have none.
std::vector<VnColumnObject*> tabStops(const VnInstance& vantile);
int tabStopCount(const VnInstance& vantile);

// Returns the tab stop that displays the table column `column` of `row`, or null.
VnColumnObject* findTabStop(const VnInstance& vantile, long row, int column);

// Returns the object that displays an item now that its row has moved. When rows stand side by side, it can be another one than `object`,
// which has displayed the item before. Returns null if there is none.
VnColumnObject* objectAfterMove(const VnInstance& vantile, VnColumnObject* object, long oldRow, long newRow);

// Returns whether the cell exists, belongs to a tab stop, and is neither hidden nor protected.
bool canHaveFocus(VnInstance& vantile, const CellPosition& cell);

// The order in which cells are visited. The first two are those of Tab and Shift+Tab; the others stay in one column object.
enum class CellOrder { forward, backward, down, up };

// Returns the neighbour of a cell of a tab stop. The row of the result may lie outside the buffer.
CellPosition adjacentCell(const VnInstance& vantile, const CellPosition& cell, CellOrder order);

// Returns the first cell that can have the focus, beginning with `start` itself, or nullopt if there is none before the rows end.
std::optional<CellPosition> findFocusableCell(VnInstance& vantile, const CellPosition& start, CellOrder order);

// Returns a cell of exactly this row that can have the focus: that of `preferred` or its column if possible, otherwise the first in tab
// order. If the row has no such cell, the result has no object.
CellPosition focusableCellInRow(VnInstance& vantile, long row, VnColumnObject* preferred);

}  // namespace vn
