#pragma once
// All handles of a window. The same search chooses the mouse pointer and the drag, so the two cannot disagree.

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/window/mouse/handle.h"

namespace vn {

// Returns the handle at `point`, or nullopt if there is none.
std::optional<Handle> handleAt(VnInstance& vantile, Point point);

// A click is consumed if the owner has refused it or it has entered a cell.
enum class Click { unused, consumed };

// Begins a drag if there is a handle at `point`.
void beginDrag(VnInstance& vantile, Point point, Click click);

}  // namespace vn
