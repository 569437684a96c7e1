// The exported functions that create and show a graph, ask about its picture, and move all its data at once.
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "include/kqvne80.h"
#include "platform/support/cstring.h"
#include "vantile/graph/model/placeholder.h"
#include "vantile/graph/model/settings.h"
#include "vantile/graph/transfer.h"
#include "vantile/host/graph/access.h"
#include "vantile/host/graph/filedialogs.h"
#include "vantile/host/graph/records.h"
#include "vantile/record/messages.h"

using namespace vn::graph;

namespace {

// Hosts number the object types without a gap, which gives BGR_OBJECT_TEXT_FORMAT this number.
constexpr int textFormatOfHosts = BGR_OBJECT_VALUE_AXIS + 1;

// The graphs that applications have created. The map is never destroyed, because at exit the windows of their anchors may be gone.
auto& applicationGraphs = *new std::map<BgrGraph*, std::shared_ptr<LiveGraph>>;
BgrGraph* lastGraph = nullptr;

vm::HostReference hostOfApplication(void* host) { return static_cast<vm::HostContext*>(host); }

BgrGraph* createApplicationGraph(Graph graph, vn::Size size, platform::Window window, const vm::HostReference& host) {
  const auto live = LiveGraph::create(std::move(graph), size, window, host);
  applicationGraphs[handleOf(*live)] = live;
  return handleOf(*live);
}

int showWith(void (LiveGraph::*show)(platform::Dc&, const vn::Rect&), BgrGraph* handle, void* dc, vn::Point corner, vn::Size size) {
  return withLiveGraph(handle, [&](LiveGraph& live) -> int {
    if (!dc) return BGR_FAILED;
    (live.*show)(*static_cast<platform::Dc*>(dc), {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy});
    return BGR_DONE;
  });
}

int fillWithPlaceholders(BgrGraph* handle, DataMode mode) {
  return changeGraph(handle, [&](Graph& graph) {
    makePlaceholders(graph, mode);
    return BGR_DONE;
  });
}

}  // namespace

BgrGraph* BGR_CreateGraph(void* host, intptr_t, intptr_t window, int width, int height) {
  lastGraph = createApplicationGraph(newGraph({width, height}), {width, height}, platform::Window(window), hostOfApplication(host));
  return lastGraph;
}

BgrGraph* BGR_ReCreateGraph(void* host, intptr_t, const BgrGraphDefinition* definition) {
  lastGraph = definition ? createApplicationGraph(graphFromDefinition(*definition), {definition->width, definition->height},
                                                  platform::Window(definition->window), hostOfApplication(host))
                         : nullptr;
  return lastGraph;
}

BgrGraph* BGR_CopyGraph(BgrGraph* handle) { return BGR_CopyGraphAcrossStorage(handle, nullptr, 0); }

BgrGraph* BGR_CopyGraphAcrossStorage(BgrGraph* handle, void* host, intptr_t) {
  lastGraph = withLiveGraph(handle, [&](LiveGraph& source) {
    return createApplicationGraph(source.graph(), source.size(), source.window(), host ? hostOfApplication(host) : source.host());
  });
  return lastGraph;
}

BgrGraph* BGR_GetLastGraph() { return lastGraph; }

// The graph leaves the map before it is destroyed, because destroying its anchor runs foreign code.
int BGR_DestroyGraph(BgrGraph* handle) { return applicationGraphs.extract(handle) ? BGR_DONE : BGR_FAILED; }

int BGR_ShowGraph(BgrGraph* handle, void* dc, int x, int y, int width, int height) {
  return showWith(&LiveGraph::show, handle, dc, {x, y}, {width, height});
}

int BGR_ShowGraphDirect(BgrGraph* handle, void*, void* dc, int x, int y, int width, int height) {
  return showWith(&LiveGraph::showDirect, handle, dc, {x, y}, {width, height});
}

int BGR_UpdateGraph(BgrGraph* handle, void*) {
  return withLiveGraph(handle, [](LiveGraph& live) -> int { return live.render() ? BGR_DONE : BGR_FAILED; });
}

