// Pies. Each series is a ring, with the first one innermost, and each positive value is a slice.
#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <numbers>
#include <optional>
#include <utility>
#include <vector>

#include "vantile/graph/paint/spacing.h"
#include "vantile/graph/plots/axisedge.h"
#include "vantile/graph/plots/frame.h"
#include "vantile/graph/plots/renderers.h"
#include "vantile/graph/plots/solids.h"

namespace vn::graph {
namespace {

// The first slice begins at the top.
constexpr double topAngle = std::numbers::pi / 2;

// The labels of a flat pie stand on a circle that is this much larger than the pie.
constexpr double labelCircleFactor = 1.1;

// The painter type of the labels of a pie, which is no BgrObjectType.
constexpr int pieLabelPainter = 12;

// A thick slice takes three orders, and rings that lie further back have greater ones.
constexpr int ordersPerRing = 3;

double explodeShare(const Item& item) { return styleOf(item).explodePercent / 100.0; }

// Returns the radius that leaves space for the slices that are pulled out.
double radiusWithoutExplosion(const Graph& graph, int radius) {
  if (radius <= 0) return 1;

  double maxShare = 0;
  for (int number = 1; number <= std::ssize(graph.series); number++) {
    const double ringShare = std::sqrt(double(number) / double(graph.series.size()));
    for (const auto& item : graph.series[number - 1].items)
      if (item) maxShare = std::max(maxShare, explodeShare(*item) * ringShare);
  }
  return radius / (1 + maxShare);
}

// The sum is a long double, so that it cannot overflow.
long double positiveSumOf(const Series& series) {
  long double sum = 0;
  for (int position = 1; position <= itemCountOf(series); position++) sum += sliceSizeAt(series, position);
  return sum;
}

class PieRenderer {
 public:
  explicit PieRenderer(const PlotContext& context)
      : context_(context),
        graph_(context.graph),
        center_(context.layout.center),
        ringCount_(int(graph_.series.size())),
        fullRadius_(context.layout.pieDiameter / 2),
        radius_(radiusWithoutExplosion(graph_, fullRadius_)),
        labelFormat_(graph_.texts[BGR_TEXT_PIE_LABELS]) {
    const double depth = 2 * radius_ * graph_.depthPercent / 100;
    const double thickness = seriesDepth(graph_, truncateToPixel(depth));
    const int back = truncateToPixel(depth - 0.5 - graph_.gapPercent / 100.0 * thickness) - 1;
    depths_ = {back - roundToPixel(thickness), roundToPixel(thickness), seriesPitch(graph_, thickness)};
  }

  void addRing(int number) {
    const Series& series = graph_.series[number - 1];
    const long double sum = positiveSumOf(series);
    if (sum <= 0) return;

    double angle = topAngle;
    for (int position = 1; position <= itemCountOf(series); position++) {
      const double value = sliceSizeAt(series, position);
      if (value == 0) continue;

      const double endAngle = angle + 2 * std::numbers::pi * double(value / sum);
      addItem(number, position, angle, endAngle);
      angle = endAngle;
    }
    if (ringCount_ > 1) addRingLabel(number);
  }

  // Call this after the last ring. The labels get smaller until none covers another, but not below three quarters of their height. One that
  // would still cover that of a larger slice is left out.
  void addLabels() {
    std::ranges::stable_sort(labels_, std::greater(), &PendingLabel::sliceAngle);
    int& height = labelFormat_.font.height;
    const int smallestHeight = std::abs(height) * 3 / 4;
    std::vector<PlacedLabel> placedLabels = placeLabels();
    while (placedLabels.size() < labels_.size() && labelFormat_.autoSize && std::abs(height) > smallestHeight) {
      height += height > 0 ? -1 : 1;
      placedLabels = placeLabels();
    }
    for (const PlacedLabel& placed : placedLabels) addLabel(placed);
  }

 private:
  struct PendingLabel {
    LabelSubject subject;
    vm::FormattedValue text;

    // The leader runs from the anchor of the text to this point of the front of a ring.
    Point3D target;
    Point anchor;
    HitInfo hit;
    double sliceAngle;
  };

  struct PlacedLabel {
    const PendingLabel& label;
    Point anchor;
    Rect bounds;
    bool isCut;
  };

  // The rings of a flat pie are equally wide, and those of a thick one have equal areas.
  double outerRadius(int number) const {
    const double share = double(number) / ringCount_;
    return radius_ * (graph_.is3D ? std::sqrt(share) : share);
  }

  int frontOf(int number) const { return depths_.front(ringCount_ - number); }

  void addItem(int number, int position, double startAngle, double endAngle) {
    const Series& series = graph_.series[number - 1];
    const double radius = roundToPixel(outerRadius(number));
    const double middle = (startAngle + endAngle) / 2;
    const Point3D shift = pointOnCircle({}, radius * explodeShare(*itemAt(series, position)), middle);
    const Slice slice{{center_.x + truncateToPixel(shift.x), center_.y + truncateToPixel(shift.y)}, radius, startAngle, endAngle};

    Body body{itemFill(graph_, series, position), hitOfItem(number, position), backmostOrder};
    if (graph_.is3D) {
      body.order = number * ordersPerRing;
      addThickSlice(context_.scene, slice, {frontOf(number), frontOf(number) + depths_.thickness}, body);
    } else {
      addSlice(context_.scene, slice, body);
    }

    if (ringCount_ > 1) return;
    const Point3D anchor = graph_.is3D ? pointOnCircle(slice.center, radius, middle) : onLabelCircle(middle);
    addPendingLabel({number, position}, pointOnCircle(slice.center, radius / 2, middle), anchor, body.hit, endAngle - startAngle);
  }

