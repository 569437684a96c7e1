#include "vantile/host/graph/anchor.h"

#include <array>
#include <string>
#include <utility>

#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/graph/model/labels.h"
#include "vantile/host/graph/access.h"

namespace vn::graph {

namespace {

// The latest anchor of a graph.
struct GraphAnchor {
  GraphAnchor() = default;
  GraphAnchor(const GraphAnchor&) = delete;
  ~GraphAnchor() { destroyIfOwned(); }

  void destroyIfOwned() {
    if (isOwned && window.isWindow()) std::exchange(window, {}).destroyWindow();
  }

  Window window{};
  bool isOwned = true;

  // The definition that the window was made from.
  std::string syntax{};

  // Indexed by BgrTextObject.
  std::array<int, BGR_TEXT_OBJECT_COUNT> fieldColumns{};
};

// The first four columns of every anchor hold the title of the graph and those of its axes.
void writeTitles(Window anchor, const Graph& graph) {
  vnSetItemString(anchor.id(), 1, 1, graph.title.c_str());
  for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++)
    vnSetItemString(anchor.id(), 1, titleTextOf(axisCode), graph.axes[axisCode].title.c_str());
}

void replaceAnchor(LiveGraph& live, int textObject, Window parent) {
  GraphAnchor& anchor = live.state.get<GraphAnchor>();
  anchor.destroyIfOwned();
  anchor.syntax = anchorSyntax(live.graph(), textObject);
  anchor.window = createAnchorWindow(live.graph(), textObject, live.host(), parent);
  anchor.isOwned = !parent.isWindow();
  for (int field = BGR_TEXT_TITLE; field < BGR_TEXT_OBJECT_COUNT; field++)
    anchor.fieldColumns[field] = vnGetColumnNumber(anchor.window.id(), std::string(anchorFieldName(field)).c_str());
}

int deliverAnchor(LiveGraph& live, intptr_t& result) {
  result = live.state.get<GraphAnchor>().window.id();
  return result ? BGR_DONE : BGR_FAILED;
}

}  // namespace

Window createAnchorWindow(const Graph& graph, int textObject, const vm::HostReference& host, Window parent) {
  // Creating the window runs foreign code, which could change the graph.
  Graph titles;
  titles.title = graph.title;
  titles.axes = graph.axes;

  VnVantile* const vantile = vnCompile(anchorSyntax(graph, textObject).c_str(), nullptr, host, 0);
  if (!vantile) return {};

  const unsigned style = parent.isWindow() ? platform::WS_CHILD : platform::WS_POPUP;
  const Window anchor(vnCreateWindow(0, "", style, 0, 0, 0, 0, parent.id(), 0, 0, vantile));
  if (!anchor.isWindow()) return {};
  if (anchor.sendMessage(VNM_INSERTROW) != 1) {
    anchor.destroyWindow();
    return {};
  }

  writeTitles(anchor, titles);
  return anchor;
}

void updateAnchorTitles(LiveGraph& live) {
  const auto* anchor = live.state.find<GraphAnchor>();
  if (anchor && anchor->window.isWindow()) writeTitles(anchor->window, live.graph());
}

int destroyAnchor(LiveGraph& live) {
  GraphAnchor& anchor = live.state.get<GraphAnchor>();
  anchor.destroyIfOwned();
  return anchor.isOwned ? BGR_DONE : BGR_UNCHANGED;
}

}  // namespace vn::graph

using namespace vn::graph;

int BGR_GetExpressionAnchor(BgrGraph* handle, intptr_t* result) {
  if (deliver(result, 0) != BGR_DONE) return BGR_FAILED;
  return withLiveGraph(handle, [&](LiveGraph& live) {
    const GraphAnchor& anchor = live.state.get<GraphAnchor>();
    const bool isUsable = anchor.isOwned && anchor.window.isWindow() && anchor.syntax == anchorSyntax(live.graph());
    if (!isUsable) replaceAnchor(live, BGR_TEXT_GRAPH, {});
    return deliverAnchor(live, *result);
  });
}

int BGR_SetExpressionAnchor(BgrGraph* handle, intptr_t parent, intptr_t* result) {
  return BGR_SetExpressionAnchorEx(handle, parent, result, BGR_TEXT_GRAPH);
}

int BGR_SetExpressionAnchorEx(BgrGraph* handle, intptr_t parent, intptr_t* result, int textObject) {
  if (deliver(result, 0) != BGR_DONE) return BGR_FAILED;
  return withLiveGraph(handle, [&](LiveGraph& live) -> int {
    if (!textFormatOf(live.graph(), textObject) || !platform::Window(parent).isWindow()) return BGR_FAILED;
    replaceAnchor(live, textObject, platform::Window(parent));
    return deliverAnchor(live, *result);
  });
}

int BGR_ReleaseExpressionAnchor(BgrGraph* handle) {
  return withLiveGraph(handle, [](LiveGraph& live) { return assign(live.state.get<GraphAnchor>().isOwned, true); });
}

int BGR_DestroyExpressionAnchor(BgrGraph* handle) { return withLiveGraph(handle, destroyAnchor); }

int BGR_GetExpressionComputeColumnNumber(BgrGraph* handle, int textObject) {
  if (textObject < BGR_TEXT_TITLE || textObject >= BGR_TEXT_OBJECT_COUNT) return BGR_FAILED;
  return withLiveGraph(handle, [&](LiveGraph& live) { return live.state.get<GraphAnchor>().fieldColumns[textObject]; });
}
