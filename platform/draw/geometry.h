#pragma once

#include <cstdint>

namespace platform {

using Param = std::intptr_t;  // parameter or answer of a message: a number, an id, an address
struct Point {
  int x = 0, y = 0;
  bool operator==(const Point&) const = default;
};
struct Size {
  int cx = 0, cy = 0;
  bool operator==(const Size&) const = default;
};
struct Rect {  // right and bottom lie outside
  int left = 0, top = 0, right = 0, bottom = 0;
  bool operator==(const Rect&) const = default;
  int width() const;
  int height() const;
  bool isRectEmpty() const;
  bool ptInRect(Point point) const;
  Rect offsetRect(int dx, int dy) const;
  Rect inflateRect(int dx, int dy) const;       // moves every edge outwards
  Rect intersectRect(const Rect& other) const;  // {} when they do not meet
  Rect subtractRect(const Rect& other) const;   // cut only where the other spans a whole side, else unchanged
};
int mulDiv(int a, int b, int c);  // a * b / c in 64 bits, rounded half away from zero; -1 when c is 0

}  // namespace platform