  // A thick pie appears smaller than it is, which leaves the space for the leaders.
  Point3D onLabelCircle(double angle) const { return pointOnCircle(center_, fullRadius_ * (graph_.is3D ? 1 : labelCircleFactor), angle); }

  // The labels of the rings are spread over the right half of the pie.
  void addRingLabel(int number) {
    const double angle = topAngle + std::numbers::pi * number / (ringCount_ + 1);
    const Point3D target = pointOnCircle(center_, (outerRadius(number - 1) + outerRadius(number)) / 2, angle);
    addPendingLabel({.series = number}, target, onLabelCircle(angle), hitOfLine(number), 2 * std::numbers::pi);
  }

  void addPendingLabel(const LabelSubject& subject, const Point3D& target, const Point3D& anchor, const HitInfo& hit, double sliceAngle) {
    vm::FormattedValue text = context_.labels.text(BGR_TEXT_PIE_LABELS, subject);
    if (!text.text.empty()) labels_.push_back({subject, std::move(text), target, roundToPixel(anchor), hit, sliceAngle});
  }

  // Returns the labels for which there is space. An earlier one takes precedence over a later one.
  std::vector<PlacedLabel> placeLabels() const {
    std::vector<PlacedLabel> placedLabels;
    const int lineHeight = TextStyle(labelFormat_).lineHeight();
    for (const PendingLabel& label : labels_) {
      const PlacedLabel placed = place(label);
      const auto isCovered = [&](const PlacedLabel& other) { return wouldCover(placed.bounds, other.bounds, lineHeight); };
      if (std::ranges::none_of(placedLabels, isCovered)) placedLabels.push_back(placed);
    }
    return placedLabels;
  }

  // The label reaches away from the pie.
  PlacedLabel place(const PendingLabel& label) const {
    Rect bounds = styleOfLabelAt(label.anchor).boundsAt(label.anchor, label.text.text);
    const bool isCut = ringCount_ > 1 && bounds.width() > context_.layout.pieLabelWidth();
    if (isCut) bounds.right = bounds.left + context_.layout.pieLabelWidth();
    const Point anchor = moveIntoArea(label.anchor, bounds);
    return {label, anchor, bounds.offsetRect(anchor.x - label.anchor.x, anchor.y - label.anchor.y), isCut};
  }

  // Lines of text may touch, because their characters are lower than the lines. Two labels on the same line would read as one.
  static bool wouldCover(const Rect& label, const Rect& other, int lineHeight) {
    const int allowedOverlap = truncateToPixel((1 - tightestLineSpacing) * lineHeight);
    const int space = lineHeight / 4;
    const Rect core{label.left - space, label.top + allowedOverlap, label.right + space, label.bottom - allowedOverlap};
    return !core.intersectRect(other).isRectEmpty();
  }

  void addLabel(const PlacedLabel& placed) {
    const auto& [subject, text, target, wantedAnchor, hit, sliceAngle] = placed.label;
    const Paint paint = linePaint(graph_.fill.color);
    if (graph_.is3D)
      context_.scene.addLeader(placed.anchor, {target.x, target.y, frontOf(subject.series) - 1}, paint, hit, {});
    else
      context_.scene.addLine({roundToPixel(target), placed.anchor}, paint, hit, {frontOrder});
    context_.scene.addLabel(placed.anchor, {text, styleOfLabelAt(wantedAnchor), placed.isCut ? std::optional(placed.bounds) : std::nullopt},
                            {hit.clickedType, pieLabelPainter, subject.series, subject.item}, {frontOrder});
  }

  TextStyle styleOfLabelAt(Point anchor) const {
    TextFormat format = labelFormat_;
    format.alignment = anchor.x <= center_.x ? BGR_ALIGN_RIGHT : BGR_ALIGN_LEFT;
    const bool isAbove = graph_.is3D ? anchor.y <= center_.y : anchor.y < center_.y;
    format.anchor = isAbove ? VerticalAnchor::bottom : VerticalAnchor::top;
    return TextStyle(format);
  }

  // The layout leaves space for labels that touch the rim. One that stands further out could reach into the legend or out of the picture.
  Point moveIntoArea(Point anchor, const Rect& label) const {
    const Rect& area = context_.layout.area;
    return {anchor.x + std::max(area.left - label.left, 0) - std::max(label.right - area.right, 0),
            anchor.y + std::max(area.top - label.top, 0) - std::max(label.bottom - area.bottom, 0)};
  }

  const PlotContext& context_;
  const Graph& graph_;
  Point center_;
  int ringCount_;

  // The radius that the layout has space for, and that of the outermost ring.
  int fullRadius_;
  double radius_;
  DepthSlots depths_;

  TextFormat labelFormat_;
  std::vector<PendingLabel> labels_;
};

}  // namespace

void addPie(const PlotContext& context) {
  PieRenderer renderer(context);
  for (int number = int(context.graph.series.size()); number >= 1; number--) renderer.addRing(number);
  renderer.addLabels();
}

}  // namespace vn::graph
