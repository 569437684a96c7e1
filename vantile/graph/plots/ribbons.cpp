// The lines of 3-D graphs, which are ribbons that reach into the depth.
#include <algorithm>
#include <cmath>

#include "vantile/graph/plots/frame.h"
#include "vantile/graph/plots/renderers.h"
#include "vantile/graph/plots/solids.h"

namespace vn::graph {
namespace {

constexpr int ordersPerRibbon = 4;
constexpr int overlayRibbonOrder = 25000;

// An item without neighbors is shown as a short level ribbon, this part of the distance between two categories long.
constexpr double stubShare = 1.0 / 8;

class RibbonRenderer {
 public:
  RibbonRenderer(const PlotContext& context, int firstOrder)
      : context_(context), frame_(context), centers_(frame_.categoryCenters()), order_(firstOrder) {}

  void addSeries(int number, DepthRange depth) {
    number_ = number;
    depth_ = depth;
    const int count = itemCountOf(series());
    for (int visited = 0; visited < count; visited++) {
      const int position = frame_.isLastCategoryFarthest() ? count - visited : visited + 1;
      if (!visibleItem(series(), position)) continue;

      const int previous = frame_.isLastCategoryFarthest() ? position + 1 : position - 1;
      if (visibleItem(series(), previous))
        addRibbon(pointOf(std::min(previous, position)), pointOf(std::max(previous, position)), series().fill, hitOfLine(number));
      if (isIsolated(series(), position)) addStub(position);
      addHitLine(position);
      addDropLines(position);
    }
  }

 private:
  const Series& series() const { return context_.graph.series[number_ - 1]; }
  int valueAt(int position) const { return frame_.positionOf(*itemAt(series(), position)); }
  Point3D pointOf(int position) const { return frame_.point(centers_.at(position), valueAt(position)); }

  // A ribbon that falls is shaded.
  void addRibbon(const Point3D& from, const Point3D& to, const Fill& fill, const HitInfo& hit) {
    const auto [front, back] = depth_;
    context_.scene.addPolygon({{from.x, from.y, front}, {from.x, from.y, back}, {to.x, to.y, back}, {to.x, to.y, front}},
                              {fill, from.y < to.y ? Tone::shade : Tone::color}, hit, {.order = order_, .isSpatial = true});
    order_ -= ordersPerRibbon;
  }

  // The stubs of the first and of the last item stay inside the plot. A single category stands in its middle.
  void addStub(int position) {
    const bool hasOneCategory = centers_.step == 0;
    const double length = stubShare * (hasOneCategory ? frame_.categories().length() : centers_.step);
    const double shareBefore = hasOneCategory ? 0.5 : position == 1 ? 0 : position == itemCountOf(series()) ? 1 : 0.5;
    const int center = centers_.at(position);
    addRibbon(frame_.point(center - std::round(length * shareBefore), valueAt(position)),
              frame_.point(center + std::round(length * (1 - shareBefore)), valueAt(position)),
              itemFill(context_.graph, series(), position), hitOfItem(number_, position));
  }

  // A click on the edge between two ribbons means the item.
  void addHitLine(int position) {
    const Point3D point = pointOf(position);
    context_.scene.addLine({{point.x, point.y, depth_.front - 1}, {point.x, point.y, depth_.back}}, {}, hitOfItem(number_, position),
                           {.isSpatial = true, .isHidden = true});
  }

  void addDropLines(int position) {
    if (position == 1) return;

    const int center = centers_.at(position);
    const int value = valueAt(position);
    if (position < itemCountOf(series()))
      addDropLine3D(context_, BGR_CATEGORY_AXIS, number_, position, frame_.point(center, value, depth_.front),
                    frame_.point(center, frame_.values().from, depth_.front));

    const int valueAxis = context_.layout.isTurned && !frame_.isSideways() ? frame_.categories().to : frame_.categories().from;
    addDropLine3D(context_, BGR_VALUE_AXIS, number_, position, frame_.point(valueAxis, value, depth_.front - 1),
                  frame_.point(center, value, depth_.front - 1));
  }

  const PlotContext& context_;
  PlotFrame frame_;
  Slots centers_;
  int order_;

  // The series that is being added.
  int number_ = 0;
  DepthRange depth_;
};

// Overlays lie in front of all other series.
void addRibbonsOf(const PlotContext& context, bool isOverlay) {
  const Graph& graph = context.graph;
  const DepthSlots depths = depthSlotsOf(context);
  RibbonRenderer renderer(context, isOverlay ? overlayRibbonOrder : dataOrder);

  int seriesBehind = isOverlay ? int(std::ranges::count(graph.series, false, &Series::isOverlay)) : 0;
  for (int number = int(graph.series.size()); number >= 1; number--) {
    if (graph.series[number - 1].isOverlay != isOverlay) continue;
    const int front = depths.front(seriesBehind++);
    renderer.addSeries(number, {front, front + depths.thickness});
  }
}

}  // namespace

void addRibbons(const PlotContext& context) { addRibbonsOf(context, /*isOverlay=*/false); }
void addOverlayRibbons(const PlotContext& context) { addRibbonsOf(context, /*isOverlay=*/true); }

}  // namespace vn::graph