int BGR_Clipboard(BgrGraph* handle) {
  return withLiveGraph(handle, [](LiveGraph& live) -> int { return live.copyToClipboard() ? BGR_DONE : BGR_FAILED; });
}

int BGR_GetClickedObject(BgrGraph* handle, const BgrPoint* point, int* type, int* series, int* item) {
  for (int* result : {type, series, item}) deliver(result, 0);
  return withLiveGraph(handle, [&](LiveGraph& live) -> int {
    if (!point) return BGR_FAILED;
    if (const auto hit = live.hitTest({point->x, point->y})) {
      deliver(type, hit->clickedType);
      deliver(series, hit->series);
      deliver(item, hit->item);
    }
    return BGR_DONE;
  });
}

int BGR_GetPainterObject(BgrGraph* handle, const BgrPoint* point, int* type) {
  return withLiveGraph(handle, [&](LiveGraph& live) -> int {
    if (!point || !type) return BGR_FAILED;
    if (const auto hit = live.hitTest({point->x, point->y})) *type = hit->painterType;
    return BGR_DONE;
  });
}

int BGR_InvertPainterObject(BgrGraph* handle, intptr_t window, int x, int y, int type) {
  return withLiveGraph(handle, [&](LiveGraph& live) -> int {
    return type == textFormatOfHosts || live.invert(platform::Window(window), {x, y}, type) ? BGR_DONE : BGR_FAILED;
  });
}

const char* BGR_GetClickedObjectTypeName(int type) {
  // The names of the types from BGR_OBJECT_TEXT_FORMAT on follow those of the others without a gap.
  constexpr int firstNameId = 1600;
  const int index = type >= BGR_OBJECT_TEXT_FORMAT ? type - BGR_OBJECT_TEXT_FORMAT + textFormatOfHosts : type;
  constexpr int lastIndex = BGR_OBJECT_INVALID - BGR_OBJECT_TEXT_FORMAT + textFormatOfHosts;

  static std::string name;
  name = vn::message(vn::Message(firstNameId + (index >= 0 && index < lastIndex ? index : lastIndex)));
  return name.c_str();
}

int BGR_ForceNoCoprocessor(int) { return BGR_DONE; }

int BGR_Reset(BgrGraph* handle, int mode) {
  return changeGraph(handle, [&](Graph& graph) {
    // What the application stores next must not give way to new placeholders.
    const int result = resetData(graph, mode);
    if (result == BGR_DONE) graph.dataMode = DataMode::real;
    return result;
  });
}

int BGR_CreateTestData(BgrGraph* handle) { return fillWithPlaceholders(handle, DataMode::test); }

int BGR_CreateSampleData(BgrGraph* handle, int hasThreeSeries) {
  return fillWithPlaceholders(handle, hasThreeSeries ? DataMode::threeSampleSeries : DataMode::oneSampleSeries);
}

int BGR_Import(BgrGraph* handle, const BgrImport* request) {
  return request ? changeGraph(handle, [&](Graph& graph) { return importData(graph, *request); }) : BGR_FAILED;
}

int BGR_SaveAs(BgrGraph* handle, const char* file, int type, int headers) {
  constexpr int cancelled = 1;
  return withLiveGraph(handle, [&](LiveGraph& live) -> int {
    const bool isKnownType = type >= VNSAVE_EXCEL && type <= VNSAVE_CLIPBOARD;
    std::optional<SaveTarget> target = SaveTarget{platform::textOrEmpty(file), isKnownType ? vm::SaveType(type) : vm::SaveType::excel,
                                                  headers < 0 ? vm::Headings::with : vm::Headings::without};
    if (target->file.empty() && type != VNSAVE_CLIPBOARD) target = askForSaveTarget(live.window(), target->headings);
    if (!target) return cancelled;
    return saveData(live.graph(), target->file, target->type, target->headings) ? BGR_DONE : BGR_FAILED;
  });
}
