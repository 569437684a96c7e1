#pragma once
// How a Dc converts the logical coordinates of its caller into pixels of the device: a rectangle of logical units, the window, is stretched
// onto a rectangle of pixels, the viewport. The default leaves all coordinates as they are.

#include "platform/draw/geometry.h"

namespace platform {

// Only the ratios of the extents matter. Extents of different signs reverse an axis; text and bitmaps stay upright even then.
struct Mapping {
  Point windowOrg{};
  Size windowExt{1, 1};
  Point viewportOrg{};
  Size viewportExt{1, 1};

  bool operator==(const Mapping&) const = default;

  // These return the number of pixels in a logical unit, which is negative for a reversed axis.
  double scaleX() const { return double(viewportExt.cx) / windowExt.cx; }
  double scaleY() const { return double(viewportExt.cy) / windowExt.cy; }
};

}  // namespace platform
