#pragma once
// A handle is a spot of the window at which pressing the left button begins a drag, such as the border of a column. To add a kind of drag,
// derive from Drag, and list the function that finds its handles in handles.cpp.

#include <functional>
#include <memory>
#include <optional>

#include "platform/draw/geometry.h"
#include "platform/window/cursor.h"
#include "vantile/record/instance.h"
#include "vantile/window/drag.h"

namespace vn {

struct Handle {
  // With a null cursor the "pointer" properties decide.
  platform::Cursor cursor{};

  // Creates the drag, or returns null if the press has done all there is to do. It is called right after the search or not at all.
  std::function<std::shared_ptr<Drag>()> begin{};

  // The drag does not begin if the owner has refused the click or the click has entered a cell.
  bool needsUnusedClick = false;
};

// A finder changes nothing, because it also runs whenever the mouse moves. `point` is in client pixels.
using HandleFinder = std::optional<Handle> (*)(VnInstance& vantile, Point point);

// The library's own mouse pointers. The values are the numbers of their resources.
enum class DragPointer { columnBorder = 3, splitBar = 4, rowBorder = 5 };

platform::Cursor loadDragPointer(DragPointer pointer);

}  // namespace vn
