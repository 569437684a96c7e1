#pragma once
// The spot of a window at which the user has pressed the left mouse button. It stays with its row, because the handlers of a click may
// insert, remove and move rows, and the rest of the click must not reach another row that has come under the pointer.

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/rows/identifiedrow.h"
#include "vantile/window/scrolling/scroll.h"

namespace vn {

class ClickedSpot {
 public:
  // `point` is in client pixels.
  ClickedSpot(VnInstance& vantile, Point point);

  // Returns whether a press at `point` can be the second one of a double click here.
  bool isNear(Point point) const;

  // Returns whether a press at `point` still reaches what was there at the first one: no other row has taken its place.
  bool isStillAt(VnInstance& vantile, Point point) const;

  // Returns where the spot is now, or nullopt if its row has gone.
  std::optional<Point> find(VnInstance& vantile) const;

  // Call this after the owner has heard of the click. If it has read the rows again, the window shows the first ones, and scrolls back to
  // where it was.
  void scrollBack(VnInstance& vantile) const;

  // Call this before the click acts on the row. It does the same, and also finds a row that the owner has moved out of view, for example
  // because others have come above it.
  void scrollIntoView(VnInstance& vantile) const;

  // How far the spot has moved away from the pointer. It must not have gone.
  Point distanceFromPointer(VnInstance& vantile) const;

 private:
  Point point_;
  ScrollPosition scrollPosition_;

  // Where the click began. The spot is on no row if the index is negative.
  long rowIndex_;
  int rowTop_ = 0;
  IdentifiedRow row_;
};

}  // namespace vn
