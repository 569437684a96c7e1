#pragma once

#include <vector>

#include "platform/draw/geometry.h"

struct _cairo_region;

namespace platform {

class Region {  // a set of pixels
 public:
  Region() = default;
  Region(const Rect& rect);
  Region(const Region& other);
  Region(Region&& other) noexcept;
  Region& operator=(Region other) noexcept;
  ~Region();
  Region& operator&=(const Region& other);  // CombineRgn: and, or, diff
  Region& operator|=(const Region& other);
  Region& operator-=(const Region& other);
  void offsetRgn(int dx, int dy);
  bool ptInRegion(Point point) const;
  bool rectInRegion(const Rect& rect) const;  // touches it somewhere
  Rect getRgnBox() const;                     // {} for an empty region
  std::vector<Rect> rects() const;            // that do not overlap and make it up, from top to bottom

 private:
  _cairo_region* region_ = nullptr;  // null: no pixels
};

}  // namespace platform
