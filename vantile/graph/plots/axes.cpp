// The category axis and the value axis.
#include "vantile/graph/plots/axes.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

#include "vantile/graph/paint/picture.h"
#include "vantile/graph/paint/spacing.h"
#include "vantile/graph/plots/axisedge.h"

namespace vn::graph {
namespace {

// These count in line heights. A longer name can be cut to its readable length, but names with numbers often differ only at their ends.
constexpr double readableLength = 3;
constexpr double readableLengthWithDigits = 5;

double foreshorteningOf(const AxisEdge& edge, const View3D& view) {
  return view.shortening(edge.point(edge.span.from, edge.near), edge.point(edge.span.to, edge.near));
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
  std::int64_t stepsPerLabel() const { return std::int64_t{labelEvery()} * stride_; }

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
    std::vector<int> labelledSteps;
    for (std::size_t i = 0; i < ruler_->ticks().size(); i++) {
      const Tick& tick = ruler_->ticks()[i];
      const auto isTooClose = [&](int other) { return std::abs(std::int64_t{tick.steps} - other) < stepsPerLabel(); };
      const bool hasLabel = tick.steps % labelEvery() == 0 && std::ranges::none_of(labelledSteps, isTooClose) && showsItsNumber(i);
      if (hasLabel) labelledSteps.push_back(tick.steps);
      const int position = roundToPixel(ruler_->tickPosition(tick, edge_.span.from, edge_.span.to));
      addMark(position, tick.steps, hasLabel, {.tick = tick.value}, minorPositionsAfter(i, position));
    }
  }

  // A format without decimals makes 1 of 0.5, so that the scale reads 0, 1, 1, 2, 2. Returns whether the label of a tick shows the number
  // at which it stands. The eye does not see that a third stands beside 0.33.
  bool showsItsNumber(std::size_t index) const {
    constexpr double negligibleShareOfStep = 0.015;
    const std::vector<Tick>& ticks = ruler_->ticks();
    const auto numberAt = [&](std::size_t tick) { return context_.labels.number(labelsTextOf(axisCode_), {.tick = ticks[tick].value}); };
    const std::optional<LabelNumber> number = numberAt(index);
    if (!number || number->shown == number->exact || ticks.size() < 2) return true;

    // The steps of a logarithmic scale are multiples of the number.
    const double difference = std::abs(number->shown - number->exact);
    if (isLogarithmic(axis_.scaleType)) return difference <= negligibleShareOfStep * std::abs(number->exact);

    // The first tick below the origin follows the highest one.
    const std::size_t neighbor = index == 0 ? 1 : ticks[index].steps == -1 ? 0 : index - 1;
    const double step = std::abs(number->exact - numberAt(neighbor).value_or(*number).exact);
    return difference <= negligibleShareOfStep * step;
  }

  void addMarksOfCategories() {
    const Slots centers = PlotFrame(context_).categoryCenters();
    if (context_.graph.categories.empty()) return;

    setStep(centers.step);
    const bool haveLines = edge_.isVertical && style_.angle() == 0 && context_.layout.labelExtents[axisCode_].cy > style_.lineHeight();
    if (haveLines) stride_ = strideOfNamesWithLines();
    for (int item = 1; item <= std::ssize(context_.graph.categories); item++)
      addMark(centers.at(item), item - 1, (item - 1) % stepsPerLabel() == 0, {.item = item});
  }

  void setStep(double step) {
    step_ = step;
    if (step != 0) stride_ = labelStride(readableRoom(), std::abs(step) * foreshortening_ * labelEvery());
  }

  // One name with many lines beside the axis displaces only its neighbors. Returns the smallest stride with which no two names touch.
  int strideOfNamesWithLines() const {
    std::vector<int> heights;
    for (int item = 1; item <= std::ssize(context_.graph.categories); item++)
      heights.push_back(style_.extent(context_.labels.text(labelsTextOf(axisCode_), {.item = item}).text).cy);

    const auto fits = [&](int stride) {
      const std::size_t advance = std::size_t(stride) * labelEvery();
      const double distance = std::abs(step_) * foreshortening_ * double(advance);
      for (std::size_t next = advance; next < heights.size(); next += advance)
        if (tightestLineSpacing * (heights[next - advance] + heights[next]) / 2 > distance) return false;
      return true;
    };
    int stride = 1;
    while (stride < stride_ && !fits(stride)) stride++;
    return stride;
  }

  // Returns how much of the axis a label needs.
  double readableRoom() const {
    const double lineHeight = style_.lineHeight();
    if (style_.angle() % quarterTurn != 0) return tightestLineSpacing * lineHeight / sineBetweenLabelsAndAxis();

    const Size largest = context_.layout.labelExtents[axisCode_];
    const double length = edge_.isVertical ? largest.cy : largest.cx;
    if (!runsAlongAxis()) return tightestLineSpacing * length;
    const double space = spaceBetweenLabels * lineHeight;
    if (!canCutLabels(context_.graph, context_.labels, axisCode_)) return length + space;

    const std::string name = context_.labels.text(labelsTextOf(axisCode_), {.item = 1}).text;
    const bool hasDigits = name.find_first_of("0123456789") != name.npos;
    return std::min(length, (hasDigits ? readableLengthWithDigits : readableLength) * lineHeight) + space;
  }

