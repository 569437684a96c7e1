#pragma once
// The drags in the heading of a grid: the right border of a column resizes it, and the heading itself selects and moves it.

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/window/mouse/handle.h"

namespace vn {

// There are handles only while the grid displays its lines.
std::optional<Handle> findGridColumnHandle(VnInstance& vantile, Point point);

}  // namespace vn
