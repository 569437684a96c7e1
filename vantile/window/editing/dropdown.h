#pragma once
// The list that opens below a cell with the edit style "ddlb" or "ddvn". popup.h hides the difference between the two.
//
// The user opens and closes an ordinary list. A permanent list (showlist=yes) is open whenever its cell is current and visible and
// the Vantile has the focus. The list never takes the focus; keys go to the edit window, which calls the functions here
// and in listchoice.h.

#include <optional>
#include <string>

#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/render/appearance/dropdownrects.h"

namespace vn {

// All options are false if there is no current cell, or if it has no drop-down style.
DropDownOptions currentDropDownOptions(VnInstance& vantile);

// Returns the open list, or a null window.
Window dropDownWindowOf(const VnInstance& vantile);
bool isDropDownOpen(const VnInstance& vantile);

// Returns whether the highlight of the open list shows what the user is about to choose, and not the value of the cell.
bool isHighlightInUse(VnInstance& vantile);

// Closes the list if it is open. Otherwise opens it, unless the owner refuses.
void toggleDropDown(VnInstance& vantile);

// Closes an ordinary list and leaves a permanent one open.
void closeOrdinaryDropDown(VnInstance& vantile);

// Closes a list of either kind. A permanent list opens again when its cell is next placed.
void closeDropDown(VnInstance& vantile);

// Moves the open list to its cell, or closes it if the cell is not visible. Opens a permanent list.
void placeDropDown(VnInstance& vantile);

// Highlights the entry of the open list that reads `text`. If there is none, the first entry that begins with it comes into view.
void highlightTypedEntry(VnInstance& vantile, const std::string& text);

// Highlights the entry of the open list, counted from 0, on which the user has pressed the mouse button.
void highlightPointedEntry(VnInstance& vantile, long entry);

// Returns the value of the entry that the user has chosen, or else of the drop-down Vantile's first row that displays `text`.
std::optional<std::string> findListValue(VnInstance& vantile, const std::string& text);

// Handles a click in the current cell. Returns true if the click opened or closed the list.
bool clickDropDown(VnInstance& vantile, Point point);

}  // namespace vn
