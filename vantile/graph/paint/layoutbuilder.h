#pragma once
// Divides the picture of a graph. The layout measures the real texts, and shrinks automatic fonts until they fit.

#include <functional>

#include "vantile/graph/model/graph.h"
#include "vantile/graph/model/labels.h"
#include "vantile/graph/paint/layout.h"

namespace vn::graph {

// Returns the largest width and height among the labels of an axis, with the font that the graph has at that moment.
using AxisLabelMeter = std::function<Size(int axisCode)>;

// The automatic fonts must have their initial heights for this size. They are left as the picture needs them: the titles and the labels of
// a pie shrunk to fit, and the axis labels of a 3-D graph scaled with its box.
Layout layOut(Graph& graph, Size size, Labels& labels, const AxisLabelMeter& largestLabel);

}  // namespace vn::graph
