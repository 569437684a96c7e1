// Draws the shapes of a scene. A graph can have far more items than pixels, so what cannot change the picture is left out here.
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "platform/draw/dc.h"
#include "platform/draw/lengthunits.h"
#include "vantile/graph/scene/markers.h"
#include "vantile/graph/scene/scene.h"

namespace vn::graph {

namespace {

// In a scene with fewer shapes, looking for repeated ones is not worth the time.
constexpr std::size_t crowdedShapeCount = 2000;

// Of the consecutive points that lie in one column of pixels, keeps the first, the highest, the lowest and the last.
void thinLine(std::vector<platform::PathPoint>& points) {
  using platform::PathPoint;
  // The outlines of ordinary shapes stay exact, so that they are still round when a page is enlarged.
  constexpr std::ptrdiff_t longestExactPath = 4000;
  constexpr std::ptrdiff_t keptPerColumn = 4;
  if (std::ssize(points) <= longestExactPath) return;

  std::vector<PathPoint> kept;
  for (auto first = points.begin(); first != points.end();) {
    const int column = roundToPixel(first->x);
    const auto end = std::find_if(first, points.end(), [&](PathPoint point) { return roundToPixel(point.x) != column; });
    if (end - first <= keptPerColumn) {
      kept.insert(kept.end(), first, end);
    } else {
      const auto [highest, lowest] = std::ranges::minmax_element(first, end, {}, &PathPoint::y);
      kept.insert(kept.end(), {*first, *std::min(highest, lowest), *std::max(highest, lowest), *(end - 1)});
    }
    first = end;
  }
  points = std::move(kept);
}

}  // namespace

class Scene::Drawer {
 public:
  Drawer(const Scene& scene, Dc& dc, Point origin)
      : scene_(scene),
        dc_(dc),
        origin_(origin),
        isCrowded_(scene.flatShapes_.size() + scene.spatialShapes_.size() >= crowdedShapeCount),
        lineWidth_(std::max(1, platform::mulDiv(1, dc.device().logPixelsX, platform::referenceDpi))),
        canStamp_(dc.isScreen() && dc.mapping() == platform::Mapping{}) {}

  // The edges of thin boxes are all that can be seen of them, so spatial shapes keep their outlines.
  void drawSpatial(const Shape& shape) {
    isSpatial_ = true;
    draw(shape);
    isSpatial_ = false;
  }

  void draw(const Shape& shape) {
    if (shape.isHidden) return;
    if (shape.kind != runKind_ || shape.style != runStyle_) startRun(shape);

    if (shape.kind == Kind::label) return drawLabel(scene_.labels_[shape.style]);
    if (isCrowded_ && !drawnInRun_.insert(fingerprintOf(shape)).second) return;
    if (shape.kind == Kind::marker) return drawMarkerOf(shape);
    drawPathOf(shape);
  }

 private:
  // A run is a sequence of shapes of the same kind and style.
  void startRun(const Shape& shape) {
    runKind_ = shape.kind;
    runStyle_ = shape.style;
    if (!drawnInRun_.empty()) drawnInRun_ = std::unordered_set<std::uint64_t>();

    hasOwnOutline_ = true;
    if (shape.kind == Kind::polygon) selectAreaPaint(dc_, scene_.styles_[shape.style].paint);
    if (shape.kind == Kind::line) selectLinePaint(dc_, scene_.styles_[shape.style].paint);
  }

  // Returns a hash of the shape's pixels.
  std::uint64_t fingerprintOf(const Shape& shape) const {
    constexpr std::uint64_t multiplier = 0x9E3779B97F4A7C15;
    std::uint64_t hash = 0;
    for (std::size_t i = 0; i < shape.vertexCount; i++) {
      const auto [x, y] = scene_.vertices_[shape.firstVertex + i].rounded();
      hash = ((hash + std::uint64_t(x)) * multiplier + std::uint64_t(y)) * multiplier;
    }
    return hash;
  }

