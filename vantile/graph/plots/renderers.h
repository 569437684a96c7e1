#pragma once
// The renderers, each of which adds the shapes of one kind of graph to the scene. plot.cpp chooses among them. Those for bars, lines and
// ribbons serve upright and sideways graphs alike.

#include "vantile/graph/paint/plotcontext.h"

namespace vn::graph {

// These leave out the overlay series.
void addBars(const PlotContext& context);
void addStackedBars(const PlotContext& context);
void addBars3D(const PlotContext& context);
void addAreas(const PlotContext& context);
void addAreas3D(const PlotContext& context);
void addLines(const PlotContext& context);
void addRibbons(const PlotContext& context);

// These add only the overlay series of a flat graph and of a 3-D graph.
void addOverlayLines(const PlotContext& context);
void addOverlayRibbons(const PlotContext& context);

void addScatterPoints(const PlotContext& context);

// The pie is flat or thick, as the graph says.
void addPie(const PlotContext& context);

}  // namespace vn::graph
