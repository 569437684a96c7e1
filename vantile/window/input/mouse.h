#pragma once
// Handles the mouse messages of a Vantile's window. A click first notifies the owner, then moves the current cell, and finally may begin a
// drag (see dragging/drag.h). The parameters and results are those of the Windows messages.

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/rows/store/trackedrow.h"

namespace vn {

struct ClickedCell {
  long row = -1;   // Counted from 1; 0 if the pointer is not on a row, and -1 while no mouse message is being handled
  int column = 0;  // 0 if the pointer is not on a column
};

// Returns the cell under the pointer while a mouse message is being handled.
const ClickedCell& clickedCell(VnInstance& vantile);

// Returns the row that was the current one when the left button was last pressed. The owner may have removed it since.
TrackedRow currentRowAtPress(VnInstance& vantile);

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
