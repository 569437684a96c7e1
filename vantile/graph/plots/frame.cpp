#include "vantile/graph/plots/frame.h"

#include "vantile/graph/paint/spacing.h"

namespace vn::graph {

PlotFrame::PlotFrame(const PlotContext& context)
    : context_(context),
      isSideways_(context.graph.graphClass() == GraphClass::bar),
      categories_(isSideways_ ? verticalSpan(context.layout.plot) : horizontalSpan(context.layout.plot)),
      values_(isSideways_ ? horizontalSpan(context.layout.plot) : verticalSpan(context.layout.plot)) {}

Slots PlotFrame::categoryCenters() const {
  const Graph& graph = context_.graph;
  const int length = categories_.length();
  if (isSideways_ || graph.graphClass() == GraphClass::column) {
    const double step = categoryStep(graph, length);
    const int firstCenter = int(step + categoryGap(graph, length)) / 2;
    return {double(categories_.from + categories_.direction() * firstCenter), categories_.direction() * step};
  }

  const int count = maxItemCount(graph);
  if (count <= 1) return {double(categories_.from + length / 2), 0};
  return {double(categories_.from), double(length) / (count - 1)};
}

const Item* PlotFrame::itemWithBar(const Series& series, int position) const {
  const Item* const item = visibleItem(series, position);
  return item && isOnScale(context_.graph.axes[BGR_VALUE_AXIS], item->value) ? item : nullptr;
}

DepthSlots depthSlotsOf(const PlotContext& context) {
  const Graph& graph = context.graph;
  const bool hasBars = graph.graphClass() == GraphClass::bar;
  const double depth = (context.layout.plot.width() - (hasBars ? 0 : 2)) * (graph.depthPercent / 100.0);
  const double thickness = seriesDepth(graph, truncateToPixel(depth));
  const double gap = graph.gapPercent / 100.0 * thickness + 0.5;
  return {truncateToPixel(depth - 1 - gap - thickness), truncateToPixel(thickness), seriesPitch(graph, thickness)};
}

void addDropLine(const PlotContext& context, int axisCode, const Point3D& from, const Point3D& to, const HitInfo& hit, int order) {
  const int lineType = context.graph.axes[axisCode].dropLines;
  if (isVisibleLine(lineType)) context.scene.addLine({from, to}, linePaint(context.graph.fill.color, lineType), hit, {order});
}

void addDropLine3D(const PlotContext& context, int axisCode, int series, int item, const Point3D& from, const Point3D& to) {
  const Graph& graph = context.graph;
  const int lineType = graph.axes[axisCode].dropLines;
  if (!isVisibleLine(lineType)) return;

  const Paint paint = linePaint(itemFill(graph, graph.series[series - 1], item).background, lineType);
  context.scene.addLine({from, to}, paint, hitOfItem(series, item), {.isSpatial = true});
}

}  // namespace vn::graph
