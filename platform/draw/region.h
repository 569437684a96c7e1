#pragma once
// A set of pixels of any shape, used for clipping and for tracking what has to be repainted. Methods have their Windows names.

#include <span>
#include <vector>

#include "platform/draw/geometry.h"

struct _cairo_region;

namespace platform {

// A Region is a value: a copy is independent of the original.
class Region {
 public:
  // Creates an empty region.
  Region() = default;

  // The conversion is implicit, so a Rect can be passed wherever a Region is expected.
  Region(const Rect& rect);

  // Returns the pixels within `limits` whose centers the outline winds around.
  static Region fromPolygon(std::span<const Point> outline, const Rect& limits);

  Region(const Region& other);
  Region(Region&& other) noexcept;
  Region& operator=(Region other) noexcept;
  ~Region();

  // These form the intersection, the union and the difference.
  Region& operator&=(const Region& other);
  Region& operator|=(const Region& other);
  Region& operator-=(const Region& other);

  void offsetRgn(int dx, int dy);

  bool ptInRegion(Point point) const;

  // Returns whether any part of `rect` is in the region.
  bool rectInRegion(const Rect& rect) const;

  // Returns the bounding box, which is Rect{} for an empty region.
  Rect getRgnBox() const;

  // Returns the region as rectangles that do not overlap, from top to bottom.
  std::vector<Rect> rects() const;

 private:
  // An empty region may have null here, so that it costs no allocation.
  _cairo_region* region_ = nullptr;
};

}  // namespace platform
