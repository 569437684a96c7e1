#pragma once
// Gives a single row its own height by dragging its lower border, in a Vantile with "row.resize". The first such drag also makes the
// heights of the fields in the detail band follow the height of their row.

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/window/mouse/handle.h"

namespace vn {

// The handle is the lowest few pixels of a row. Of the objects there, only the fields that follow the row give way to it.
std::optional<Handle> findRowBorderHandle(VnInstance& vantile, Point point);

}  // namespace vn
