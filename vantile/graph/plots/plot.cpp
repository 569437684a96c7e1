#include "vantile/graph/plots/plot.h"

#include <algorithm>

#include "vantile/graph/plots/axes.h"
#include "vantile/graph/plots/renderers.h"

namespace vn::graph {
namespace {

using Renderer = void (*)(const PlotContext& context);

struct ClassRenderers {
  GraphClass graphClass;
  Renderer flat;
  Renderer stacked;
  Renderer spatial;
};

constexpr ClassRenderers renderers[] = {
    {GraphClass::area, addAreas, addAreas, addAreas3D},
    {GraphClass::bar, addBars, addStackedBars, addBars3D},
    {GraphClass::column, addBars, addStackedBars, addBars3D},
    {GraphClass::line, addLines, addLines, addRibbons},
    {GraphClass::pie, addPie, addPie, addPie},
    {GraphClass::scatter, addScatterPoints, addScatterPoints, addScatterPoints},
};

Renderer rendererOf(const Graph& graph) {
  const ClassRenderers& row = *std::ranges::find(renderers, graph.graphClass(), &ClassRenderers::graphClass);
  return graph.is3D ? row.spatial : graph.isStacked ? row.stacked : row.flat;
}

void addAxes(const PlotContext& context) {
  if (context.graph.is3D) addSeriesAxis(context);
  addAxis(context, BGR_CATEGORY_AXIS);
  addAxis(context, BGR_VALUE_AXIS);
}

}  // namespace

void addPlotBackground(const PlotContext& context) {
  if (context.graph.is3D && !context.graph.isPie()) addWalls(context);
}

void addPlot(const PlotContext& context) {
  const Graph& graph = context.graph;
  const Renderer addSeries = rendererOf(graph);
  if (graph.isPie()) return addSeries(context);

  // Among shapes of the same order, the later ones are drawn on top. Lines and markers cover ticks, and ticks cover everything else.
  const bool coversTicks = graph.isScatter() || (graph.graphClass() == GraphClass::line && !graph.is3D);
  if (coversTicks) addAxes(context);
  addSeries(context);
  if (!coversTicks) addAxes(context);
  if (graph.allowsOverlays()) (graph.is3D ? addOverlayRibbons : addOverlayLines)(context);
}

}  // namespace vn::graph
