#pragma once
// Measures the legend, which has an entry for each series, or for each category of a pie. An entry is made of a key and a label.

#include <vector>

#include "vantile/graph/model/labels.h"
#include "vantile/graph/paint/layout.h"

namespace vn::graph {

// Shrinks an automatic font until the entries fit, and gives the legend its part of `layout.area`. The layout must have its size, its
// margin, its title and its area. Nothing happens if the graph shows no legend.
void placeLegend(Graph& graph, Layout& layout, Labels& labels);

// Returns the label of an entry. Entries count from 1.
vm::FormattedValue legendLabelOf(const Graph& graph, Labels& labels, int position);

// Whether the keys are markers and lines, as in the plot, and not boxes.
bool hasLinesAsKeys(const Graph& graph);

// Where the entries of a legend are.
struct LegendEntries {
  // The key of the first entry.
  Rect firstKey{};

  // The distance between a key and its label, and between this and the next key.
  int gap = 0;

  int countInRow = 1;

  // The distance between two rows.
  int rowHeight = 0;

  // The space for the label of each entry, also of those that the legend leaves out.
  std::vector<int> labelWidths{};
};

// The graph must show a legend, and the layout must be complete.
LegendEntries legendEntriesOf(const Graph& graph, const Layout& layout, Labels& labels);

}  // namespace vn::graph
