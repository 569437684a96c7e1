#include "vantile/graph/paint/spacing.h"

#include <algorithm>
#include <cmath>

#include "vantile/graph/model/data.h"
#include "vantile/graph/scene/view.h"

namespace vn::graph {

namespace {

double gapFraction(const Graph& graph) { return graph.gapPercent / 100.0; }
double overlapFraction(const Graph& graph) { return graph.overlapPercent / 100.0; }

// The number of bars that stand side by side in each category.
double barsPerGroup(const Graph& graph) {
  if (graph.is3D || graph.isStacked) return 1;
  return std::max(1, int(graph.series.size()) - leadingOverlayCount(graph));
}

}  // namespace

double barThickness(const Graph& graph, int span) {
  const double groups = maxItemCount(graph);
  if (groups == 0) return -1;

  const double bars = barsPerGroup(graph);
  const double barsWide = graph.isSolid ? bars : bars - (bars - 1) * overlapFraction(graph);
  return span / (groups * barsWide + (groups + 1) * gapFraction(graph));
}

double groupWidth(const Graph& graph, int span) {
  const double thickness = std::floor(barThickness(graph, span));
  const double bars = barsPerGroup(graph);
  return graph.isSolid ? bars * thickness : thickness + std::ceil((1 - overlapFraction(graph)) * (bars - 1) * thickness);
}

double categoryGap(const Graph& graph, int span) {
  constexpr double negligible = 0.1;
  const double groups = maxItemCount(graph);
  const double freeSpace = span - groups * groupWidth(graph, span);
  return freeSpace > negligible ? freeSpace / (groups + 1) : 0;
}

double categoryStep(const Graph& graph, int span) { return groupWidth(graph, span) + categoryGap(graph, span); }

double seriesDepth(const Graph& graph, int span) {
  const double count = double(graph.series.size());
  return count == 0 ? -1 : span / (count + (count + 1) * gapFraction(graph));
}

int seriesPitch(const Graph& graph, double seriesDepth) { return roundToPixel((1 + gapFraction(graph)) * seriesDepth); }

int solidOffsetOfThickness(int thickness) { return int(std::sqrt(0.5 * thickness * thickness)) / 2; }

int solidOffset(const Graph& graph, const Rect& plot) {
  const bool isColumn = graph.graphClass() == GraphClass::column;
  if (!graph.isSolid || !(isColumn || graph.graphClass() == GraphClass::bar)) return 0;
  return solidOffsetOfThickness(int(barThickness(graph, isColumn ? plot.width() : plot.height())));
}

}  // namespace vn::graph
