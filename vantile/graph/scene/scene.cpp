// Adding and sorting the shapes of a scene. scenedrawing.cpp draws them, and scenehits.cpp tests them for hits.
#include "vantile/graph/scene/scene.h"

#include <algorithm>
#include <cstddef>
#include <functional>
#include <limits>
#include <tuple>
#include <utility>

namespace vn::graph {

namespace {

// Labels count as lying at this depth, and no shape ends in front of it as far as sorting is concerned.
constexpr int labelDepth = -1;

bool looksAway(const View3D& view, Points outline) {
  double doubleArea = 0;
  Point3D from = view.project(outline.back());
  for (const Point3D& corner : outline) {
    const Point3D to = view.project(corner);
    doubleArea += (from.y + to.y) * (to.x - from.x);
    from = to;
  }

  // A face that is seen from the side still shows its outline.
  constexpr double roundingError = 1e-6;
  return doubleArea > roundingError;
}

// There must be at least one point.
Rect boundingBoxOf(std::span<const Point> points) {
  const auto [leftmost, rightmost] = std::ranges::minmax(points, {}, &Point::x);
  const auto [highest, lowest] = std::ranges::minmax(points, {}, &Point::y);
  return {leftmost.x, highest.y, rightmost.x, lowest.y};
}

// Moves the box and the clip of a spatial label to where they appear, and returns the position of its text.
Point projectLabel(const View3D& view, const Point3D& anchor, Label& label) {
  const auto displacementOf = [&](const Point3D& point) {
    const Point from = roundToPixel(point);
    const Point to = roundToPixel(view.project(point));
    return Point{to.x - from.x + label.offset.x, to.y - from.y + label.offset.y};
  };

  if (label.box) {
    const auto [dx, dy] = displacementOf({label.box->left, label.box->top, anchor.z});
    label.box = label.box->offsetRect(dx, dy);
  }
  const auto [dx, dy] = displacementOf(anchor);
  for (Point& point : label.clip) point = {point.x + dx, point.y + dy};
  return {roundToPixel(anchor.x) + dx, roundToPixel(anchor.y) + dy};
}

}  // namespace

void Scene::addPolygon(Points outline, const Paint& paint, const HitInfo& hit, const Placement& placement) {
  add(Kind::polygon, outline, indexOf({paint}), hit, placement);
}

void Scene::addFace(Points outline, const Paint& paint, const HitInfo& hit, const Placement& placement) {
  if (!outline.empty() && !looksAway(view_, outline))
    addPolygon(outline, paint, hit, {placement.order, /*isSpatial=*/true, placement.isHidden});
}

void Scene::addLine(Points points, const Paint& paint, const HitInfo& hit, const Placement& placement) {
  add(Kind::line, points, indexOf({paint}), hit, placement);
}

void Scene::addLeader(Point from, const Point3D& to, const Paint& paint, const HitInfo& hit, const Placement& placement) {
  addLine({from, view_.project(to)}, paint, hit, {.order = placement.order, .isHidden = placement.isHidden});
}

void Scene::addMarker(Point center, int size, int marker, const Paint& paint, const HitInfo& hit, const Placement& placement) {
  add(Kind::marker, {Point3D(center)}, indexOf({paint, marker, size}), hit, {.order = placement.order, .isHidden = placement.isHidden});
}

Rect Scene::addLabel(const Point3D& anchor, Label label, const HitInfo& hit, const Placement& placement) {
  const Point position = placement.isSpatial ? projectLabel(view_, anchor, label) : roundToPixel(anchor);

  Rect bounds;
  if (!label.clip.empty()) {
    label.box.reset();
    bounds = boundingBoxOf(label.clip);
  } else if (label.box && !placement.isSpatial) {
    bounds = *label.box;
  } else {
    bounds = label.style.boundsAt(position, label.text.text);
  }

  add(Kind::label, {}, std::uint32_t(labels_.size()), hit, placement);
  labels_.push_back({std::move(label), position, bounds});
  return bounds;
}

void Scene::add(Kind kind, Points points, std::uint32_t style, const HitInfo& hit, const Placement& placement) {
  if (points.empty() && kind != Kind::label) return;

  const Shape shape{.kind = kind,
                    .isHidden = placement.isHidden,
                    .clickedType = std::uint8_t(hit.clickedType),
                    .painterType = std::uint8_t(hit.painterType),
                    .series = hit.series,
                    .item = hit.item,
                    .order = placement.order,
                    .style = style,
                    .firstVertex = std::uint32_t(vertices_.size()),
                    .vertexCount = std::uint32_t(points.size())};
  const auto addVertex = [&](const Point3D& point) {
    const auto limited = [](double value) { return float(std::clamp<double>(value, -coordinateLimit, coordinateLimit)); };
    vertices_.push_back({limited(point.x), limited(point.y)});
  };

  if (!placement.isSpatial) {
    std::ranges::for_each(points, addVertex);
    return flatShapes_.push_back(shape);
  }

  SpatialShape spatial{shape, points.empty() ? labelDepth : coordinateLimit, labelDepth};
  for (const Point3D& point : points) {
    const Point3D projected = view_.project(point);
    addVertex(projected);
    spatial.nearestDepth = std::min(spatial.nearestDepth, roundToPixel(projected.z));
    spatial.farthestDepth = std::max(spatial.farthestDepth, roundToPixel(projected.z));
  }
  spatialShapes_.push_back(spatial);
}

// A renderer alternates between a few styles, so searching the latest ones finds nearly all repetitions.
std::uint32_t Scene::indexOf(const Style& style) {
  constexpr std::size_t searchedCount = 16;
  for (std::size_t age = 1; age <= std::min(searchedCount, styles_.size()); age++) {
    if (styles_[styles_.size() - age] == style) return std::uint32_t(styles_.size() - age);
  }
  styles_.push_back(style);
  return std::uint32_t(styles_.size() - 1);
}

void Scene::finish() {
  sortSpatialShapes();

  const auto rank = [](const Shape& shape) { return shape.order == noOrder ? std::numeric_limits<int>::min() : shape.order; };
  if (!std::ranges::is_sorted(flatShapes_, std::greater{}, rank)) std::ranges::stable_sort(flatShapes_, std::greater{}, rank);
}

// The shapes with an order and those without are sorted separately. Each of the latter then goes before the first of the former that it
// lies behind.
void Scene::sortSpatialShapes() {
  const bool isByNearest = depthRule_ == DepthRule::nearestPoint;
  const auto distance = [&](const SpatialShape& spatial) {
    return isByNearest ? std::tuple(spatial.nearestDepth, spatial.farthestDepth) : std::tuple(spatial.farthestDepth, spatial.nearestDepth);
  };

  // In a pie, the later of two shapes at the same distance counts as lying behind the earlier one.
  const auto liesBehind = [&](const SpatialShape& later, const SpatialShape& earlier) {
    return isByNearest ? distance(later) >= distance(earlier) : distance(later) > distance(earlier);
  };
  if (isByNearest) std::ranges::reverse(spatialShapes_);

  std::vector<SpatialShape> ordered;
  std::vector<SpatialShape> unordered;
  for (const SpatialShape& spatial : spatialShapes_) (spatial.shape.order == noOrder ? unordered : ordered).push_back(spatial);
  std::ranges::stable_sort(ordered, std::greater{},
                           [&](const SpatialShape& spatial) { return std::tuple(spatial.shape.order, distance(spatial)); });
  std::ranges::stable_sort(unordered, std::greater{}, distance);

  spatialShapes_.clear();
  auto next = unordered.begin();
  for (const SpatialShape& spatial : ordered) {
    while (next != unordered.end() && liesBehind(*next, spatial)) spatialShapes_.push_back(*next++);
    spatialShapes_.push_back(spatial);
  }
  spatialShapes_.insert(spatialShapes_.end(), next, unordered.end());
}

Rect Scene::squareOfMarker(const Shape& shape) const {
  const int size = styles_[shape.style].markerSize;
  const Point center = vertices_[shape.firstVertex].rounded();
  return Rect{0, 0, size, size}.offsetRect(center.x - size / 2, center.y - size / 2);
}

}  // namespace vn::graph
