#include "vantile/graph/paint/pielabels.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "vantile/graph/model/data.h"
#include "vantile/graph/paint/spacing.h"

namespace vn::graph {

namespace {

constexpr double topAngle = std::numbers::pi / 2;

// The labels of a flat pie stand on a circle that is this much larger than the pie.
constexpr double labelCircleFactor = 1.1;

double explodeShare(const Item& item) { return styleOf(item).explodePercent / 100.0; }

}  // namespace

std::vector<PieSlice> slicesOf(const Series& ring) {
  const int itemCount = int(ring.items.size());

  // The sum is a long double, so that it cannot overflow.
  long double sum = 0;
  for (int position = 1; position <= itemCount; position++) sum += sliceSizeAt(ring, position);

  std::vector<PieSlice> slices;
  double angle = topAngle;
  for (int position = 1; position <= itemCount; position++) {
    const double value = sliceSizeAt(ring, position);
    if (value == 0) continue;

    const double endAngle = angle + 2 * std::numbers::pi * double(value / sum);
    slices.push_back({position, angle, endAngle});
    angle = endAngle;
  }
  return slices;
}

double pieRadius(const Graph& graph, const Layout& layout) {
  const int fullRadius = layout.pieDiameter / 2;
  if (fullRadius <= 0) return 1;

  double maxShare = 0;
  for (int number = 1; number <= std::ssize(graph.series); number++) {
    const double ringShare = std::sqrt(double(number) / double(graph.series.size()));
    for (const auto& item : graph.series[number - 1].items)
      if (item) maxShare = std::max(maxShare, explodeShare(*item) * ringShare);
  }
  return fullRadius / (1 + maxShare);
}

Point centerOfSlice(const Series& ring, const PieSlice& slice, double radius, Point pieCenter) {
  const Point3D shift = pointOnCircle({}, radius * explodeShare(*itemAt(ring, slice.position)), slice.middle());
  return {pieCenter.x + truncateToPixel(shift.x), pieCenter.y + truncateToPixel(shift.y)};
}

// A thick pie appears smaller than it is, which leaves the room for the leaders.
Point ringLabelAnchor(const Graph& graph, const Layout& layout, double angle) {
  const int fullRadius = layout.pieDiameter / 2;
  return roundToPixel(pointOnCircle(layout.center, fullRadius * (graph.is3D ? 1 : labelCircleFactor), angle));
}

Point sliceLabelAnchor(const Graph& graph, const Layout& layout, const PieSlice& slice, double radius) {
  if (!graph.is3D) return ringLabelAnchor(graph, layout, slice.middle());

  const double rim = roundToPixel(radius);
  return roundToPixel(pointOnCircle(centerOfSlice(graph.series.front(), slice, rim, layout.center), rim, slice.middle()));
}

std::optional<PlacedPieLabel> PieLabelPlacer::place(const std::string& text, Point anchor) {
  if (text.empty()) return std::nullopt;

  const bool isRing = graph_.series.size() > 1;
  const bool isAbove = graph_.is3D ? anchor.y <= layout_.center.y : anchor.y < layout_.center.y;
  const int mostWidth = layout_.pieLabelWidth();
  const TextStyle style = styleOfLabelAt(anchor, isAbove);
  const std::string lines = isRing ? text : style.brokenIntoLines(text, mostWidth);

  Rect bounds = style.boundsAt(anchor, lines);
  const bool isCut = isRing && bounds.width() > mostWidth;
  if (isCut) bounds.right = bounds.left + mostWidth;
  const Point moved = moveIntoArea(anchor, bounds);
  bounds = bounds.offsetRect(moved.x - anchor.x, moved.y - anchor.y);

  const int lineHeight = style.lineHeight();
  if (coversLabel(bounds, lineHeight)) return std::nullopt;
  placed_.push_back(bounds);

  // Above the center, the last line is the one that stands at the anchor.
  const bool hasLinesAbove = isAbove && style.angle() == 0;
  const int heightAbove = hasLinesAbove ? style.unrotatedExtent(lines).cy - lineHeight : 0;
  return PlacedPieLabel{lines, style, {moved.x, moved.y - heightAbove}, moved, bounds, isCut};
}

// Lines of text may touch, because their characters are lower than the lines. Two labels on the same line would read as one.
bool PieLabelPlacer::coversLabel(const Rect& bounds, int lineHeight) const {
  const int allowedOverlap = truncateToPixel((1 - tightestLineSpacing) * lineHeight);
  const int space = lineHeight / 4;
  const Rect core{bounds.left - space, bounds.top + allowedOverlap, bounds.right + space, bounds.bottom - allowedOverlap};
  return std::ranges::any_of(placed_, [&](const Rect& other) { return !core.intersectRect(other).isRectEmpty(); });
}

TextStyle PieLabelPlacer::styleOfLabelAt(Point anchor, bool isAbove) const {
  TextFormat format = graph_.texts[BGR_TEXT_PIE_LABELS];
  format.alignment = anchor.x <= layout_.center.x ? BGR_ALIGN_RIGHT : BGR_ALIGN_LEFT;
  format.anchor = isAbove ? VerticalAnchor::bottom : VerticalAnchor::top;
  return TextStyle(format);
}

// The layout leaves room for labels that touch the rim. One that stands further out could reach into the legend or out of the picture.
Point PieLabelPlacer::moveIntoArea(Point anchor, const Rect& label) const {
  const Rect& area = layout_.area;
  return {anchor.x + std::max(area.left - label.left, 0) - std::max(label.right - area.right, 0),
          anchor.y + std::max(area.top - label.top, 0) - std::max(label.bottom - area.bottom, 0)};
}

}  // namespace vn::graph
