#pragma once
// How bars, categories and series share the length of an axis, and how close to each other their labels can be. `span` is that length in
// pixels.

#include "vantile/graph/model/graph.h"

namespace vn::graph {

// Lines of text can be read if they are at least this part of their height apart, and labels beside each other if this part of it is
// between them.
constexpr double tightestLineSpacing = 0.8;
constexpr double spaceBetweenLabels = 0.5;

// Returns -1 if the graph has no categories.
double barThickness(const Graph& graph, int span);

// The width of all bars of one category, the free space between two such groups, and the sum of both.
double groupWidth(const Graph& graph, int span);
double categoryGap(const Graph& graph, int span);
double categoryStep(const Graph& graph, int span);

// Returns how deep one series is in a 3-D graph, or -1 if there are no series.
double seriesDepth(const Graph& graph, int span);

// Returns the distance from the front of one series to that of the next.
int seriesPitch(const Graph& graph, double seriesDepth);

// Returns how far the back of a solid bar of this thickness lies to the right of its front and above it.
int solidOffsetOfThickness(int thickness);

// The same for the bars of a graph in a plot area. It is 0 unless they are solid.
int solidOffset(const Graph& graph, const Rect& plot);

}  // namespace vn::graph
