#include "vantile/host/graph/pages/gallery.h"

#include "platform/controls/control.h"
#include "vantile/graph/compose.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/placeholder.h"
#include "vantile/graph/model/settings.h"
#include "vantile/graph/scene/markers.h"

namespace vn::graph {

using namespace platform;

namespace {

// More categories would leave the bars too thin to be recognized.
constexpr int iconCategoryCount = 2;

Graph graphWithoutTexts(int type, Size size) {
  Graph graph = newGraph(size);
  setType(graph, type);
  makePlaceholders(graph, DataMode::test);
  graph.hasBorder = 0;
  graph.legendPosition = BGR_LEGEND_NONE;
  graph.title.clear();
  for (TextFormat& text : graph.texts) text.expression = "''";
  for (Axis& axis : graph.axes) {
    axis.title.clear();
    axis.majorTick = BGR_TICK_NONE;
    axis.frame = BGR_LINE_NONE;
  }

  // At this size, black outlines would hide the colors.
  if (!graph.isPie()) {
    for (Series& series : graph.series) series.fill.background = series.fill.color;
  }

  const bool hasBars = graph.graphClass() == GraphClass::bar || graph.graphClass() == GraphClass::column;
  while (hasBars && std::ssize(graph.categories) > iconCategoryCount) deleteCategory(graph, Value(graph.categories.back()));
  return graph;
}

// The markers of so small a graph would be less than a pixel wide, so the icon gets larger ones.
void drawScatterPoints(Dc& dc, const Graph& graph) {
  constexpr Point places[] = {{6, 21}, {8, 12}, {14, 17}, {16, 6}, {22, 13}, {25, 3}};
  constexpr Rect square{0, 0, 5, 5};
  std::size_t count = 0;
  for (const Point place : places) {
    const Series& series = graph.series[count++ % graph.series.size()];
    drawMarker(dc, BGR_MARKER_SOLID_CIRCLE, square.offsetRect(place.x, place.y), paintColor(series.fill.color));
  }
}

Bitmap makeTypeIcon(int type) {
  constexpr Size size{TypeGallery::iconSide, TypeGallery::iconSide};
  Graph graph = graphWithoutTexts(type, size);
  Bitmap icon(size.cx, size.cy);
  Dc dc(icon);
  compose(graph, size, nullptr).draw(dc, {0, 0});
  if (graph.isScatter()) drawScatterPoints(dc, graph);
  return icon;
}

}  // namespace

void TypeGallery::drawItem(const DrawItem& item) {
  const int type = int(item.data);
  if (!icons_.contains(type)) icons_.emplace(type, makeTypeIcon(type));

  constexpr Rect whole{0, 0, iconSide, iconSide};
  const Rect iconArea = whole.offsetRect(item.rect.left + textPadding, item.rect.top + (itemHeight - iconSide) / 2);
  item.dc.bitBlt(iconArea, icons_.at(type), whole);

  const Rect nameArea{iconArea.right + 2 * textPadding, item.rect.top, item.rect.right, item.rect.bottom};
  item.dc.drawText(getListText(item.control, item.item), nameArea, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
}

}  // namespace vn::graph
