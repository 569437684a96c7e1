#pragma once
// The graphs that a Vantile has built for its graph objects. A graph is built when its object is painted, and is used again, on any device,
// until the rows, its range of rows or the value of one of its properties changes. So long do the changes last that the owner makes to it.

#include <memory>

#include "vantile/graph/live.h"
#include "vantile/record/objects.h"
#include "vantile/render/painting/paintcontext.h"

namespace vn {

// Returns the graph for the row that is being painted. Building one notifies the owner, so this may throw VantileGone. If the owner paints
// from inside that notification, no further graph is built, and the result may be null.
std::shared_ptr<graph::LiveGraph> graphToPaint(PaintContext& context, const VnGraph& object, Size size);

struct PaintedGraph {
  std::shared_ptr<graph::LiveGraph> live{};

  // The row for which the object was painted last.
  long row = -1;
};

// `live` is null unless the object is a graph that has been painted since the rows last changed.
PaintedGraph paintedGraphOf(VnInstance& vantile, const VnObject* object);

// Returns whether the owner is being notified of a new graph, which will be drawn right afterwards.
bool isAnnouncingGraph(const VnInstance& vantile);

// These make the next paint build the graphs anew. The first ignores objects that have no graph.
void discardGraph(VnInstance& vantile, const VnObject* object);
void discardGraphs(VnInstance& vantile);

}  // namespace vn
