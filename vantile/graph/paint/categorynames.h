#pragma once
// Makes long names of categories fit beside each other below the plot, or beside the bars of a bar graph. An automatic font becomes up to
// half as high. Names that are still too long get dots at their ends when they are drawn.

#include "vantile/graph/model/graph.h"
#include "vantile/graph/model/labels.h"

namespace vn::graph {

// Up to this number, every category has its name. Further dates and numbers may be left out, because they are in an order.
constexpr int fewCategories = 12;

// The space that the layout has for the names below the plot.
struct CategoryNamesSpace {
  // The distance from one name to the next.
  double distance = 0;

  int height = 0;
};

// Breaks the names into lines or, if that is not enough, turns them upright. Dates and numbers stay as they are if they do not fit then.
// `labels` returns the names in this form from then on. Restore the angle of the graph's font after the picture has been composed. Returns
// the size of the largest name.
Size fitNamesBelowPlot(Graph& graph, Labels& labels, const CategoryNamesSpace& space);

// Only makes the font smaller. Returns the size of the largest name.
Size fitNamesBesidePlot(Graph& graph, Labels& labels, int width);

}  // namespace vn::graph
