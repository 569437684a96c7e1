#include "vantile/graph/plots/axisedge.h"

#include <algorithm>
#include <cmath>
#include <string>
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

int labelStride(double room, double distance) {
  if (room <= distance) return 1;
  return int(std::min<double>(std::ceil(room / distance), coordinateLimit));
}

AxisLabelPlacer::AxisLabelPlacer(const PlotContext& context, int axisCode, const AxisEdge& edge)
    : context_(context),
      edge_(edge),
      style_(context.graph.texts[labelsTextOf(axisCode)]),
      canBeCut_(canCutLabels(context.graph, context.labels, axisCode)),
      across_(edge.near + (context.graph.is3D ? 0 : edge.outward * context.layout.labelGap())) {
  const int angle = style_.angle();
  const TextPlacement placement =
      edge.isVertical ? placementBesideAxis(angle, edge.outward < 0) : placementAboveOrBelowAxis(angle, edge.outward > 0);
  style_ = style_.placedBy(placement.alignment, placement.anchor);
  alignment_ = placement.alignment;
  verticalAnchor_ = placement.anchor;
}

int AxisLabelPlacer::roomOfLine() const {
  const double angle = toRadians(style_.angle());
  return roundToPixel(std::ceil(style_.lineHeight() / std::abs(edge_.isVertical ? std::cos(angle) : std::sin(angle))));
}

double AxisLabelPlacer::shareBeforePosition() const {
  const int angle = style_.angle();
  if (isUpright(angle) || angle == 0) return 0.5;
  if (angle == halfTurn && !edge_.isVertical) return edge_.outward > 0 ? 0 : 1;

  // The letters stand on one side of the line that runs through the anchor. Only their descenders cross a baseline.
  const double shareAboveBaseline = double(style_.ascent()) / std::max(style_.lineHeight(), 1);
  const double shareAboveLine = verticalAnchor_ == VerticalAnchor::top      ? 0
                                : verticalAnchor_ == VerticalAnchor::bottom ? 1
                                                                            : shareAboveBaseline;
  const bool isAboveBefore = (edge_.isVertical ? std::cos(toRadians(angle)) : std::sin(toRadians(angle))) > 0;
  return isAboveBefore ? shareAboveLine : 1 - shareAboveLine;
}

// The outline is a strip that follows the direction of the text through the band of the labels.
std::vector<Point> AxisLabelPlacer::outline(int start, int room) const {
  const double tangent = std::tan(toRadians(style_.angle()));
  const double slant = !isSlanted() ? 0 : edge_.isVertical ? -tangent : -1 / tangent;
  const auto corner = [&](int along, int across) { return roundToPixel(edge_.point(along + (across - across_) * slant, across)); };

  // The corner of a text that is placed by its baseline reaches towards the axis.
  const int inner = across_ - (verticalAnchor_ == VerticalAnchor::baseline ? edge_.outward * context_.layout.labelGap() : 0);
  const int outer = across_ + edge_.outward * (edge_.labelBand - (isSlanted() ? 0 : context_.layout.labelGap()));
  return {corner(start, inner), corner(start + room, inner), corner(start + room, outer), corner(start, outer)};
}

double AxisLabelPlacer::excessLength(const TextOutline& outline, const Rect& limits) const {
  constexpr double negligible = 0.01;
  const bool endsAtLeft = alignment_ == BGR_ALIGN_RIGHT;
  const double right = (endsAtLeft ? -1 : 1) * std::cos(toRadians(style_.angle()));
  const double down = (endsAtLeft ? 1 : -1) * std::sin(toRadians(style_.angle()));
  double excess = 0;
  for (const Point3D& corner : {outline[endsAtLeft ? 0 : 1], outline[endsAtLeft ? 3 : 2]}) {
    const double beyondSide = right < 0 ? limits.left - corner.x : corner.x - limits.right;
    const double beyondEnd = down < 0 ? limits.top - corner.y : corner.y - limits.bottom;
    if (std::abs(right) > negligible) excess = std::max(excess, beyondSide / std::abs(right));
    if (std::abs(down) > negligible) excess = std::max(excess, beyondEnd / std::abs(down));
  }
  return excess;
}

