#include "platform/draw/region.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <utility>

namespace platform {
namespace {

// Coordinates are limited so that every width and height fits into an int. That is still far beyond any page.
constexpr int maxRegionCoordinate = 0x3FFFFFFF;

cairo_rectangle_int_t toCairo(const Rect& rect) {
  const int left = std::clamp(rect.left, -maxRegionCoordinate, maxRegionCoordinate);
  const int top = std::clamp(rect.top, -maxRegionCoordinate, maxRegionCoordinate);
  const int right = std::clamp(rect.right, left, maxRegionCoordinate);
  const int bottom = std::clamp(rect.bottom, top, maxRegionCoordinate);
  return {left, top, right - left, bottom - top};
}

Rect fromCairo(const cairo_rectangle_int_t& rect) { return {rect.x, rect.y, rect.x + rect.width, rect.y + rect.height}; }

// Where an edge of a polygon crosses the middle of a row of pixels.
struct EdgeCrossing {
  // The first pixel whose center is not left of the edge.
  int x;

  // 1 if the edge runs downwards, and otherwise -1.
  int direction;
};

std::vector<EdgeCrossing> crossingsOfRow(std::span<const Point> outline, int y) {
  std::vector<EdgeCrossing> crossings;
  Point from = outline.back();
  for (const Point to : outline) {
    if ((from.y <= y) != (to.y <= y)) {
      const double x = from.x + (y + 0.5 - from.y) * (double(to.x) - from.x) / (double(to.y) - from.y);
      crossings.push_back({int(std::ceil(x - 0.5)), to.y > from.y ? 1 : -1});
    }
    from = to;
  }
  std::ranges::sort(crossings, {}, &EdgeCrossing::x);
  return crossings;
}

}  // namespace

Region::Region(const Rect& rect) {
  if (rect.isRectEmpty()) return;

  const cairo_rectangle_int_t box = toCairo(rect);
  region_ = cairo_region_create_rectangle(&box);
}

Region Region::fromPolygon(std::span<const Point> outline, const Rect& limits) {
  if (outline.empty()) return {};

  std::vector<cairo_rectangle_int_t> spans;
  const auto [highest, lowest] = std::ranges::minmax(outline, {}, &Point::y);
  for (int y = std::max(highest.y, limits.top); y < std::min(lowest.y, limits.bottom); y++) {
    int winding = 0;
    int left = 0;
    for (const auto [x, direction] : crossingsOfRow(outline, y)) {
      const Rect span = Rect{left, y, x, y + 1}.intersectRect(limits);
      if (winding != 0 && !span.isRectEmpty()) spans.push_back(toCairo(span));
      winding += direction;
      left = x;
    }
  }

  Region region;
  if (!spans.empty()) region.region_ = cairo_region_create_rectangles(spans.data(), int(spans.size()));
  return region;
}

Region::Region(const Region& other) : region_(other.region_ ? cairo_region_copy(other.region_) : nullptr) {}

Region::Region(Region&& other) noexcept : region_(std::exchange(other.region_, nullptr)) {}

Region& Region::operator=(Region other) noexcept {
  std::swap(region_, other.region_);
  return *this;
}

Region::~Region() { cairo_region_destroy(region_); }

Region& Region::operator&=(const Region& other) {
  if (!region_ || !other.region_) return *this = Region();
  cairo_region_intersect(region_, other.region_);
  return *this;
}

Region& Region::operator|=(const Region& other) {
  if (!region_) return *this = other;
  if (other.region_) cairo_region_union(region_, other.region_);
  return *this;
}

Region& Region::operator-=(const Region& other) {
  if (region_ && other.region_) cairo_region_subtract(region_, other.region_);
  return *this;
}

void Region::offsetRgn(int dx, int dy) {
  if (region_) cairo_region_translate(region_, dx, dy);
}

bool Region::ptInRegion(Point point) const { return region_ && cairo_region_contains_point(region_, point.x, point.y); }

bool Region::rectInRegion(const Rect& rect) const {
  if (!region_ || rect.isRectEmpty()) return false;

  const cairo_rectangle_int_t box = toCairo(rect);
  return cairo_region_contains_rectangle(region_, &box) != CAIRO_REGION_OVERLAP_OUT;
}

Rect Region::getRgnBox() const {
  if (!region_ || cairo_region_is_empty(region_)) return {};

  cairo_rectangle_int_t box;
  cairo_region_get_extents(region_, &box);
  return fromCairo(box);
}

std::vector<Rect> Region::rects() const {
  std::vector<Rect> result(region_ ? cairo_region_num_rectangles(region_) : 0);
  for (std::size_t i = 0; i < result.size(); i++) {
    cairo_rectangle_int_t rect;
    cairo_region_get_rectangle(region_, int(i), &rect);
    result[i] = fromCairo(rect);
  }
  return result;
}

}  // namespace platform
