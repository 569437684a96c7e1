#pragma once
// The ranges of cells that are selected in a window. While there are any, the edit window is out of sight, and
// keys do not change the current cell.

#include "vantile/record/instance.h"
#include "vantile/render/texts/cellselection.h"

namespace vn {

// Returns a normalized copy of the selection.
CellSelection selectedCellsOf(VnInstance& vantile);

bool hasSelectedCells(VnInstance& vantile);

// Puts the displayed texts of the selected cells on the clipboard.
void copySelectedCells(VnInstance& vantile);

// Cuts the ranges to the rows that exist. It must be called whenever rows go, so that later rows do not inherit the selection.
void cutSelectedCellsToRows(VnInstance& vantile);

// Whether the user can select cells with the mouse. Lists and windows that cannot be activated never allow it.
bool allowsSelectingCells(const VnInstance& vantile);

}  // namespace vn
