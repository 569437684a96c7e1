#pragma once
// Splits a window by dragging the split box along the horizontal scroll bar. Dragging it to either edge removes the split.

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/window/mouse/handle.h"

namespace vn {

// The handle is the split box, which only a window with the style VNS_SPLITSCROLL has.
std::optional<Handle> findSplitBoxHandle(VnInstance& vantile, Point point);

}  // namespace vn
