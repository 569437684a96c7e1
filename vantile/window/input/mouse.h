#pragma once
// The mouse in the window: the owner is told first, then the current cell follows, then the mouse may take hold of something.

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

struct ClickedCell {  // while a mouse message is handled
  long row = -1;      // from 1; 0: beside the rows
  int column = 0;
};
const ClickedCell& clickedCell(VnInstance& vantile);

Param onLeftButtonDown(VnInstance& vantile, Param keys, Param point);  // the left one
Param onLeftButtonUp(VnInstance& vantile, Param keys, Param point);
Param onLeftDoubleClick(VnInstance& vantile, Param keys, Param point);
Param onRightButtonDown(VnInstance& vantile, Param keys, Param point);
Param onRightButtonUp(VnInstance& vantile, Param keys, Param point);
Param onRightDoubleClick(VnInstance& vantile, Param keys, Param point);
Param onMouseMove(VnInstance& vantile, Param keys, Param point);
Param onMouseWheel(VnInstance& vantile, Param keysAndTurn, Param point);

}  // namespace vn
