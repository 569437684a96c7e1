#pragma once
// The cell editor of a window makes another cell the current one (currentcell.h), and keeps the typed text and the drop-down list attached
// to it. Whenever it does so, it may notify the owner, who may then change the rows or the definition, or destroy the window.

#include "vantile/record/instance.h"
#include "vantile/window/cellposition.h"
#include "vantile/window/viewport/rowschange.h"

namespace vn {

// Accepts the typed text and makes `wanted` the current cell. Returns false if that cannot have the focus, the text is rejected, the owner
// refuses, or the owner removes the cell meanwhile. The window does not scroll.
bool moveToCell(VnInstance& vantile, const CellPosition& wanted);

// Like moveToCell, but exactly `row` becomes current. The column is chosen as focusableCellInRow does.
bool moveToRow(VnInstance& vantile, long row, VnColumnObject* preferred);

// These are the two halves of a move, for callers that choose the target after the text has been stored. The first closes the list and
// accepts the text. The second asks the owner and enters exactly `target`.
bool leaveCurrentCell(VnInstance& vantile);
bool setCurrentCell(VnInstance& vantile, const CellPosition& target);

// Adapts the editor to a change of the rows. Only a replacement sends the user back to the first cell. The typed text survives as long as
// its row and its item do.
void updateEditorForRows(VnInstance& vantile, const RowsChange& change);

// Adapts the editor to a changed definition. If the current column has left the tab order or is hidden, the row stays current
// without a column.
void updateEditorForDefinition(VnInstance& vantile);

// What users type is meant for the cell to which they have gone, or in which they have pressed a key. If the program makes another cell the
// current one without being asked by a key or a click, characters and other keys that would change that cell only beep until the user
// presses any other key or clicks, or until the owner chooses a cell.

// What a key of the user does to the current cell: it types a character, ticks a check box, or deletes, pastes or steps through values.
enum class CellInput { character, tick, command };

// To be called before a key of the user changes the current cell. Returns false, with a beep, if the key is refused.
bool mayUserChangeCell(VnInstance& vantile, CellInput input);

// The user has pressed another key or has clicked, and therefore knows of the current cell.
void confirmCurrentCell(VnInstance& vantile);

// The owner has chosen the current cell for the user. In the middle of a text, the rest is meant for that cell only if a key or a click
// is being handled.
void confirmCellOfOwner(VnInstance& vantile);

// The user has clicked a row that may be gone.
void refuseChanges(VnInstance& vantile);

}  // namespace vn
