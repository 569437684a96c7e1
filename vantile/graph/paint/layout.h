#pragma once
// The rectangles into which the picture of a graph is divided: for its title, its legend, the titles and labels of its axes, and the plot.

#include <array>

#include "vantile/graph/model/graph.h"
#include "vantile/graph/model/labels.h"
#include "vantile/graph/scene/view.h"

namespace vn::graph {

// The largest width and height among the labels of each axis, indexed by BgrAxisCode.
using AxisLabelExtents = std::array<Size, BGR_AXIS_COUNT>;

struct Layout {
  Size size{};
  Size margin{};

  AxisLabelExtents labelExtents{};

  // The lengths of the ticks of all axes.
  int majorTick = 0;
  int minorTick = 0;

  // The rectangles are empty for parts that the graph does not have. `area` is what the title and the legend leave.
  Rect title{};
  Rect legend{};

  // The first entries of the legend, for which there is space.
  int legendEntryCount = 0;

  Rect area{};
  Rect horizontalTitle{};
  Rect verticalTitle{};
  Rect seriesTitle{};
  Rect horizontalLabels{};
  Rect verticalLabels{};
  Rect seriesLabels{};
  Rect plot{};

  // A legend above or below the plot can have several rows of entries.
  int legendRows = 1;

  // False if there is no space for the plot. Only the title and the legend are drawn then, and the members below may be unset.
  bool hasPlot = false;

  // The center of the plot, or that of the pie.
  Point center{};
  int pieDiameter = 0;

  // The depth of a 3-D graph's box, and how it is seen. Flat graphs have both as well.
  int depth = 0;
  View3D view{};

  // A 3-D graph that is seen from below has its horizontal axis at the top.
  bool isRaised = false;

  // A 3-D graph that is seen from the left has its vertical axis on the right and its series axis on the left.
  bool isTurned = false;

  // The distance between an axis and its labels.
  int labelGap() const { return majorTick * 3 / 2; }

  // The widest that a label beside a pie should be. The names of rings are cut to it.
  int pieLabelWidth() const { return area.width() / 4; }

  // The depth at which the labels of the series axis end.
  int innerDepth() const { return depth - 2; }
};

// The BgrAxisCodes of the axes along the bottom and along the side of the plot. Bar graphs have them the other way round.
int horizontalAxisOf(const Graph& graph);
int verticalAxisOf(const Graph& graph);

// Returns whether the labels of an axis are names, which are still useful if their ends are missing. Numbers, dates and times would turn
// into others, so they are shown whole or not at all.
bool canCutLabels(const Graph& graph, const Labels& labels, int axisCode);

}  // namespace vn::graph
