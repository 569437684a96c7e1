#pragma once
// The window in which the current cell is typed into. Cells that look alike share one.

#include <optional>
#include <string>

#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/window/editing/celleditor.h"

namespace vn {

Window editWindowOf(VnInstance& vantile);  // none: the cell is painted only
void updateEditText(VnInstance& vantile);  // as the cell has it, unless somebody is typing
void discardEdit(VnInstance& vantile);     // what was typed is forgotten
void focusCurrentCell(VnInstance& vantile);
int textLimitOf(const VnEditStyle& style);  // of what can be typed, in bytes; 0: there is none
void placeEditWindow(VnInstance& vantile);  // to where it belongs now, or out of sight

std::optional<std::string> enteredText(VnInstance& vantile);                                         // as a value; nothing: the null
std::optional<std::string> textOrNull(VnInstance& vantile, const DataCell& cell, std::string text);  // the same of any text

Param onCommand(VnInstance& vantile, Param what, Param control);     // WM_COMMAND: the text has changed
Param onControlColor(VnInstance& vantile, Param dc, Param control);  // WM_CTLCOLOREDIT, WM_CTLCOLORSTATIC

}  // namespace vn
