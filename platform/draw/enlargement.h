#pragma once
// Enlarges windows for a screen of high resolution, so that each of their pixels covers one or more pixels of the screen. These are the
// ones whose centers lie in it, so neighbors neither overlap nor leave a gap.

#include <cmath>

#include "platform/draw/geometry.h"

namespace platform {

struct Enlargement {
  // It is at least 1 and may have a fraction.
  double factor = 1;

  // Converts a pixel of a window to the first pixel that it covers on the screen.
  int enlarge(int pixel) const { return int(std::ceil(pixel * factor - 0.5)); }
  Point enlarge(Point pixel) const { return {enlarge(pixel.x), enlarge(pixel.y)}; }
  Size enlarge(Size size) const { return {enlarge(size.cx), enlarge(size.cy)}; }
  Rect enlarge(const Rect& rect) const { return {enlarge(rect.left), enlarge(rect.top), enlarge(rect.right), enlarge(rect.bottom)}; }

  // Converts a pixel of the screen to the one of the window that covers it.
  int reduce(int pixel) const { return int(std::floor((pixel + 0.5) / factor)); }
  Point reduce(Point pixel) const { return {reduce(pixel.x), reduce(pixel.y)}; }

  // Returns the smallest rectangle that covers all these pixels of the screen.
  Rect reduce(const Rect& rect) const {
    return {reduce(rect.left), reduce(rect.top), reduce(rect.right - 1) + 1, reduce(rect.bottom - 1) + 1};
  }
};

}  // namespace platform
