// Pies. Each series is a ring, with the first one innermost, and each positive value is a slice.
#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "vantile/graph/paint/pielabels.h"
#include "vantile/graph/paint/spacing.h"
#include "vantile/graph/plots/axisedge.h"
#include "vantile/graph/plots/frame.h"
#include "vantile/graph/plots/renderers.h"
#include "vantile/graph/plots/solids.h"

namespace vn::graph {
namespace {

// The painter type of the labels of a pie, which is no BgrObjectType.
constexpr int pieLabelPainter = 12;

// A thick slice takes three orders, and rings that lie further back have greater ones.
constexpr int ordersPerRing = 3;

class PieRenderer {
 public:
  explicit PieRenderer(const PlotContext& context)
      : context_(context),
        graph_(context.graph),
        center_(context.layout.center),
        ringCount_(int(graph_.series.size())),
        radius_(pieRadius(graph_, context.layout)) {
    const double depth = 2 * radius_ * graph_.depthPercent / 100;
    const double thickness = seriesDepth(graph_, truncateToPixel(depth));
    const int back = truncateToPixel(depth - 0.5 - graph_.gapPercent / 100.0 * thickness) - 1;
    depths_ = {back - roundToPixel(thickness), roundToPixel(thickness), seriesPitch(graph_, thickness)};
  }

  void addRing(int number) {
    const std::vector<PieSlice> slices = slicesOf(graph_.series[number - 1]);
    if (slices.empty()) return;

    for (const PieSlice& slice : slices) addItem(number, slice);
    if (ringCount_ > 1) addRingLabel(number);
  }

  // Call this after the last ring. Where the labels do not fit beside each other, those of the largest slices are drawn.
  void addLabels() {
    std::ranges::stable_sort(labels_, std::greater(), &PendingLabel::importance);
    std::vector<PieLabel> labels;
    for (const PendingLabel& label : labels_) labels.push_back({label.text.text, label.slice});

    const auto places = PieLabelPlacer(graph_, context_.layout, std::move(labels)).place(context_.layout);
    for (std::size_t index = 0; index < places.size(); index++) {
      if (places[index]) addLabel(labels_[index], *places[index]);
    }
  }

 private:
  struct PendingLabel {
    LabelSubject subject;
    vm::FormattedValue text;
    PieSlice slice;

    // The leader runs from the text to this point of the front of a ring.
    Point3D target;
    HitInfo hit;

    // All rings are equally important.
    double importance() const { return slice.angle(); }
  };

  PendingLabel pendingLabel(const LabelSubject& subject, const PieSlice& slice, const Point3D& target, const HitInfo& hit) const {
    return {subject, context_.labels.text(BGR_TEXT_PIE_LABELS, subject), slice, target, hit};
  }

  // The rings of a flat pie are equally wide, and those of a thick one have equal areas.
  double outerRadius(int number) const {
    const double share = double(number) / ringCount_;
    return radius_ * (graph_.is3D ? std::sqrt(share) : share);
  }

  int frontOf(int number) const { return depths_.front(ringCount_ - number); }

  void addItem(int number, const PieSlice& item) {
    const Series& series = graph_.series[number - 1];
    const int position = item.position;
    const double radius = roundToPixel(outerRadius(number));
    const Slice slice{centerOfSlice(series, item, radius, center_), radius, item.startAngle, item.endAngle};

    Body body{itemFill(graph_, series, position), hitOfItem(number, position), backmostOrder};
    if (graph_.is3D) {
      body.order = number * ordersPerRing;
      addThickSlice(context_.scene, slice, {frontOf(number), frontOf(number) + depths_.thickness}, body);
    } else {
      addSlice(context_.scene, slice, body);
    }

    if (ringCount_ > 1) return;
    labels_.push_back(pendingLabel({number, position}, item, pointOnCircle(slice.center, radius / 2, item.middle()), body.hit));
  }

  void addRingLabel(int number) {
    const PieSlice slice = sliceOfRingLabel(number, ringCount_);
    const Point3D target = pointOnCircle(center_, (outerRadius(number - 1) + outerRadius(number)) / 2, slice.middle());
    labels_.push_back(pendingLabel({.series = number}, slice, target, hitOfLine(number)));
  }

  // Adds a label and its leader.
  void addLabel(const PendingLabel& label, const PlacedPieLabel& placed) {
    const Point3D& target = label.target;
    const Paint paint = linePaint(graph_.fill.color);
    const Point rimEnd = placed.bend.value_or(placed.anchor);
    if (graph_.is3D)
      context_.scene.addLeader(rimEnd, {target.x, target.y, frontOf(label.subject.series) - 1}, paint, label.hit, {});
    else
      context_.scene.addLine({roundToPixel(target), rimEnd}, paint, label.hit, {frontOrder});
    if (placed.bend) context_.scene.addLine({rimEnd, placed.anchor}, paint, label.hit, {frontOrder});

    vm::FormattedValue text = label.text;
    text.text = placed.text;

    // Without a box, a click would be looked for below the first line.
    const bool hasBox = placed.position != placed.anchor;
    context_.scene.addLabel(placed.position, {std::move(text), placed.style, hasBox ? std::optional(placed.bounds) : std::nullopt},
                            {label.hit.clickedType, pieLabelPainter, label.subject.series, label.subject.item}, {frontOrder});
  }

  const PlotContext& context_;
  const Graph& graph_;
  Point center_;
  int ringCount_;

  // That of the outermost ring.
  double radius_;
  DepthSlots depths_;

  std::vector<PendingLabel> labels_;
};

}  // namespace

void addPie(const PlotContext& context) {
  PieRenderer renderer(context);
  for (int number = int(context.graph.series.size()); number >= 1; number--) renderer.addRing(number);
  renderer.addLabels();
}

}  // namespace vn::graph
