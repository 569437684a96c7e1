#pragma once
// Chooses a row with the mouse in a window that acts as a list, which is one with the style VNS_SELECTCURRENTROW.

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/window/mouse/handle.h"

namespace vn {

// The whole window of a list is a handle.
std::optional<Handle> findRowChoiceHandle(VnInstance& vantile, Point point);

}  // namespace vn
