#pragma once
// Makes new graphs, and changes the settings on which the data of a graph depends: its type, and the orders of its series and categories.
// Placeholders are made anew.

#include "vantile/graph/model/graph.h"

namespace vn::graph {

// Returns a column graph without data. The size gives the first heights of its fonts, and the texts take their color from `fill`.
Graph newGraph(Size size, const Fill& fill = {});

// Changes the BgrGraphType, and with it the view, the legend, the defaults of the axes and the lines and markers of the series.
// Returns a BgrResult.
int setType(Graph& graph, int type);

// These store a BgrSortOrder and sort the series by their names, or the categories together with their items.
void setSeriesSort(Graph& graph, int order);
void setCategorySort(Graph& graph, int order);

}  // namespace vn::graph
