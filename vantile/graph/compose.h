#pragma once
// Turns a graph into its picture: scales the axes, lays out the parts, and lets the renderer of the graph's class add its shapes.

#include "hostapi/hostcontext.h"
#include "vantile/graph/model/graph.h"
#include "vantile/graph/paint/picture.h"

namespace vn::graph {

// No side of a picture is longer.
constexpr int maxPictureSide = 32767;

// This stores the automatic bounds of the axes and the automatic heights of the fonts in the graph. `host` supplies the application's
// functions for the expressions of the texts, and may be null.
Picture compose(Graph& graph, Size size, const vm::HostReference& host);

}  // namespace vn::graph
