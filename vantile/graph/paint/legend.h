#pragma once
// The legend, which says what the colors of a graph mean. The entries are where legendlayout.h puts them.

#include "vantile/graph/model/labels.h"
#include "vantile/graph/paint/layout.h"
#include "vantile/graph/scene/scene.h"

namespace vn::graph {

void addLegend(Scene& scene, const Graph& graph, const Layout& layout, Labels& labels);

}  // namespace vn::graph
