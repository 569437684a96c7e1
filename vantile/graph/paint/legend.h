#pragma once
// The legend, which says what the colors of a graph mean. It has an entry for each series, or for each category of a pie, made of a key in
// that color and a label.

#include <optional>

#include "vantile/graph/model/labels.h"
#include "vantile/graph/paint/layout.h"
#include "vantile/graph/scene/scene.h"

namespace vn::graph {

// Returns 0 if the graph shows no legend. A single series needs none.
int legendEntryCount(const Graph& graph);

// A legend at a side is a column of entries, and one at the top or bottom has one row or several.
bool isLegendAtSide(const Graph& graph);

Size largestLegendLabel(const Graph& graph, Labels& labels);

// Returns the smallest number of rows that has room for all names, or nullopt if more than `mostRows` would be needed. With `cutsLongest`
// the longest name needs no more room than the next one. `layout` needs only its size and its margin.
std::optional<int> legendRowsFor(const Graph& graph, const Layout& layout, Labels& labels, int mostRows, bool cutsLongest);

// Returns the height of a key in a picture of this height, unless its row is lower.
int legendKeyHeight(int pictureHeight);

void addLegend(Scene& scene, const Graph& graph, const Layout& layout, Labels& labels);

}  // namespace vn::graph
