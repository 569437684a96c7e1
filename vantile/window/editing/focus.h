#pragma once
// Tracks whether the Vantile has the keyboard focus, and paints the dotted rectangle that shows the focus on the current cell. The Vantile
// counts as focused while its own window or its edit window is.

#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"

namespace vn {

bool hasFocus(const VnInstance& vantile);

// Paints the focus rectangle if the Vantile has the focus and the current cell's edit style has one.
void paintFocusRect(VnInstance& vantile, Dc& dc);

// Invalidates the current cell together with its focus rectangle.
void invalidateFocusRect(VnInstance& vantile);

// These handle WM_SETFOCUS and WM_KILLFOCUS, also on behalf of the edit window.
Param onSetFocus(VnInstance& vantile, Param, Param);
Param onKillFocus(VnInstance& vantile, Param newFocus, Param);

}  // namespace vn
