#pragma once
// The window of a graph's expression anchor (graph/model/labels.h). Painting needs none; it exists for applications and dialogs that want
// to try an expression with the functions of a Vantile.

#include "hostapi/hostcontext.h"
#include "platform/window/window.h"
#include "vantile/graph/live.h"

namespace vn::graph {

// Creates a hidden anchor with the facts of a BgrTextObject and one row. The caller owns the window, which is null after a failure.
Window createAnchorWindow(const Graph& graph, int textObject, const vm::HostReference& host, Window parent = {});

// Writes the graph's titles into its anchor, if it has one.
void updateAnchorTitles(LiveGraph& live);

// The result is that of BGR_DestroyExpressionAnchor.
int destroyAnchor(LiveGraph& live);

}  // namespace vn::graph
