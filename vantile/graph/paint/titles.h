#pragma once
// The title of a graph and the titles of its axes. Both functions also store the outlines of the titles in the picture.

#include "vantile/graph/model/labels.h"
#include "vantile/graph/paint/picture.h"

namespace vn::graph {

void addTitle(Picture& picture, const Graph& graph, Labels& labels);

// A pie and a picture without a plot show no axis titles.
void addAxisTitles(Picture& picture, const Graph& graph, Labels& labels);

}  // namespace vn::graph
