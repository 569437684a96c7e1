#pragma once
// Settings that the owner can change while the window is open: the tab order, the borders of columns, and whether the user may edit at
// all. A column is given by its number in the table; the functions return VNE_BADCOLUMN if no object displays it.

#include "vantile/record/instance.h"

namespace vn {

// Sets the tab sequence of a column and returns the previous one. The sequence 0 removes the column from the tab order; if it is the
// current column, the next tab stop becomes current.
int setTabOrder(VnInstance& vantile, int column, int sequence);

// Returns the column's VnBorderStyle in the current row.
int columnBorder(VnInstance& vantile, int column);

// Returns VN_DONE, or VNE_FAILED if `border` is no VnBorderStyle.
int setColumnBorder(VnInstance& vantile, int column, int border);

// Editing goes on in the column in which it was when the Vantile became read-only. Returns false and changes nothing if the text being
// typed is rejected. After a change, call updateEditorForDefinition.
bool setReadOnly(VnInstance& vantile, bool readOnly);

}  // namespace vn
