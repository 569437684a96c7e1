#pragma once
// Moves the current cell relative to where it is, and scrolls it into view. Keys, buttons and the VNM_SCROLL messages all come here. A move
// accepts the typed text first, and fetches further rows during a retrieve as needed. It skips cells that cannot have the focus, but a row
// with a given number becomes current even if none of its cells can.

#include "vantile/record/instance.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/scrolling/navigationaction.h"

namespace vn {

// Which cell of the wanted row `toRow` leads to, if it can have the focus.
enum class ColumnInRow { current, first };

// Only `toRow` and `toColumn` use `argument`, and only `toRow` uses `column`.
NavigationResult performNavigation(VnInstance& vantile, NavigationAction action, long argument = 0,
                                   ColumnInRow column = ColumnInRow::current);

// Call this before a key changes the current cell, which it scrolls into view. Returns false if the key must not change the cell, because
// the user does not expect to be there (see mayUserChangeCell), or because a command would change a value that they have not seen. The
// owner is notified of the scrolling, so the current cell must be looked up again afterwards.
bool prepareCellForInput(VnInstance& vantile, CellInput input);

// Scrolls to the caret after a key has moved it. The owner is notified of the scrolling.
void scrollCaretIntoView(VnInstance& vantile);

// Scrolls only vertically, and only as far as it takes to show the row.
void scrollCurrentRowIntoView(VnInstance& vantile);

}  // namespace vn
