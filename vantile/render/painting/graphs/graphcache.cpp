#include "vantile/render/painting/graphs/graphcache.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "vantile/expr/attributes.h"
#include "vantile/record/lifetime.h"
#include "vantile/render/painting/graphs/graphitems.h"
#include "vantile/render/painting/graphs/graphsettings.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

// What a graph was built from, besides the definition.
struct GraphSource {
  long rowsVersion = 0;
  RowSpan rows{};

  // The values of the properties that are expressions.
  std::vector<std::string> propertyValues{};

  bool operator==(const GraphSource&) const = default;
};

struct CachedGraph {
  // This expires with the object, whose address may then be used again.
  LifetimeToken object{};
  GraphSource source{};
  PaintedGraph painted{};

  // The fonts have their sizes for this scale.
  Scale scale{};
};

struct GraphCache {
  std::map<const VnObject*, CachedGraph> byObject;

  // This is alive while the owner is being notified, and expires even if an exception ends the notification.
  std::weak_ptr<const void> announcement;
};

RowSpan rowsInRange(const VnGraph& object, const View& view, long row) {
  if (object.range == 0) return {0, view.rowCount()};
  return object.range > 0 ? rowsOfGroup(view, object.range - 1, row) : view.pageRows();
}

GraphSource sourceOf(const VnGraph& object, const View& view, Evaluation& evaluation) {
  GraphSource source{view.version(), rowsInRange(object, view, evaluation.row())};

  // The visitor only reads the attributes.
  forEachAttr(propertiesOf(object.type), const_cast<VnGraph&>(object), [&](const VnAttr& attr) {
    const bool hasValue = attr && attr->expression && attr->expression->code() != OpCode::list;
    if (hasValue) source.propertyValues.push_back(evaluateToText(*attr->expression, evaluation));
  });
  return source;
}

CachedGraph* findCachedGraph(const VnInstance& vantile, const VnObject* object) {
  auto* const cache = vantile.state.find<GraphCache>();
  if (!cache) return nullptr;

  const auto found = cache->byObject.find(object);
  return found == cache->byObject.end() || found->second.object.expired() ? nullptr : &found->second;
}

std::shared_ptr<graph::LiveGraph> buildGraph(PaintContext& context, const VnGraph& object, RowSpan rows, Size size) {
  graph::Graph graph = graphWithSettingsOf(object, context.evaluation, size);
  setGraphFontSizes(graph, object, context.evaluation, context.target.scale);
  graph::setAutomaticFontHeights(graph, size);
  fillGraphFromRows(graph, object, context.view, rows);
  return graph::LiveGraph::create(std::move(graph), size, windowOf(context.vantile), context.vantile.host);
}

void announceGraph(PaintContext& context) {
  const DefinitionInUse definitionInUse(context.vantile);
  const auto announcement = std::make_shared<char>();
  context.vantile.state.get<GraphCache>().announcement = announcement;
  const long rowsVersion = context.view.version();
  notify(context.vantile, graphCreated);
  paintAgainIfRowsChanged(context, rowsVersion);
}

}  // namespace

std::shared_ptr<graph::LiveGraph> graphToPaint(PaintContext& context, const VnGraph& object, Size size) {
  VnInstance& vantile = context.vantile;
  const long row = context.evaluation.row();
  GraphSource source = sourceOf(object, context.view, context.evaluation);
  if (CachedGraph* cached = findCachedGraph(vantile, &object); cached && cached->source == source) {
    const auto live = cached->painted.live;
    if (context.dc.isScreen()) cached->painted.row = row;
    if (std::exchange(cached->scale, context.target.scale) != context.target.scale)
      setGraphFontSizes(live->change(), object, context.evaluation, context.target.scale);
    return live;
  }

  if (isAnnouncingGraph(vantile)) return nullptr;

  // The old graph goes first, because it may be large.
  discardGraph(vantile, &object);
  const auto live = buildGraph(context, object, source.rows, size);
  vantile.state.get<GraphCache>().byObject[&object] = {lifetimeOf(object), std::move(source), {live, row}, context.target.scale};
  announceGraph(context);
  return live;
}

PaintedGraph paintedGraphOf(VnInstance& vantile, const VnObject* object) {
  const CachedGraph* cached = findCachedGraph(vantile, object);
  return cached && cached->source.rowsVersion == viewOf(vantile).version() ? cached->painted : PaintedGraph{};
}

bool isAnnouncingGraph(const VnInstance& vantile) {
  const auto* cache = vantile.state.find<GraphCache>();
  return cache && !cache->announcement.expired();
}

void discardGraph(VnInstance& vantile, const VnObject* object) {
  if (auto* cache = vantile.state.find<GraphCache>()) cache->byObject.erase(object);
}

void discardGraphs(VnInstance& vantile) {
  if (auto* cache = vantile.state.find<GraphCache>()) cache->byObject.clear();
}

}  // namespace vn
