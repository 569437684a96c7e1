#pragma once
// Handles the mouse messages of a Vantile's window. A click first notifies the owner, then moves the current cell, and finally may begin a
// drag (see drag.h). The parameters and results are those of the Windows messages.

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/window/input/clickedspot.h"

namespace vn {

// Returns the cell under the pointer while a mouse message is being handled.
const ClickedCell& clickedCell(VnInstance& vantile);

Param onLeftButtonDown(VnInstance& vantile, Param keys, Param point);
Param onLeftButtonUp(VnInstance& vantile, Param keys, Param point);
Param onLeftDoubleClick(VnInstance& vantile, Param keys, Param point);
Param onRightButtonDown(VnInstance& vantile, Param keys, Param point);
Param onRightButtonUp(VnInstance& vantile, Param keys, Param point);
Param onRightDoubleClick(VnInstance& vantile, Param keys, Param point);
Param onMouseMove(VnInstance& vantile, Param keys, Param point);

// The wheel scrolls, or zooms while Ctrl is held.
Param onMouseWheel(VnInstance& vantile, Param keysAndRotation, Param point);

}  // namespace vn
