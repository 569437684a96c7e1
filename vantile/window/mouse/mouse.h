#pragma once
// Handles the mouse messages of a Vantile's window. A click first notifies the owner, then moves the current cell, and finally may begin a
// drag (see drag.h). The parameters and results are those of the Windows messages.

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"

namespace vn {

// Returns the number that the row under the pointer had when the mouse message arrived that is being handled. The result is 0 if the
// pointer was not on a row, and -1 at other times.
long clickedRow(VnInstance& vantile);

// Returns the number of the column under the pointer while a mouse message is being handled, or 0.
int clickedColumn(VnInstance& vantile);

// To be called before a press of a mouse button at `point`, in client pixels, moves the keyboard to this window. The window that loses it
// notifies its owner, who may change the rows. The press still means what was there before.
void announcePress(VnInstance& vantile, Point point);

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
