#pragma once
// Fills a graph from rows. Element i of the graph object's lists "series", "category" and "values" forms data set i. If there is a series
// or the value has an aggregate, the rows of a data set that have the same series and category become one item; otherwise each row does.

#include "vantile/graph/model/graph.h"
#include "vantile/record/objects.h"
#include "vantile/rows/store/view.h"

namespace vn {

// `graph` must have its settings and no data. It stays without data if series times categories would exceed graph::maxItemPosition.
void fillGraphFromRows(graph::Graph& graph, const VnGraph& object, const View& view, RowSpan rows);

}  // namespace vn
