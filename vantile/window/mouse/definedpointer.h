#pragma once
// The mouse pointer that the definition gives to objects, bands and the Vantile itself by the property "pointer". That names either a
// system pointer, such as "HourGlass!", or a file, which is searched for like a picture.

#include "platform/draw/geometry.h"
#include "platform/window/cursor.h"
#include "vantile/record/instance.h"

namespace vn {

// The pointer of the topmost object at `point`, or else of the band or of the Vantile. Returns a null cursor if none has a pointer.
platform::Cursor definedPointerAt(VnInstance& vantile, Point point);

}  // namespace vn
