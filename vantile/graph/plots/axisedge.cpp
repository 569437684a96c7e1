#include "vantile/graph/plots/axisedge.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "vantile/graph/paint/picture.h"

namespace vn::graph {
namespace {

constexpr int eighthTurn = quarterTurn / 2;

// A text that is turned by more than an eighth to either side is placed by its baseline.
bool isSteep(int angle) { return angle > eighthTurn && angle < fullTurn - eighthTurn; }
bool isUpright(int angle) { return angle % halfTurn == quarterTurn; }

// Which point of a text is placed at the anchor of a label.
struct TextPlacement {
  int alignment;
  VerticalAnchor anchor;
};

TextPlacement placementBesideAxis(int angle, bool isLeft) {
  // A text that stands on its head runs from right to left, so its other end must face the axis.
  const bool isUpsideDown = angle > quarterTurn && angle < fullTurn - quarterTurn;
  const int alignment = isLeft != isUpsideDown ? BGR_ALIGN_RIGHT : BGR_ALIGN_LEFT;
  const VerticalAnchor anchor = (angle <= halfTurn) == isLeft ? VerticalAnchor::bottom : VerticalAnchor::top;
  if (angle == 0) return {alignment, VerticalAnchor::top};
  if (isUpright(angle)) return {BGR_ALIGN_CENTER, anchor};
  return {alignment, isSteep(angle) ? VerticalAnchor::baseline : anchor};
}

TextPlacement placementAboveOrBelowAxis(int angle, bool isBelow) {
  const int alignment = (angle <= halfTurn) == isBelow ? BGR_ALIGN_RIGHT : BGR_ALIGN_LEFT;
  const VerticalAnchor anchor = isBelow ? VerticalAnchor::top : VerticalAnchor::bottom;
  if (angle == 0) return {BGR_ALIGN_CENTER, anchor};
  if (isUpright(angle)) return {alignment, VerticalAnchor::top};
  return {alignment, isSteep(angle) ? VerticalAnchor::baseline : anchor};
}

}  // namespace

AxisEdge edgeOfAxis(const PlotContext& context, int axisCode) {
  const Layout& layout = context.layout;
  const Rect& plot = layout.plot;
  if (axisCode == horizontalAxisOf(context.graph)) {
    AxisEdge edge{.span = horizontalSpan(plot), .near = plot.bottom, .far = plot.top, .labelBand = layout.horizontalLabels.height()};
    if (layout.isRaised) std::swap(edge.near, edge.far);
    edge.outward = layout.isRaised ? -1 : 1;
    return edge;
  }

  const bool isSeriesAxis = axisCode == BGR_SERIES_AXIS;
  const bool isRight = isSeriesAxis != layout.isTurned;
  return {.isVertical = true,
          .span = verticalSpan(plot),
          .near = isRight ? plot.right : plot.left,
          .far = isRight ? plot.left : plot.right,
          .outward = isRight ? 1 : -1,
          .labelBand = (isSeriesAxis ? layout.seriesLabels : layout.verticalLabels).width()};
}

void addAxisLine(const PlotContext& context, int axisCode, const Point3D& from, const Point3D& to, int lineType, int order) {
  if (!isVisibleLine(lineType)) return;

  const Placement placement = context.graph.is3D ? Placement{.isSpatial = true} : Placement{order};
  const int objectType = objectTypeOfAxis(axisCode);
  context.scene.addLine({from, to}, linePaint(context.graph.fill.color, lineType), {objectType, objectType, 0, wholeSeries}, placement);
}

AxisSpan spanOfTick(const AxisEdge& edge, int across, int style, int length) {
  const int inside = style == BGR_TICK_INSIDE || style == BGR_TICK_STRADDLE ? length : 0;
  const int outside = style == BGR_TICK_OUTSIDE || style == BGR_TICK_STRADDLE ? length : 0;
  return {across - edge.outward * inside, across + edge.outward * outside};
}

int labelStride(double space, double distance) {
  if (space <= distance) return 1;
  return int(std::min<double>(std::ceil(space / distance), coordinateLimit));
}

AxisLabelPlacer::AxisLabelPlacer(const PlotContext& context, int axisCode, const AxisEdge& edge)
    : context_(context),
      edge_(edge),
      style_(context.graph.texts[labelsTextOf(axisCode)]),
      across_(edge.near + (context.graph.is3D ? 0 : edge.outward * context.layout.labelGap())) {
  const int angle = style_.angle();
  const TextPlacement placement =
      edge.isVertical ? placementBesideAxis(angle, edge.outward < 0) : placementAboveOrBelowAxis(angle, edge.outward > 0);
  style_ = style_.placedBy(placement.alignment, placement.anchor);
  verticalAnchor_ = placement.anchor;
}

double AxisLabelPlacer::shareBeforePosition() const {
  const int angle = style_.angle();
  if (isUpright(angle) || angle == 0) return 0.5;
  if (angle == halfTurn && !edge_.isVertical) return edge_.outward > 0 ? 0 : 1;

  // The letters stand on one side of the line that runs through the anchor. Only their descenders cross a baseline.
  const double shareAboveLine = verticalAnchor_ == VerticalAnchor::top ? 0 : verticalAnchor_ == VerticalAnchor::bottom ? 1 : 0.75;
  const bool isAboveBefore = (edge_.isVertical ? std::cos(toRadians(angle)) : std::sin(toRadians(angle))) > 0;
  return isAboveBefore ? shareAboveLine : 1 - shareAboveLine;
}

// The outline is a strip that follows the direction of the text through the band of the labels.
std::vector<Point> AxisLabelPlacer::outline(int start, int space) const {
  const double tangent = std::tan(toRadians(style_.angle()));
  const double slant = !isSlanted() ? 0 : edge_.isVertical ? -tangent : -1 / tangent;
  const auto corner = [&](int along, int across) { return roundToPixel(edge_.point(along + (across - across_) * slant, across)); };

  // The corner of a text that is placed by its baseline reaches towards the axis.
  const int inner = across_ - (verticalAnchor_ == VerticalAnchor::baseline ? edge_.outward * context_.layout.labelGap() : 0);
  const int outer = across_ + edge_.outward * (edge_.labelBand - (isSlanted() ? 0 : context_.layout.labelGap()));
  return {corner(start, inner), corner(start + space, inner), corner(start + space, outer), corner(start, outer)};
}

void AxisLabelPlacer::add(vm::FormattedValue text, int position, int z, int space, const HitInfo& hit) const {
  if (space <= 0) return;

  // Labels may be closer to each other than whole lines. The tails of their letters then reach into the free space of the next one.
  const int angle = style_.angle();
  const bool isRotated = angle != 0;
  if (isRotated) space = std::max(space, style_.lineHeight());

  // A level label beside the axis, and the lines of an upright one below it, are centered on the tick.
  const Size size = style_.extent(text.text);
  int lift = 0;
  if (edge_.isVertical && !isRotated) lift = size.cy / 2;
  if (!edge_.isVertical && isUpright(angle)) lift = angle == quarterTurn ? size.cx / 2 : -size.cx / 2;

  const int start = position - (edge_.isVertical && !isRotated ? lift : int(space * shareBeforePosition()));
  const std::vector<Point> corners = outline(start, space);

  // The gap between the axis and the label is added after the projection, which would shrink it until the labels of two axes touch.
  Label label{std::move(text), style_};
  const int gap = edge_.outward * context_.layout.labelGap();
  if (context_.graph.is3D) label.offset = edge_.isVertical ? Point{gap, 0} : Point{0, gap};

  if (isRotated)
    label.clip = corners;
  else
    label.box = Rect::spanning(corners[0], corners[2]);
  const Placement placement = context_.graph.is3D ? Placement{.isSpatial = true} : Placement{frontOrder};
  context_.scene.addLabel(edge_.point(position - lift, across_, z), std::move(label), hit, placement);
}

}  // namespace vn::graph
