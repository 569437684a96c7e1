#pragma once
// Chooses the mouse pointer: that of a drag, of a handle at which one can begin, or that which the definition gives to the spot.

#include "platform/draw/geometry.h"
#include "platform/window/cursor.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

// The pointer of the running drag, else that of the handle at `point`, of the topmost object, of the band or of the Vantile. Returns a
// null cursor if none has a pointer.
Cursor mousePointerAt(VnInstance& vantile, Point point);

// Handles WM_SETCURSOR.
Param onSetCursor(VnInstance& vantile, Param windowUnderPointer, Param hitCodeAndMessage);

}  // namespace vn
