#pragma once
// What the mouse holds, from the press that takes it to its release

#include <memory>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

class Drag {
 public:
  virtual ~Drag() = default;  // takes its marks off the screen
  virtual void moveTo(Point point) = 0;
  virtual void drop(Point point) = 0;  // not called when it was broken off
  virtual void onTimer() {}            // every 100 ms
};
using DragStarter = std::shared_ptr<Drag> (*)(VnInstance& vantile, Point point);  // null: nothing to take hold of here

bool isDragging(VnInstance& vantile);
const Drag* currentDrag(const VnInstance& vantile);  // null: the mouse holds nothing
void beginDrag(VnInstance& vantile, Point point);    // takes the mouse when there is something to hold
void continueDrag(VnInstance& vantile, Point point);
void endDrag(VnInstance& vantile, Point point);
void cancelDrag(VnInstance& vantile);
void onDragTimer(VnInstance& vantile);
inline constexpr int dragTimerId = 2;

}  // namespace vn
