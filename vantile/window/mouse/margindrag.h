#pragma once
// Lets the user change a margin in the print preview by dragging its marker along a ruler. The owner gets VNN_PRINTMARGINCHANGED.

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/window/mouse/handle.h"

namespace vn {

std::optional<Handle> findMarginHandle(VnInstance& vantile, Point point);

}  // namespace vn
