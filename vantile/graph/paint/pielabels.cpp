#include "vantile/graph/paint/pielabels.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "vantile/graph/model/data.h"
#include "vantile/graph/paint/spacing.h"
#include "vantile/graph/paint/spreadlabels.h"

namespace vn::graph {

namespace {

constexpr double topAngle = std::numbers::pi / 2;

// The labels of a flat pie stand on a circle that is this much larger than the pie.
constexpr double labelCircleFactor = 1.1;

double explodeShare(const Item& item) { return styleOf(item).explodePercent / 100.0; }

double labelCircleRadius(const Graph& graph, const Layout& layout) {
  const int fullRadius = layout.pieDiameter / 2;
  return fullRadius * (graph.is3D ? 1 : labelCircleFactor);
}

// Returns what is seen of the pie. That of a thick one is an ellipse beside the center.
Rect visibleBounds(const Graph& graph, const Layout& layout) {
  const int radius = layout.pieDiameter / 2;
  const auto [x, y] = layout.center;
  if (!graph.is3D) return {x - radius, y - radius, x + radius, y + radius};

  constexpr int pointCount = 16;
  Rect bounds{x, y, x, y};
  for (int number = 0; number < pointCount; number++) {
    for (const double z : {0.0, 2.0 * radius * graph.depthPercent / 100}) {
      const Point3D rim = pointOnCircle(layout.center, radius, 2 * std::numbers::pi * number / pointCount);
      const Point point = roundToPixel(layout.view.project({rim.x, rim.y, z}));
      if (number == 0 && z == 0) bounds = {point.x, point.y, point.x, point.y};
      bounds = {std::min(bounds.left, point.x), std::min(bounds.top, point.y), std::max(bounds.right, point.x),
                std::max(bounds.bottom, point.y)};
    }
  }
  return bounds;
}

bool coversPie(const Rect& label, const Rect& pie) {
  constexpr double toleratedOverlap = 0.05;
  const double x = (pie.left + pie.right) / 2.0;
  const double y = (pie.top + pie.bottom) / 2.0;
  const double dx = std::clamp<double>(x, label.left, label.right) - x;
  const double dy = std::clamp<double>(y, label.top, label.bottom) - y;
  return std::hypot(2 * dx / std::max(pie.width(), 1), 2 * dy / std::max(pie.height(), 1)) < 1 - toleratedOverlap;
}

// The circle on which the lines to the labels of a pie bend.
LabelCircle labelCircleOf(const Graph& graph, const Layout& layout) {
  constexpr double smallestFlatness = 0.2;
  const Rect pie = visibleBounds(graph, layout);
  const double radius = std::max(pie.width(), 1) / 2.0;
  const double flatness = std::max(pie.height() / (2 * radius), smallestFlatness);
  return {{(pie.left + pie.right) / 2, (pie.top + pie.bottom) / 2}, radius * labelCircleFactor, radius, flatness};
}

// Returns the angle at which a point is seen from the center, from that of the first slice on.
double angleAround(const LabelCircle& circle, const Point3D& point) {
  const double angle = std::atan2((circle.center.y - point.y) / circle.flatness, circle.center.x - point.x);
  return angle < topAngle ? angle + 2 * std::numbers::pi : angle;
}

int countOf(const std::vector<std::optional<PlacedPieLabel>>& places) {
  return int(std::ranges::count_if(places, [](const auto& place) { return place.has_value(); }));
}

// The layout leaves room for labels that touch the rim. One that stands further out could reach into the legend or out of the picture.
Rect moveInto(const Rect& area, const Rect& label) {
  return label.offsetRect(std::max(area.left - label.left, 0) - std::max(label.right - area.right, 0),
                          std::max(area.top - label.top, 0) - std::max(label.bottom - area.bottom, 0));
}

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

PieSlice sliceOfRingLabel(int number, int ringCount) {
  const double angle = topAngle + std::numbers::pi * number / (ringCount + 1);
  return {.startAngle = angle, .endAngle = angle};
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

PieLabelPlacer::PieLabelPlacer(const Graph& graph, const Layout& layout, std::vector<PieLabel> labels)
    : graph_(graph),
      labels_(std::move(labels)),
      styles_{styleFor({false, false}), styleFor({false, true}), styleFor({true, false}), styleFor({true, true})},
      lineHeight_(styles_.front().lineHeight()) {
  const int mostWidth = layout.pieLabelWidth();
  for (const PieLabel& label : labels_) {
    MeasuredLabel measured{.lines = styles_.front().brokenIntoLines(label.text, mostWidth)};
    for (std::size_t side = 0; side < styles_.size(); side++) measured.bounds[side] = styles_[side].boundsAt({}, measured.lines);
    measured_.push_back(std::move(measured));
  }
}

TextStyle PieLabelPlacer::styleFor(Side side) const {
  TextFormat format = graph_.texts[BGR_TEXT_PIE_LABELS];
  format.alignment = side.isLeft ? BGR_ALIGN_RIGHT : BGR_ALIGN_LEFT;
  format.anchor = side.isAbove ? VerticalAnchor::bottom : VerticalAnchor::top;
  return TextStyle(format);
}

// The labels of rings and of flat slices stand on a circle around the pie, and those of thick slices on their rims. A thick pie appears
// smaller than it is, which leaves the room for the leaders.
Point PieLabelPlacer::anchorOf(const PieLabel& label, const Layout& layout) const {
  const double angle = label.slice.middle();
  if (!graph_.is3D || graph_.series.size() > 1) return roundToPixel(pointOnCircle(layout.center, labelCircleRadius(graph_, layout), angle));

  const double rim = roundToPixel(pieRadius(graph_, layout));
  return roundToPixel(pointOnCircle(centerOfSlice(graph_.series.front(), label.slice, rim, layout.center), rim, angle));
}

std::vector<std::optional<PlacedPieLabel>> PieLabelPlacer::place(const Layout& layout) const {
  Places places = placeBesideSlices(layout);
  if (countOf(places) < wantedCount()) {
    if (std::optional<Places> spreadPlaces = spread(layout)) return *std::move(spreadPlaces);
  }
  return places;
}

bool PieLabelPlacer::fitBesideSlices(const Layout& layout) const { return countOf(placeBesideSlices(layout)) == wantedCount(); }

int PieLabelPlacer::placedCount(const Layout& layout) const { return countOf(place(layout)); }

int PieLabelPlacer::wantedCount() const {
  return int(std::ranges::count_if(labels_, [](const PieLabel& label) { return !label.text.empty(); }));
}

PlacedPieLabel PieLabelPlacer::moveTo(std::size_t index, Side side, const Rect& bounds) const {
  const auto& [lines, originalBounds] = measured_[index];
  const TextStyle& style = styles_[indexOf(side)];
  const Rect& original = originalBounds[indexOf(side)];
  const Point corner{bounds.left - original.left, bounds.top - original.top};

  // The last line is the one that stands at a corner below the text.
  const bool hasLinesAbove = side.isAbove && style.angle() == 0;
  const int heightAbove = hasLinesAbove ? style.unrotatedExtent(lines).cy - lineHeight_ : 0;
  return {lines, style, {corner.x, corner.y - heightAbove}, corner, bounds};
}

// Leaves out the labels that would cover the pie or an earlier one.
PieLabelPlacer::Places PieLabelPlacer::placeBesideSlices(const Layout& layout) const {
  const Rect pie = visibleBounds(graph_, layout);
  Places places;
  for (std::size_t index = 0; index < labels_.size(); index++) {
    places.emplace_back();
    if (labels_[index].text.empty()) continue;

    const Point anchor = anchorOf(labels_[index], layout);
    const Side side{.isLeft = anchor.x <= layout.center.x,
                    .isAbove = graph_.is3D ? anchor.y <= layout.center.y : anchor.y < layout.center.y};
    const Rect atAnchor = measured_[index].bounds[indexOf(side)].offsetRect(anchor.x, anchor.y);
    const Rect bounds = moveInto(layout.area, atAnchor);
    if (!coversPie(bounds, pie) && !coversLabel(bounds, places)) places.back() = moveTo(index, side, bounds);
  }
  return places;
}

// Lines of text may touch, because their characters are lower than the lines. Two labels on the same line would read as one.
bool PieLabelPlacer::coversLabel(const Rect& bounds, const Places& places) const {
  const int allowedOverlap = truncateToPixel((1 - tightestLineSpacing) * lineHeight_);
  const int space = lineHeight_ / 4;
  const Rect core{bounds.left - space, bounds.top + allowedOverlap, bounds.right + space, bounds.bottom - allowedOverlap};
  return std::ranges::any_of(places, [&](const auto& other) { return other && !core.intersectRect(other->bounds).isRectEmpty(); });
}

std::optional<PieLabelPlacer::Places> PieLabelPlacer::spread(const Layout& layout) const {
  if (labels_.size() > mostSpreadLabels) return std::nullopt;

  const LabelCircle circle = labelCircleOf(graph_, layout);
  std::vector<std::size_t> indexes;
  std::vector<LabelAtCircle> labels;
  for (std::size_t index = 0; index < labels_.size(); index++) {
    if (labels_[index].text.empty()) continue;
    const Rect& bounds = measured_[index].bounds.front();
    indexes.push_back(index);
    const Point3D anchor = anchorOf(labels_[index], layout);
    const double angle = graph_.is3D ? angleAround(circle, layout.view.project(anchor)) : labels_[index].slice.middle();
    labels.push_back({angle, circle.pointAt(angle), {bounds.width(), bounds.height()}});
  }

  const int space = roundToPixel(spaceBetweenLabels * lineHeight_);
  const std::optional<std::vector<Rect>> rects = spreadLabels(labels, circle, layout.area, space);
  if (!rects) return std::nullopt;

  Places places(labels_.size());
  for (std::size_t position = 0; position < indexes.size(); position++) {
    const Rect& rect = (*rects)[position];
    const Point anchor = labels[position].anchor;
    PlacedPieLabel label = moveTo(indexes[position], {.isLeft = rect.left < circle.center.x, .isAbove = rect.bottom <= anchor.y}, rect);
    label.anchor = lineEnd(rect, anchor, space);
    label.bend = anchor;
    places[indexes[position]] = std::move(label);
  }
  return places;
}

}  // namespace vn::graph
