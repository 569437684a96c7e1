#pragma once
// The window procedure that replaces the one of every edit window. It leaves typing to the control and forwards navigation keys, clicks and
// the wheel to the Vantile, so that the edit window feels like a part of it. It also applies the column's rules to typed and pasted text.

#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"

namespace vn {

Param editWindowProc(Window edit, unsigned message, Param wParam, Param lParam);

// Looks at a key or a character before it acts on the current cell. A user who does not know that another cell has become the current one
// is first taken back to his own (see returnToTypedItem). Then notes whether the key is a command to which the program may answer. Returns
// true if the message needs nothing more, because the key was refused, or because another window has got it in which his cell is edited.
bool redirectKey(VnInstance& vantile, unsigned message, Param wParam, Param lParam);

// Records that a click has just entered a cell. The second click of a double click then hits the edit window and not the Vantile, and only
// this record lets the two be recognized as a pair.
void rememberFirstClick(VnInstance& vantile);

// The second press of a double click has reached the window beside the text of the current cell, because the first one has scrolled the row
// into view. Selects the word at `point`, as if the pointer were there.
void doubleClickText(VnInstance& vantile, Point point);

}  // namespace vn
