#pragma once
// Made-up data, with which a graph can be judged before it has real data: in a preview, a gallery or a dialog. The placeholders follow the
// graph's type and the data types of its axes.

#include "vantile/graph/model/graph.h"

namespace vn::graph {

// Replaces the graph's data by the placeholders of a mode other than DataMode::real, and stores that mode.
void makePlaceholders(Graph& graph, DataMode mode);

// Makes the placeholders again after a setting has changed. Real data stays as it is.
void refreshPlaceholders(Graph& graph);

}  // namespace vn::graph
