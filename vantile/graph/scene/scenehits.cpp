// Finds the shape of a scene that lies at a point. All tests use the points of the shapes rounded to pixels.
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <span>
#include <vector>

#include "platform/draw/region.h"
#include "vantile/graph/scene/scene.h"

namespace vn::graph {

namespace {

// A line is hit up to this many pixels away from it.
constexpr int lineTolerance = 2;

constexpr Rect everything{-coordinateLimit, -coordinateLimit, coordinateLimit, coordinateLimit};

bool touches(const Rect& box, Point point) {
  return point.x >= box.left && point.x <= box.right && point.y >= box.top && point.y <= box.bottom;
}

bool isNearSegment(Point from, Point to, Point point) {
  if (!touches(Rect::spanning(from, to).inflateRect(lineTolerance, lineTolerance), point)) return false;
  if (from.x == to.x) return true;

  const double slope = double(to.y - from.y) / (to.x - from.x);
  return std::abs(to.y + (point.x - to.x) * slope - point.y) <= lineTolerance;
}

}  // namespace

bool encloses(std::span<const Point> outline, Point point) {
  if (!touches(everything, point)) return false;
  return Region::fromPolygon(outline, {point.x, point.y, point.x + 1, point.y + 1}).ptInRegion(point);
}

std::optional<HitInfo> Scene::hitTest(Point point) const {
  const auto infoOf = [](const Shape& shape) { return HitInfo{shape.clickedType, shape.painterType, shape.series, shape.item}; };
  for (auto shape = flatShapes_.rbegin(); shape != flatShapes_.rend(); ++shape) {
    if (isHit(*shape, /*isSpatial=*/false, point)) return infoOf(*shape);
  }
  for (auto spatial = spatialShapes_.rbegin(); spatial != spatialShapes_.rend(); ++spatial) {
    if (isHit(spatial->shape, /*isSpatial=*/true, point)) return infoOf(spatial->shape);
  }
  return std::nullopt;
}

bool Scene::isHit(const Shape& shape, bool isSpatial, Point point) const {
  if (shape.kind == Kind::marker) return touches(squareOfMarker(shape), point);
  if (shape.kind == Kind::label) {
    const PlacedLabel& placed = labels_[shape.style];
    return touches(placed.bounds, point) && (placed.label.clip.empty() || encloses(placed.label.clip, point));
  }

  const auto pointAt = [&](std::size_t index) { return vertices_[shape.firstVertex + index].rounded(); };
  if (shape.kind == Kind::line && shape.vertexCount == 2) return isNearSegment(pointAt(0), pointAt(1), point);

  std::vector<Point> points(shape.vertexCount);
  for (std::size_t i = 0; i < points.size(); i++) points[i] = pointAt(i);
  if (!encloses(points, point)) return false;
  if (shape.kind == Kind::polygon || isSpatial) return true;
  return std::ranges::adjacent_find(points, [&](Point from, Point to) { return isNearSegment(from, to, point); }) != points.end();
}

}  // namespace vn::graph
