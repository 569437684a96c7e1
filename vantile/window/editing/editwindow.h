#pragma once
// Manages the edit window, the child control in which the user types into the current cell. All other cells are only painted.
//
// A Vantile has at most one edit window. It is reused as long as the cells need the same kind of control, and replaced otherwise. While
// the current cell is not visible, the window waits outside the client area and keeps the keyboard focus. Of a cell that is partly out of
// sight, it covers the visible part.

#include <string>

#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/rows/operations/validation.h"
#include "vantile/window/cellposition.h"

namespace vn {

// Returns a null window if there is no current cell, or if it is a check box or a group of radio buttons.
Window editWindowOf(VnInstance& vantile);

// Creates the right kind of edit window for the current cell and fills it with the item's text. Text that the user has typed stays.
void updateEditText(VnInstance& vantile);

// Throws the typed text away and shows the item again, with its text selected as when the user entered the cell.
void discardEdit(VnInstance& vantile);

// Shows the item after its value has been stored or has changed. Any typed text is thrown away, but the caret and the selection stay where
// they are, because the user may be typing on.
void showChangedItem(VnInstance& vantile);

// Returns whether selected cells hide the edit window, so that the user does not see the current cell as the one to type into.
bool showsSelectedCellsOnly(VnInstance& vantile);

// Updates the edit window and moves it, together with the drop-down list, to the current cell. This is cheap when nothing has changed. It
// notifies the owner when a permanent list comes into view.
void placeEditWindow(VnInstance& vantile);

// Gives the keyboard focus to the edit window, or to the Vantile's own window if there is none.
void focusCurrentCell(VnInstance& vantile);

// Puts the caret where the user has clicked to enter the cell, as a click into the edit window does. A text that is selected as a whole
// stays so, because the user can type over it. `point` is in client pixels.
void placeCaret(VnInstance& vantile, Point point);

// Returns what the user means by the text of the edit window. A text that is as the item has been shown means the item's old value.
EnteredItem enteredItem(VnInstance& vantile);

// Returns what to accept for a value that the user has chosen from the cell's list or buttons. In query mode its text is a criterion.
EnteredItem itemForChoice(const VnInstance& vantile, const CellPosition& cell, const std::string& value);

// Takes the minimum size of the edit window and the drop-down list from one character of `font`.
void setCharacterSize(VnInstance& vantile, const Font& font);

// Returns the text of the current item as the edit window showed it before the user changed it.
std::string textBeforeTyping(VnInstance& vantile);

// Returns the number of bytes that the text of the current cell can have, or 0 for no limit.
int textLimitOfCurrentCell(VnInstance& vantile);

// Handles the WM_CTLCOLOR messages of the edit window and the list. Returns a brush, or 0 for any other control.
Param onControlColor(VnInstance& vantile, Param dc, Param control);

// Every edit window gets the window procedure that input/editwindowproc.cpp registers at start-up with a static object of this type.
struct EditWindowProcRegistration {
  explicit EditWindowProcRegistration(platform::WindowProc proc);
};

}  // namespace vn
