#include "platform/draw/geometry.h"

#include <algorithm>
#include <cstdlib>

namespace platform {

Rect Rect::spanning(Point a, Point b) { return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)}; }

int Rect::width() const { return right - left; }
int Rect::height() const { return bottom - top; }
bool Rect::isRectEmpty() const { return right <= left || bottom <= top; }
bool Rect::ptInRect(Point point) const { return point.x >= left && point.x < right && point.y >= top && point.y < bottom; }
Rect Rect::offsetRect(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
Rect Rect::inflateRect(int dx, int dy) const { return {left - dx, top - dy, right + dx, bottom + dy}; }

Rect Rect::intersectRect(const Rect& other) const {
  const Rect overlap{std::max(left, other.left), std::max(top, other.top), std::min(right, other.right), std::min(bottom, other.bottom)};
  return overlap.isRectEmpty() ? Rect{} : overlap;
}

int mulDiv(int a, int b, int c) {
  if (c == 0) return -1;

  const std::int64_t product = std::int64_t(a) * b;
  const std::int64_t half = std::abs(std::int64_t(c)) / 2;
  return int((product + (product < 0 ? -half : half)) / c);
}

}  // namespace platform
