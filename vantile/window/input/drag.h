#pragma once
// A drag is whatever happens between pressing the left mouse button and releasing it, such as holding a button object down. A window has
// at most one drag, and captures the mouse while it lasts. To add a kind of drag, derive from Drag and list its DragStarter in drag.cpp.

#include <memory>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"

namespace vn {

// Points are in client pixels. The destructor removes the drag's visual feedback; it may run after the Vantile has been destroyed.
class Drag {
 public:
  virtual ~Drag() = default;

  virtual void moveTo(Point point) = 0;

  // Completes the drag. It is not called for a cancelled drag.
  virtual void drop(Point point) = 0;

  // Is called ten times a second, so that a drag can scroll while the pointer rests outside the window.
  virtual void onTimer() {}
};

// Returns a new drag, or null if there is nothing at `point` for this kind of drag.
using DragStarter = std::shared_ptr<Drag> (*)(VnInstance& vantile, Point point);

// The id of the window timer that runs during a drag.
inline constexpr int dragTimerId = 2;

// Returns the running drag, or null.
const Drag* currentDrag(const VnInstance& vantile);
bool isDragging(const VnInstance& vantile);

// Begins a drag if there is anything to drag at `point`.
void beginDrag(VnInstance& vantile, Point point);

// These do nothing if no drag is running.
void continueDrag(VnInstance& vantile, Point point);
void endDrag(VnInstance& vantile, Point point);
void cancelDrag(VnInstance& vantile);
void onDragTimer(VnInstance& vantile);

}  // namespace vn
