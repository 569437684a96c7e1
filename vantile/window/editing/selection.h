#pragma once
// Selects rows and cells, and repaints what depends on the selection or on the current row. Rows are counted from 0.

#include <optional>

#include "vantile/record/instance.h"
#include "vantile/render/texts/cellselection.h"

namespace vn {

// Selects or deselects one row, or all rows if `row` is nullopt.
void selectRow(VnInstance& vantile, std::optional<long> row, bool isSelected);

// Returns the first selected row at or after `start`, or noRow.
long nextSelectedRow(VnInstance& vantile, long start);

// These repaint the window and place the edit window, which may notify the owner.
void selectCells(VnInstance& vantile, CellSelection selection);
void deselectCells(VnInstance& vantile);

// Repaints the row indicator and the objects that depend on the current row, after that has changed. With VNS_SELECTCURRENTROW it also
// makes the current row the only selected one.
void highlightCurrentRow(VnInstance& vantile, long previousRow);

}  // namespace vn
