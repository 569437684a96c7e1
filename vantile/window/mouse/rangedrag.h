#pragma once
// Selects a range of cells with the mouse. Ctrl adds a range to the selection, and Shift moves the corner of the last one.

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/window/mouse/handle.h"

namespace vn {

// With "selected.mouse", the whole area of the rows is a handle.
std::optional<Handle> findCellRangeHandle(VnInstance& vantile, Point point);

}  // namespace vn
