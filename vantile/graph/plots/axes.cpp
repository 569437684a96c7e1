// The category axis and the value axis.
#include "vantile/graph/plots/axes.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "vantile/graph/paint/picture.h"
#include "vantile/graph/paint/spacing.h"
#include "vantile/graph/plots/axisedge.h"

namespace vn::graph {
namespace {

// The minor ticks of a decade stand at the logarithms of the digits from this one on.
constexpr int firstMinorDigit = 2;
constexpr int digitsPerDecade = 10;

// A longer name can be cut to this length, which counts in line heights.
constexpr double readableLength = 5;

// Returns the factor by which an axis of a 3-D graph appears lower or narrower than it is. The lean of an axis brings labels no further
// apart.
double foreshorteningOf(const AxisEdge& edge, const View3D& view) {
  const Point3D from = view.project(edge.point(edge.span.from, edge.near));
  const Point3D to = view.project(edge.point(edge.span.to, edge.near));
  const double seenLength = std::abs(edge.isVertical ? to.y - from.y : to.x - from.x);
  return std::min(view.scale(), seenLength / std::max(edge.span.length(), 1));
}

// Only an axis that is drawn, and that has a linear scale with numbers on both sides of 0, shows its origin line.
bool showsOriginLine(const Axis& axis) {
  const bool isLinear = axis.dataType == BGR_DATA_NUMBER && axis.scaleType == BGR_SCALE_LINEAR;
  return isLinear && axis.minimum < 0 && axis.maximum > 0 && isVisibleLine(axis.originLine) && isVisibleLine(axis.primaryLine);
}

class AxisPainter {
 public:
  AxisPainter(const PlotContext& context, int axisCode)
      : context_(context),
        axisCode_(axisCode),
        axis_(context.graph.axes[axisCode]),
        ruler_(context.rulers.of(axisCode)),
        edge_(edgeOfAxis(context, axisCode)),
        style_(context.graph.texts[labelsTextOf(axisCode)]),
        solidOffset_(solidOffset(context.graph, context.layout.plot)),
        foreshortening_(context.graph.is3D ? foreshorteningOf(edge_, context.layout.view) : 1) {}

  void paint() {
    addLines();
    if (ruler_)
      addMarksOfScale();
    else
      addMarksOfCategories();
    addLabels();
    addOriginLine();
  }

 private:
  struct PendingLabel {
    vm::FormattedValue text;
    int position;
    int item;
  };

  int otherAxisCode() const { return axisCode_ == BGR_VALUE_AXIS ? BGR_CATEGORY_AXIS : BGR_VALUE_AXIS; }
  int labelEvery() const { return std::max(axis_.labelEveryN, 1); }

  // Returns a point of the plane behind the data: the back wall of a 3-D graph, or the plane of the backs of solid bars.
  Point3D backPoint(int along, int across) const {
    const Point3D front = edge_.point(along, across);
    return {front.x + solidOffset_, front.y - solidOffset_, context_.layout.depth};
  }

  void addLine(const Point3D& from, const Point3D& to, int lineType, int order = backmostOrder) const {
    addAxisLine(context_, axisCode_, from, to, lineType, order);
  }

  void addLines() const {
    const auto [from, to] = edge_.span;
    const int near = edge_.near;
    addLine(edge_.point(from, near), edge_.point(to, near), axis_.primaryLine);
    if (!context_.graph.isSolid) return addLine(edge_.point(from, edge_.far), edge_.point(to, edge_.far), axis_.secondaryLine);

    addLine(backPoint(from, near), backPoint(to, near), axis_.primaryLine);
    addLine(edge_.point(to, near), backPoint(to, near), axis_.primaryLine);
    if (!edge_.isVertical) addLine(edge_.point(from, near), backPoint(from, near), axis_.primaryLine);
    addLine(backPoint(from, edge_.far), backPoint(to, edge_.far), axis_.secondaryLine);
  }

  void addMarksOfScale() {
    setStep(ruler_->stepLength(edge_.span.from, edge_.span.to));
    for (const Tick& tick : ruler_->ticks()) {
      addMark(roundToPixel(ruler_->tickPosition(tick, edge_.span.from, edge_.span.to)), std::abs(tick.steps), {.tick = tick.value},
              showsItsNumber(tick));
    }
  }

