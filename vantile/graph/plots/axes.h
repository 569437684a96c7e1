#pragma once
// The axes of all graphs but pies. An axis whose primary line is BGR_LINE_NONE shows nothing at all.

#include "vantile/graph/paint/plotcontext.h"

namespace vn::graph {

// Adds the lines, ticks, grid lines and labels of the category axis or the value axis.
void addAxis(const PlotContext& context, int axisCode);

// Only 3-D graphs have these: the back wall, the floor and the side wall with the grid of the series on them, and the labels and ticks of
// the series.
void addWalls(const PlotContext& context);
void addSeriesAxis(const PlotContext& context);

}  // namespace vn::graph
