#pragma once
// The spot of a window at which the user has pressed a mouse button. It stays with its row, because the handlers of a click may insert,
// remove and move rows, and the rest of the click must not reach another row that has come under the pointer.

#include <optional>
#include <string>
#include <vector>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/window/viewport/scrollposition.h"

namespace vn {

class ClickedSpot {
 public:
  // `point` is in client pixels.
  ClickedSpot(VnInstance& vantile, Point point);

  // Returns whether a press at `point` can be the second one of a double click here.
  bool isNear(Point point) const;

  // Call this when the rows may have been retrieved again. The row with the same key is scrolled to the spot.
  void followRetrievedRows(VnInstance& vantile);

  // Returns where the spot is now, or nullopt if its row has gone or has left the view.
  std::optional<Point> find(VnInstance& vantile) const;

  // How far the spot has moved away from the pointer. It must not have gone.
  Point distanceFromPointer(VnInstance& vantile) const;

 private:
  Point point_;

  // Where the click began. The spot is on no row if the index is negative.
  ScrollPosition scrollPosition_;
  long rowIndex_ = -1;
  int rowTop_ = 0;
  TrackedRow row_{};
  std::vector<std::string> key_{};
};

}  // namespace vn
