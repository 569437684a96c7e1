#include "vantile/graph/model/settings.h"

#include <cstdint>
#include <utility>

#include "platform/files/profile.h"
#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/placeholder.h"
#include "vantile/record/messages.h"

namespace vn::graph {

namespace {

platform::LogFont defaultFont() {
  constexpr std::uint8_t strokePrecision = 3;
  constexpr std::uint8_t rotatesLikeTrueType = 0x30;
  constexpr std::uint8_t proofQuality = 2;
  constexpr std::uint8_t sansSerifTrueType = 0x26;
  return {.outPrecision = strokePrecision,
          .clipPrecision = rotatesLikeTrueType,
          .quality = proofQuality,
          .pitchAndFamily = sansSerifTrueType,
          .faceName = platform::getProfileString("Graph", "FontName", message(Message::graphFontFace))};
}

}  // namespace

Graph newGraph(Size size, const Fill& fill) {
  Graph graph;
  graph.fill = fill;
  graph.title = message(Message::graphNoTitle);
  graph.texts.fill({.ink = {fill.color, transparentColor, fill.shade}, .font = defaultFont()});

  TextFormat& title = graph.texts[BGR_TEXT_TITLE];
  title.font.weight = platform::FW_BOLD;
  title.alignment = BGR_ALIGN_CENTER;
  title.anchor = VerticalAnchor::top;
  setAutomaticFontHeights(graph, {size.cy, size.cy});
  fillEmptyExpressions(graph);

  for (Axis& axis : graph.axes) axis.title = graph.title;
  initializeAxes(graph);
  return graph;
}

int setType(Graph& graph, int type) {
  if (type < 0 || type >= BGR_GRAPH_TYPE_COUNT) return BGR_FAILED;
  if (type == graph.type) return BGR_UNCHANGED;

  // The category axis of a scatter graph shows numbers and that of the others texts, so a format for the one does not suit the other.
  if (type == BGR_SCATTER || graph.type == BGR_SCATTER) graph.texts[BGR_TEXT_CATEGORY_LABELS].displayFormat = generalFormat;

  applyType(graph, type);
  adaptAxesToClass(graph);
  resetLinesAndMarkers(graph);
  refreshPlaceholders(graph);
  return BGR_DONE;
}

void setSeriesSort(Graph& graph, int order) {
  if (std::exchange(graph.seriesSort, order) == order) return;
  if (graph.dataMode != DataMode::real) return refreshPlaceholders(graph);
  sortSeries(graph);
}

void setCategorySort(Graph& graph, int order) {
  if (std::exchange(graph.categorySort, order) == order) return;
  if (graph.dataMode != DataMode::real) return refreshPlaceholders(graph);
  sortCategories(graph);
}

}  // namespace vn::graph
