// The box of a 3-D graph, and the series axis that leads into its depth.
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <numeric>
#include <vector>

#include "vantile/graph/paint/picture.h"
#include "vantile/graph/paint/spacing.h"
#include "vantile/graph/plots/axes.h"
#include "vantile/graph/plots/axisedge.h"

namespace vn::graph {
namespace {

// Adds the wall of an axis, which has four corners. A click on it means the graph.
void addWall(const PlotContext& context, int axisCode, std::vector<Point3D> corners) {
  const Axis& axis = context.graph.axes[axisCode];
  if (!isVisibleLine(axis.primaryLine) || !isVisibleLine(axis.frame)) return;

  const HitInfo hit{.item = wholeSeries};
  if (axis.shadeBackEdge) context.scene.addPolygon(corners, {context.graph.fill, Tone::shade}, hit, {.isSpatial = true});
  corners.push_back(corners.front());
  context.scene.addLine(corners, linePaint(context.graph.fill.color, axis.frame), hit, {.isSpatial = true});
}

void addWallAlongEdge(const PlotContext& context, int axisCode) {
  const AxisEdge edge = edgeOfAxis(context, axisCode);
  const auto [from, to] = edge.span;
  const int depth = context.layout.depth;
  addWall(context, axisCode,
          {edge.point(from, edge.near, depth), edge.point(to, edge.near, depth), edge.point(to, edge.near), edge.point(from, edge.near)});
}

Slots seriesSlotsOf(const PlotContext& context) {
  const double step = context.layout.depth / (double(context.graph.series.size()) + 1);
  return {step, step};
}

// Adds the lines of the series axis, and its grid on the floor and on the side wall.
void addSeriesLines(const PlotContext& context) {
  const Graph& graph = context.graph;
  const Axis& axis = graph.axes[BGR_SERIES_AXIS];
  const AxisEdge floor = edgeOfAxis(context, horizontalAxisOf(graph));
  const AxisEdge side = edgeOfAxis(context, verticalAxisOf(graph));
  if (isVisibleLine(axis.primaryLine)) {
    const int depth = context.layout.depth;
    addAxisLine(context, BGR_SERIES_AXIS, {side.near, floor.near}, {side.near, floor.near, depth}, axis.primaryLine);
    addAxisLine(context, BGR_SERIES_AXIS, {side.near, floor.far}, {side.near, floor.far, depth}, axis.secondaryLine);
  }

  const Slots slots = seriesSlotsOf(context);
  for (int slot = 1; slot <= std::ssize(graph.series); slot++) {
    const int z = slots.at(slot);
    if (z == slots.at(slot - 1)) continue;

    const Point3D corner(side.near, floor.near, z);
    if (isVisibleLine(graph.axes[horizontalAxisOf(graph)].frame))
      addAxisLine(context, BGR_SERIES_AXIS, corner, {side.far, floor.near, z}, axis.majorGridLine);
    if (isVisibleLine(graph.axes[verticalAxisOf(graph)].frame))
      addAxisLine(context, BGR_SERIES_AXIS, corner, {side.near, floor.far, z}, axis.majorGridLine);
  }
}

// Returns the positions of the series from the front to the back. Overlays stand in front.
std::vector<int> seriesByDepth(const Graph& graph) {
  std::vector<int> numbers(graph.series.size());
  std::iota(numbers.begin(), numbers.end(), 1);
  std::ranges::stable_partition(numbers, [&](int number) { return graph.series[number - 1].isOverlay; });
  return numbers;
}

// Returns how many series to advance from one label to the next, so that they do not cover each other. The labels stand at `corner`, moved
// into the depth.
int seriesLabelStride(const PlotContext& context, Point3D corner, const Slots& slots, Size largest) {
  const auto labelAt = [&](int slot) { return context.layout.view.project({corner.x, corner.y, slots.exact(slot)}); };
  const double slotCount = double(context.graph.series.size());
  const Point3D first = labelAt(1);
  const Point3D last = labelAt(int(slotCount));
  return std::min(labelStride(tightestLineSpacing * largest.cy, std::abs(last.y - first.y) / (slotCount - 1)),
                  labelStride(largest.cx, std::abs(last.x - first.x) / (slotCount - 1)));
}

}  // namespace

void addWalls(const PlotContext& context) {
  const auto [left, top, right, bottom] = context.layout.plot;
  const int depth = context.layout.depth;
  addWall(context, BGR_SERIES_AXIS, {{left, top, depth}, {right, top, depth}, {right, bottom, depth}, {left, bottom, depth}});
  addWallAlongEdge(context, BGR_CATEGORY_AXIS);
  addWallAlongEdge(context, BGR_VALUE_AXIS);
  addSeriesLines(context);
}

void addSeriesAxis(const PlotContext& context) {
  const Graph& graph = context.graph;
  const Axis& axis = graph.axes[BGR_SERIES_AXIS];
  if (!isVisibleLine(axis.primaryLine)) return;

  const auto textOf = [&](int number) { return context.labels.text(BGR_TEXT_SERIES_LABELS, {.series = number}); };
  const std::vector<int> numbers = seriesByDepth(graph);
  const TextStyle style(graph.texts[BGR_TEXT_SERIES_LABELS]);
  Size largest;
  for (const int number : numbers) largest = largerOf(largest, style.extent(textOf(number).text));

  const AxisEdge edge = edgeOfAxis(context, BGR_SERIES_AXIS);
  const AxisLabelPlacer placer(context, BGR_SERIES_AXIS, edge);
  const AxisSpan tick = spanOfTick(edge, edge.near, axis.majorTick, context.layout.majorTick);
  const int floor = edgeOfAxis(context, horizontalAxisOf(graph)).near;
  const Slots slots = seriesSlotsOf(context);
  const int stride = numbers.size() > 1 ? seriesLabelStride(context, {edge.near, floor}, slots, largest) : 1;
  const int space = placer.isSlanted() ? edge.span.length() : largest.cy;
  for (int index = 0; index < std::ssize(numbers); index++) {
    const int number = numbers[index];
    const int z = slots.at(index + 1);
    if (index % (std::int64_t{std::max(axis.labelEveryN, 1)} * stride) == 0)
      placer.add(textOf(number), floor, z, space, {BGR_OBJECT_SERIES, objectTypeOfAxis(BGR_SERIES_AXIS), number, 0});
    if (axis.majorTick != BGR_TICK_NONE) addAxisLine(context, BGR_SERIES_AXIS, {tick.from, floor, z}, {tick.to, floor, z}, BGR_LINE_SOLID);
  }
}

}  // namespace vn::graph