  // A format without decimals makes 1 of 0.5, so that the scale would read 0, 1, 1, 2, 2. Returns whether the label of a tick shows the
  // number at which it stands. The eye does not see that a third stands beside 0.33.
  bool showsItsNumber(const Tick& tick) const {
    constexpr double negligibleShare = 0.015;
    const std::vector<Tick>& ticks = ruler_->ticks();
    const auto numberAt = [&](const Tick& at) { return context_.labels.number(labelsTextOf(axisCode_), {.tick = at.value}); };
    const std::optional<LabelNumber> number = numberAt(tick);
    if (!number || number->shown == number->exact || ticks.size() < 2) return true;

    // The steps of a logarithmic scale are multiples of the number, and those of others are equal.
    const double exactFirst = numberAt(ticks[0]).value_or(*number).exact;
    const double exactSecond = numberAt(ticks[1]).value_or(*number).exact;
    const double step = isLogarithmic(axis_.scaleType) ? number->exact : exactSecond - exactFirst;
    return std::abs(number->shown - number->exact) <= negligibleShare * std::abs(step);
  }

  void addMarksOfCategories() {
    const Slots centers = PlotFrame(context_).categoryCenters();
    if (context_.graph.categories.empty()) return;

    setStep(centers.step);
    for (int item = 1; item <= std::ssize(context_.graph.categories); item++) addMark(centers.at(item), item - 1, {.item = item});
  }

  void setStep(double step) {
    step_ = step;
    if (step != 0) stride_ = labelStride(neededSpace(), std::abs(step) * foreshortening_ * labelEvery());
  }

  // Returns how much of the axis a label needs.
  double neededSpace() const {
    const double lineHeight = style_.lineHeight();
    const double angle = toRadians(style_.angle());
    if (style_.angle() % quarterTurn != 0)
      return tightestLineSpacing * lineHeight / std::abs(edge_.isVertical ? std::cos(angle) : std::sin(angle));

    const Size largest = context_.layout.labelExtents[axisCode_];
    const double length = edge_.isVertical ? largest.cy : largest.cx;
    if (!runsAlongAxis()) return tightestLineSpacing * length;
    const double space = spaceBetweenLabels * lineHeight;
    if (!canCutLabels(context_.graph, context_.labels, axisCode_)) return length + space;

    return std::min(length, readableLength * lineHeight) + space;
  }

  // The ticks of thousands of categories would be a thick bar. On paper a line has more pixels than on the screen, and so has a tick.
  bool ticksWouldTouch() const {
    constexpr double tightestTicks = 3;
    return std::abs(step_) * foreshortening_ * labelEvery() < std::max(tightestTicks, context_.layout.majorTick / 3.0);
  }

  bool runsAlongAxis() const { return style_.angle() % halfTurn == (edge_.isVertical ? quarterTurn : 0); }

  // Adds what belongs to one tick of the scale or one category. Where its label is skipped, so are its ticks, but not its grid lines.
  void addMark(int position, int index, const LabelSubject& subject, bool mayHaveLabel = true) {
    const std::vector<int> minorPositions = minorPositionsAfter(position, subject.tick);
    if (position != edge_.span.from) addGridLine(position, axis_.majorGridLine, majorGridLines_);
    for (const int minor : minorPositions) addGridLine(minor, axis_.minorGridLine, minorGridLines_);
    if (index % labelEvery() != 0) return;

    const bool hasLabel = mayHaveLabel && index % (std::int64_t{labelEvery()} * stride_) == 0;
    if (hasLabel) labels_.push_back({context_.labels.text(labelsTextOf(axisCode_), subject), position, subject.item});
    if (axis_.majorTick == BGR_TICK_NONE || (!hasLabel && ticksWouldTouch())) return;
    addTick(position, axis_.majorTick, context_.layout.majorTick, majorTicks_);
    for (const int minor : minorPositions) addTick(minor, axis_.minorTick, context_.layout.minorTick, minorTicks_);
  }

  // Returns the positions of the minor ticks up to the next major one. Only scales have them, and no more divisions than pixels. A decade
  // has them at 2 to 9, and other steps of a scale by powers of ten have none.
  std::vector<int> minorPositionsAfter(int major, const Value& tick) const {
    std::vector<int> positions;
    if (!ruler_ || axis_.minorDivisions <= 0) return positions;

    const auto [from, to] = edge_.span;
    if (const auto* power = std::get_if<double>(&tick); power && axis_.scaleType == BGR_SCALE_LOG10) {
      const auto positionOf = [&](int factor) { return ruler_->exactPosition(*power * factor, from, to); };
      const bool isDecade = std::abs(positionOf(digitsPerDecade) - positionOf(1) - step_) < 0.5;
      for (int digit = firstMinorDigit; isDecade && digit < digitsPerDecade; digit++) positions.push_back(roundToPixel(positionOf(digit)));
      return positions;
    }
    const int divisions = std::min(axis_.minorDivisions, truncateToPixel(std::abs(step_)) + 1);
    for (int division = 1; division < divisions; division++) {
      const int position = roundToPixel(major + division * step_ / divisions);
      if ((to - position) * edge_.span.direction() >= 0) positions.push_back(position);
    }
    return positions;
  }

