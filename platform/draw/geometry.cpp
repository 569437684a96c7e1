#include "platform/draw/geometry.h"

#include <algorithm>

namespace platform {

int Rect::width() const { return right - left; }
int Rect::height() const { return bottom - top; }
bool Rect::isRectEmpty() const { return right <= left || bottom <= top; }
bool Rect::ptInRect(Point point) const { return point.x >= left && point.x < right && point.y >= top && point.y < bottom; }
Rect Rect::offsetRect(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
Rect Rect::inflateRect(int dx, int dy) const { return {left - dx, top - dy, right + dx, bottom + dy}; }

Rect Rect::intersectRect(const Rect& other) const {
  const Rect common{std::max(left, other.left), std::max(top, other.top), std::min(right, other.right), std::min(bottom, other.bottom)};
  return common.isRectEmpty() ? Rect{} : common;
}

Rect Rect::subtractRect(const Rect& other) const {
  const Rect common = intersectRect(other);
  if (common.isRectEmpty()) return *this;
  Rect rest = *this;
  if (common.top == top && common.bottom == bottom) {
    if (common.left == left) {
      rest.left = common.right;
    } else if (common.right == right) {
      rest.right = common.left;
    }
  } else if (common.left == left && common.right == right) {
    if (common.top == top) {
      rest.top = common.bottom;
    } else if (common.bottom == bottom) {
      rest.bottom = common.top;
    }
  }
  return rest.isRectEmpty() ? Rect{} : rest;
}

int mulDiv(int a, int b, int c) {
  if (c == 0) return -1;
  const std::int64_t product = std::int64_t(a) * b, half = std::abs(std::int64_t(c)) / 2;
  return int((product + (product < 0 ? -half : half)) / c);
}

}  // namespace platform
