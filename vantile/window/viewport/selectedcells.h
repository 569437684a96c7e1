#pragma once
// The ranges of cells that are selected in a window. While there are any, the edit window is hidden, and keys do not change
// the current cell.

#include "vantile/record/instance.h"
#include "vantile/render/texts/cellselection.h"

namespace vn {

// Returns a normalized copy of the selection.
CellSelection selectedCellsOf(VnInstance& vantile);

bool hasSelectedCells(VnInstance& vantile);

// Puts the displayed texts of the selected cells on the clipboard.
void copySelectedCells(VnInstance& vantile);

// Limits the ranges to the rows that exist. Call this whenever rows have been removed, so that later rows do not inherit the selection.
void limitSelectedCellsToRows(VnInstance& vantile);

// Whether the user can select cells with the mouse. Lists and windows that cannot be activated never allow it.
bool allowsSelectingCells(const VnInstance& vantile);

}  // namespace vn