  // A tick is repeated on the origin line of the other axis.
  void addTick(int position, int style, int length, std::unordered_set<int>& taken) const {
    if (style == BGR_TICK_NONE || !taken.insert(position).second) return;

    const auto addAt = [&](int across) {
      const AxisSpan tick = spanOfTick(edge_, across, style, length);
      addLine(edge_.point(position, tick.from), edge_.point(position, tick.to), BGR_LINE_SOLID, frontOrder);
    };
    addAt(edge_.near);

    const Ruler* otherRuler = context_.rulers.of(otherAxisCode());
    if (!otherRuler || !showsOriginLine(context_.graph.axes[otherAxisCode()])) return;
    const AxisSpan other = edgeOfAxis(context_, otherAxisCode()).span;
    const int origin = otherRuler->baseline(other.from, other.to);
    if (origin != edge_.near && origin != edge_.far) addAt(origin);
  }

  // In a 3-D graph, a grid line runs along the wall of its own axis and along the back wall, if they exist.
  void addGridLine(int position, int lineType, std::unordered_set<int>& taken) const {
    if (!isVisibleLine(lineType) || !taken.insert(position).second) return;

    const Graph& graph = context_.graph;
    if (!graph.is3D || isVisibleLine(graph.axes[BGR_SERIES_AXIS].frame))
      addLine(backPoint(position, edge_.near), backPoint(position, edge_.far), lineType);
    if (graph.isSolid || (graph.is3D && isVisibleLine(axis_.frame)))
      addLine(edge_.point(position, edge_.near), backPoint(position, edge_.near), lineType);
  }

  // Returns the distance between two labels, less the space between them.
  int spacePerLabel() const {
    const double space = runsAlongAxis() ? spaceBetweenLabels * style_.lineHeight() : 0;
    return roundToPixel(std::abs(step_) * foreshortening_ * labelEvery() * stride_ - space);
  }

  void addLabels() {
    Size largest;
    for (const PendingLabel& label : labels_) largest = largerOf(largest, style_.extent(label.text.text));
    const int reach = edge_.isVertical ? largest.cx : largest.cy;
    if (reach > edge_.labelBand - context_.layout.labelGap() && !canCutLabels(context_.graph, context_.labels, axisCode_)) return;
    const AxisLabelPlacer placer(context_, axisCode_, edge_);

    // Slanted labels, and those of a vertical scale, take all the space up to their neighbors. The label of a
    // single category has no neighbors.
    const int largestLength = edge_.isVertical ? largest.cy : largest.cx;
    const bool takesAllSpace = placer.isSlanted() || (edge_.isVertical && ruler_);
    const int limit = takesAllSpace ? coordinateLimit : truncateToPixel(double(largestLength) * labelEvery());
    const int space = std::min(step_ == 0 ? edge_.span.length() + largestLength : spacePerLabel(), limit);

    const int objectType = objectTypeOfAxis(axisCode_);
    for (PendingLabel& label : labels_)
      placer.add(std::move(label.text), label.position, 0, space,
                 {ruler_ ? objectType : int{BGR_OBJECT_CATEGORY}, objectType, 0, label.item});
  }

  // A click on the origin line means the other axis, to which it is parallel.
  void addOriginLine() const {
    if (!ruler_ || !showsOriginLine(axis_)) return;

    const int origin = ruler_->baseline(edge_.span.from, edge_.span.to);
    addAxisLine(context_, otherAxisCode(), edge_.point(origin, edge_.near), edge_.point(origin, edge_.far), axis_.originLine, frontOrder);
  }

  const PlotContext& context_;
  int axisCode_;
  const Axis& axis_;

  // Null for an axis of categories.
  const Ruler* ruler_;
  AxisEdge edge_;
  TextStyle style_;
  int solidOffset_;
  double foreshortening_;

  // The distance from one major tick to the next, which is negative on a vertical axis.
  double step_ = 0;

  // Where there is no space for all labels, only every so many are drawn.
  int stride_ = 1;
  std::vector<PendingLabel> labels_;

  // The positions that have such a line already. An axis may have many more categories than pixels.
  std::unordered_set<int> majorTicks_;
  std::unordered_set<int> minorTicks_;
  std::unordered_set<int> majorGridLines_;
  std::unordered_set<int> minorGridLines_;
};

}  // namespace

void addAxis(const PlotContext& context, int axisCode) {
  if (isVisibleLine(context.graph.axes[axisCode].primaryLine)) AxisPainter(context, axisCode).paint();
}

}  // namespace vn::graph
