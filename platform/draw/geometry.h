#pragma once
// Points, sizes and rectangles in integer coordinates, with y growing downwards. The names are those of Windows.

#include <cstdint>

namespace platform {

// A parameter or the result of a window message: a number, a handle or an address.
using Param = std::intptr_t;

struct Point {
  int x = 0;
  int y = 0;

  bool operator==(const Point&) const = default;
};

// `cx` is a width and `cy` a height.
struct Size {
  int cx = 0;
  int cy = 0;

  bool operator==(const Size&) const = default;
};

// A rectangle does not include its right and bottom edge. Unlike in Windows, the functions return their result and do not change `this`.
struct Rect {
  int left = 0;
  int top = 0;
  int right = 0;
  int bottom = 0;

  bool operator==(const Rect&) const = default;

  // Returns the rectangle that has these two points as opposite corners, in whichever order they are given.
  static Rect spanning(Point a, Point b);

  int width() const;
  int height() const;

  // Returns true if the width or the height is zero or negative.
  bool isRectEmpty() const;

  bool ptInRect(Point point) const;
  Rect offsetRect(int dx, int dy) const;

  // Moves each edge outwards, or inwards for a negative distance.
  Rect inflateRect(int dx, int dy) const;

  // Returns Rect{} if the two do not overlap.
  Rect intersectRect(const Rect& other) const;
};

// Returns a * b / c, computed in 64 bits and rounded half away from zero. Returns -1 if c is 0.
int mulDiv(int a, int b, int c);

}  // namespace platform
