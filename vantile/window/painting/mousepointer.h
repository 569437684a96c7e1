#pragma once
// The shape of the mouse pointer

#include "platform/window/cursor.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

Cursor mousePointerAt(VnInstance& vantile, Point point);        // none: that of the window's class
Param onSetCursor(VnInstance& vantile, Param over, Param hit);  // WM_SETCURSOR

}  // namespace vn