  // In a 3-D graph, the axis itself leans as well.
  double sineBetweenLabelsAndAxis() const {
    constexpr double smallestSine = 1e-3;
    const auto shown = [&](int along) {
      const Point3D point = edge_.point(along, edge_.near);
      return context_.graph.is3D ? context_.layout.view.project(point) : point;
    };
    const Point3D from = shown(edge_.span.from);
    const Point3D to = shown(edge_.span.to);
    const double length = std::max(std::hypot(to.x - from.x, to.y - from.y), 1.0);
    const double angle = toRadians(style_.angle());
    return std::max(std::abs((to.x - from.x) / length * std::sin(angle) + (to.y - from.y) / length * std::cos(angle)), smallestSine);
  }

  // The ticks of thousands of categories would be a thick bar. On paper they are as thick as on the screen, and so have more pixels.
  double tightestTicks() const { return std::max(3.0, context_.layout.majorTick / 3.0); }
  bool ticksWouldTouch() const { return std::abs(step_) * foreshortening_ * labelEvery() < tightestTicks(); }

  bool runsAlongAxis() const { return style_.angle() % halfTurn == (edge_.isVertical ? quarterTurn : 0); }

  // Adds what belongs to one tick of the scale or one category. Where its label is skipped, so are its ticks, but not its grid lines.
  void addMark(int position, int index, bool hasLabel, const LabelSubject& subject, const std::vector<int>& minorPositions = {}) {
    if (position != edge_.span.from) addGridLine(position, axis_.majorGridLine, majorGridLines_);
    for (const int minor : minorPositions) addGridLine(minor, axis_.minorGridLine, minorGridLines_);
    if (index % labelEvery() != 0) return;

    if (hasLabel) labels_.push_back({context_.labels.text(labelsTextOf(axisCode_), subject), position, subject.item});
    if (axis_.majorTick == BGR_TICK_NONE || (!hasLabel && ticksWouldTouch())) return;
    addTick(position, axis_.majorTick, context_.layout.majorTick, majorTicks_);
    for (const int minor : minorPositions) addTick(minor, axis_.minorTick, context_.layout.minorTick, minorTicks_);
  }

  // Returns the positions of the minor ticks from a tick of the scale, which stands at `major`, up to the next one.
  std::vector<int> minorPositionsAfter(std::size_t tick, int major) const {
    if (axis_.minorDivisions <= 0) return {};
    if (axis_.scaleType == BGR_SCALE_LOG10 && axis_.dataType == BGR_DATA_NUMBER) return minorPositionsInDecadesAfter(tick);

    // There are no more divisions than pixels.
    const int divisions = std::min(axis_.minorDivisions, truncateToPixel(std::abs(step_)) + 1);
    std::vector<int> positions;
    for (int division = 1; division < divisions; division++) {
      const int position = roundToPixel(major + division * step_ / divisions);
      if ((edge_.span.to - position) * edge_.span.direction() >= 0) positions.push_back(position);
    }
    return positions;
  }

  // The minor ticks of a decade stand at the multiples of its power of ten. If a step has several decades with little space, only the
  // powers of ten between the major ticks have one, or none at all.
  std::vector<int> minorPositionsInDecadesAfter(std::size_t tick) const {
    constexpr double roundingError = 1e-9;
    if (tick + 1 >= ruler_->ticks().size()) return {};

    // A scale from 0 begins at 1.
    const double number = std::get<double>(ruler_->ticks()[tick].value);
    const double low = number > 0 ? std::log10(number) : 0;
    const double high = std::log10(std::get<double>(ruler_->ticks()[tick + 1].value));
    const double decadeLength = std::abs(step_) / (high - low);
    const bool isOneDecade = high - low <= 1 + roundingError;
    if (!isOneDecade && decadeLength < tightestTicks()) return {};

    const double smallestDistance = decadeLength * (1 - std::log10(9));
    const int lastDigit = isOneDecade || smallestDistance >= tightestTicks() ? 9 : 1;
    std::vector<int> positions;
    for (double decade = std::floor(low); decade < high; decade++) {
      for (int digit = 1; digit <= lastDigit; digit++) {
        const double logarithm = decade + std::log10(digit);
        if (logarithm > low + roundingError && logarithm < high - roundingError)
          positions.push_back(roundToPixel(ruler_->exactPosition(std::pow(10, logarithm), edge_.span.from, edge_.span.to)));
      }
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
  int roomPerLabel() const {
    const double space = runsAlongAxis() ? spaceBetweenLabels * style_.lineHeight() : 0;
    return roundToPixel(std::abs(step_) * foreshortening_ * labelEvery() * stride_ - space);
  }

  void addLabels() {
    Size largest;
    for (const PendingLabel& label : labels_) largest = largerOf(largest, style_.extent(label.text.text));
    const int reach = edge_.isVertical ? largest.cx : largest.cy;
    if (reach > edge_.labelBand - context_.layout.labelGap() && !canCutLabels(context_.graph, context_.labels, axisCode_)) return;
    const AxisLabelPlacer placer(context_, axisCode_, edge_);

    // Slanted labels, and those of a vertical scale, take all the room up to their neighbors. The label of a
    // single category has no neighbors.
    const int largestLength = edge_.isVertical ? largest.cy : largest.cx;
    const bool takesAllRoom = placer.isSlanted() || (edge_.isVertical && ruler_);
    const int limit = takesAllRoom ? coordinateLimit : truncateToPixel(double(largestLength) * labelEvery());
    const int room = std::min(step_ == 0 ? edge_.span.length() + largestLength : roomPerLabel(), limit);

    const int objectType = objectTypeOfAxis(axisCode_);
    for (PendingLabel& label : labels_)
      placer.add(std::move(label.text), label.position, 0, room,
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

  // Where there is no room for all labels, only every so many are drawn.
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
