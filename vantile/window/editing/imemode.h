#pragma once
// Gives each column its own input method mode. The mode in force is a property of the edit window. A column with a nonzero "imemode" sets
// it when the user enters one of its cells, and every column remembers the mode in which the user left it.

#include <string_view>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"

namespace vn {

// The name of the window property that holds the mode.
inline constexpr std::string_view imeModeProperty = "imemode";

// Puts the current column's mode in force, unless it is 0.
void applyImeMode(VnInstance& vantile);

// Puts the current column's mode in force if the definition has changed it since the user entered the cell.
void applyChangedImeMode(VnInstance& vantile);

// Stores the mode in force in the current column.
void saveImeMode(VnInstance& vantile);

// Handles WM_IME_NOTIFY for the edit window.
void onImeNotify(VnInstance& vantile, Param code);

}  // namespace vn
