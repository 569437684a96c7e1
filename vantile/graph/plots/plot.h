#pragma once
// The plot of a graph: its axes and the shapes of its items.

#include "vantile/graph/paint/plotcontext.h"

namespace vn::graph {

// Adds the walls of a 3-D graph.
void addPlotBackground(const PlotContext& context);

// Adds the axes, and lets the renderers of the graph's class add the series. The layout must have space for a plot.
void addPlot(const PlotContext& context);

}  // namespace vn::graph
