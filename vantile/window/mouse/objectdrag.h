#pragma once
// Moves and resizes objects with the mouse. A frame follows the pointer, and the release writes the new position and size into the
// definition and sends VNN_OBJECTPLACED.

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/window/mouse/handle.h"

namespace vn {

// The handles are the whole of a "moveable" object, and the edges and corners around a "resizeable" one.
std::optional<Handle> findObjectHandle(VnInstance& vantile, Point point);

}  // namespace vn