  void drawPathOf(const Shape& shape) {
    path_.clear();
    const auto first = scene_.vertices_.begin() + shape.firstVertex;
    std::for_each(first, first + shape.vertexCount, [&](Vertex vertex) {
      path_.push_back({double(vertex.x) + origin_.x, double(vertex.y) + origin_.y});
    });

    thinLine(path_);
    if (shape.kind == Kind::polygon && !isSpatial_) selectOutline(scene_.styles_[shape.style].paint);
    dc_.drawPath(path_, shape.kind == Kind::polygon ? platform::PathKind::closed : platform::PathKind::open);
  }

  // Outlines would cover a thin bar completely, so such a bar is outlined in its own color.
  void selectOutline(Paint paint) {
    constexpr int thinnestOutlined = 3;  // in widths of a line
    const auto [leftmost, rightmost] = std::ranges::minmax(path_, {}, &platform::PathPoint::x);
    const auto [highest, lowest] = std::ranges::minmax(path_, {}, &platform::PathPoint::y);
    const double thickness = std::min(rightmost.x - leftmost.x, lowest.y - highest.y);
    const bool isThin = thickness > 0 && thickness < thinnestOutlined * lineWidth_;
    const bool hasOwnOutline = !isThin || paint.fill.pattern != 0 || isTransparent(paint.color()) || dc_.device().monochrome;
    if (std::exchange(hasOwnOutline_, hasOwnOutline) == hasOwnOutline) return;

    if (!hasOwnOutline) paint.fill.background = paint.color();
    selectAreaPaint(dc_, paint);
  }

  void drawMarkerOf(const Shape& shape) {
    const auto& [paint, marker, size] = scene_.styles_[shape.style];
    if (!isVisibleMarker(marker) || size <= 0 || isTransparent(paint.color())) return;

    const Rect square = scene_.squareOfMarker(shape).offsetRect(origin_.x, origin_.y);
    const Color color = lineColorOn(dc_.device(), paint);
    if (!canStamp_) return drawMarker(dc_, marker, square, color);

    if (!stamp_ || stampStyle_ != shape.style) stamp_ = makeMarkerStamp(marker, size, color);
    stampStyle_ = shape.style;
    dc_.bitBlt(square.inflateRect(markerStampMargin, markerStampMargin), *stamp_, {0, 0, stamp_->size().cx, stamp_->size().cy});
  }

  void drawLabel(const PlacedLabel& placed) {
    const Label& label = placed.label;
    const Point position{placed.position.x + origin_.x, placed.position.y + origin_.y};
    if (label.clip.empty()) return label.style.draw(dc_, position, label.text, label.box.value_or(Rect{}).offsetRect(origin_.x, origin_.y));

    const auto savedState = dc_.saveDC();
    dc_.intersectClipRgn(regionOf(label.clip));
    label.style.draw(dc_, position, label.text);
  }

  Region regionOf(std::vector<Point> outline) const {
    for (Point& point : outline) point = dc_.LPtoDP({point.x + origin_.x, point.y + origin_.y});
    const Rect visible = dc_.getClipBox();
    return Region::fromPolygon(outline,
                               Rect::spanning(dc_.LPtoDP({visible.left, visible.top}), dc_.LPtoDP({visible.right, visible.bottom})));
  }

  const Scene& scene_;
  Dc& dc_;
  Point origin_;
  bool isCrowded_;

  // The width of a line of one pixel of a screen.
  int lineWidth_;
  bool canStamp_;

  std::optional<Kind> runKind_;
  std::uint32_t runStyle_ = 0;

  bool isSpatial_ = false;

  // Whether the selected pen is that of the run's style.
  bool hasOwnOutline_ = true;
  std::unordered_set<std::uint64_t> drawnInRun_;

  std::optional<platform::Bitmap> stamp_;
  std::uint32_t stampStyle_ = 0;

  // This buffer is reused for all paths.
  std::vector<platform::PathPoint> path_;
};

void Scene::draw(Dc& dc, Point origin) const {
  const auto savedState = dc.saveDC();
  Drawer drawer(*this, dc, origin);
  for (const SpatialShape& spatial : spatialShapes_) drawer.drawSpatial(spatial.shape);
  for (const Shape& shape : flatShapes_) drawer.draw(shape);
}

}  // namespace vn::graph
