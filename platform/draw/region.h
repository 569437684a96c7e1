#pragma once

#include "platform/draw/geometry.h"

namespace platform {

class Region {  // a set of pixels
 public:
  Region() = default;
  Region(const Rect& rect);
  Region& operator&=(const Region& other);  // CombineRgn: and, or, diff
  Region& operator|=(const Region& other);
  Region& operator-=(const Region& other);
  void offsetRgn(int dx, int dy);
  bool ptInRegion(Point point) const;
  bool rectInRegion(const Rect& rect) const;  // touches it somewhere
  Rect getRgnBox() const;                     // {} for an empty region
};

}  // namespace platform
