#pragma once
// The dotted rectangle that shows the keyboard focus on the current cell. The Vantile counts as focused while its own window or its edit
// window is.

#include "platform/draw/dc.h"
#include "vantile/record/instance.h"

namespace vn {

bool hasFocus(const VnInstance& vantile);

// Paints the focus rectangle if the Vantile has the focus and the current cell's edit style has one.
void paintFocusRect(VnInstance& vantile, Dc& dc);

// Invalidates the current cell together with its focus rectangle.
void invalidateFocusRect(VnInstance& vantile);

}  // namespace vn