// A label that leads away from its axis ends where the band does, or where there is no more room in the picture.
bool AxisLabelPlacer::shorten(Label& label, const Point3D& anchor, int room) const {
  const std::string& text = label.text.text;
  const int length = style_.unrotatedExtent(text).cx;
  if (runsAlongAxis()) {
    if (canBeCut_ && length > room) label.style = style_.shortenedTo(room);
    return true;
  }

  constexpr int roundingError = 2;
  const Layout& layout = context_.layout;
  const Point shown = roundToPixel(context_.graph.is3D ? layout.view.project(anchor) : anchor);
  const Point position{shown.x + label.offset.x, shown.y + label.offset.y};
  const int reach = edge_.labelBand - layout.labelGap() + roundingError;
  Rect limits = layout.roomForAxes(context_.graph);
  if (edge_.isVertical) {
    limits = {std::max(limits.left, position.x - reach), limits.top, std::min(limits.right, position.x + reach), limits.bottom};
  } else {
    limits = {limits.left, std::max(limits.top, position.y - reach), limits.right, std::min(limits.bottom, position.y + reach)};
  }

  const TextOutline outline = style_.outlineAt(position, text);
  if (canBeCut_ && overlap(outline, outlineOf(layout.titleText))) limits.top = std::max(limits.top, layout.titleText.bottom);
  const double excess = excessLength(outline, limits);
  if (excess == 0) return true;

  // The box of a 3-D graph gives way to numbers.
  if (!canBeCut_) return context_.graph.is3D;
  label.style = style_.shortenedTo(std::max(truncateToPixel(length - excess), 0));
  return true;
}

int AxisLabelPlacer::distanceToFirstLine(const std::string& text) const {
  const int angle = style_.angle();
  if (edge_.isVertical) return angle == 0 ? style_.extent(text).cy / 2 : 0;
  if (!isUpright(angle)) return 0;
  return (angle == quarterTurn ? 1 : -1) * (style_.extent(text).cx / 2);
}

void AxisLabelPlacer::add(vm::FormattedValue text, int position, int z, int room, const HitInfo& hit) const {
  if (room <= 0) return;

  // Labels may be closer to each other than whole lines. The tails of their letters then reach into the free space of the next label.
  const bool isRotated = style_.angle() != 0;
  if (isRotated && !runsAlongAxis()) room = std::max(room, roomOfLine());

  // In a 3-D graph, distances that belong to the text are added after the projection, which would shrink them: the labels of two axes would
  // touch, and names with several lines would stand beside their ticks. The room of the label moves with its text.
  const bool is3D = context_.graph.is3D;
  const int lift = distanceToFirstLine(text.text);
  const std::vector<Point> corners = outline(position - int(room * shareBeforePosition()) + (is3D ? lift : 0), room);
  Label label{std::move(text), style_};
  const int gap = edge_.outward * context_.layout.labelGap();
  if (is3D) label.offset = edge_.isVertical ? Point{gap, -lift} : Point{-lift, gap};

  // Above the plot, the last line stands next to the axis.
  if (!edge_.isVertical && edge_.outward < 0 && !isRotated && !label.text.text.empty())
    label.offset.y -= style_.extent(label.text.text).cy - style_.lineHeight();
  const Point3D anchor = edge_.point(is3D ? position : position - lift, across_, z);
  if (isRotated && !shorten(label, anchor, room)) return;
  if (isRotated)
    label.clip = corners;
  else
    label.box = Rect::spanning(corners[0], corners[2]);
  const Placement placement = context_.graph.is3D ? Placement{.isSpatial = true} : Placement{frontOrder};
  context_.scene.addLabel(anchor, std::move(label), hit, placement);
}

}  // namespace vn::graph
