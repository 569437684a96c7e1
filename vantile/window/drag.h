#pragma once
// A drag is whatever happens between pressing the left mouse button and releasing it, such as holding a button object down. A window has
// at most one drag, and captures the mouse while it lasts. The kinds of drags are listed in mouse/handles.cpp.

#include <memory>

#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "platform/window/cursor.h"
#include "vantile/record/instance.h"

namespace vn {

// Points are in client pixels. The destructor may run after the Vantile has been destroyed. The rows can change while a drag runs.
class Drag {
 public:
  virtual ~Drag() = default;

  virtual void moveTo(Point point) = 0;

  // Completes the drag. It is not called for a cancelled drag.
  virtual void drop(Point point) = 0;

  // Is called ten times a second, so that a drag can scroll while the pointer rests outside the window.
  virtual void onTimer() {}

  // Draws the drag's line or frame at the end of every paint. The drag invalidates the window when that feedback moves; the window is
  // invalidated for it when it begins and ends.
  virtual void paint(Dc&) const {}

  // The mouse pointer during the drag. With a null cursor it stays that of the handle at which the drag began.
  virtual platform::Cursor cursor() const { return {}; }

  // A change of the definition cancels a drag, so a drag may hold pointers to objects. One that holds none can opt out.
  virtual bool survivesDefinitionChange() const { return false; }

  // The release of the button may go to another window. The next move of the mouse then cancels the drag, unless this returns true.
  virtual bool dropsWhenReleaseIsMissed() const { return false; }

  // A press of the button deselects the selected cells, unless it begins a drag for which this returns true.
  virtual bool keepsSelectedCells() const { return false; }

  // The edit window would cover the feedback, so it is hidden during a drag.
  virtual bool hidesEditWindow() const { return true; }
};

// The id of the window timer that runs during a drag.
inline constexpr int dragTimerId = 2;

// Returns the running drag, or null.
const Drag* currentDrag(const VnInstance& vantile);
bool isDragging(const VnInstance& vantile);

// The mouse pointer of the running drag, or a null cursor.
platform::Cursor dragCursor(const VnInstance& vantile);

// Makes a drag the running one and captures the mouse. `handleCursor` is the mouse pointer of the handle at which it begins.
void startDrag(VnInstance& vantile, std::shared_ptr<Drag> drag, platform::Cursor handleCursor);

// These do nothing if no drag is running.
void continueDrag(VnInstance& vantile, Point point);
void endDrag(VnInstance& vantile, Point point);
void endDragWithoutRelease(VnInstance& vantile, Point point);
void cancelDrag(VnInstance& vantile);
void onDragTimer(VnInstance& vantile);

}  // namespace vn
