#include "vantile/host/graph/pages/gallery.h"

#include "platform/controls/control.h"
#include "vantile/graph/compose.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/placeholder.h"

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
  }

  const bool hasBars = graph.graphClass() == GraphClass::bar || graph.graphClass() == GraphClass::column;
  while (hasBars && std::ssize(graph.categories) > iconCategoryCount) deleteCategory(graph, Value(graph.categories.back()));
  return graph;
}

Bitmap makeTypeIcon(int type) {
  constexpr Size size{TypeGallery::iconSide, TypeGallery::iconSide};
  Graph graph = graphWithoutTexts(type, size);
  Bitmap icon(size.cx, size.cy);
  Dc dc(icon);
  compose(graph, size, nullptr).draw(dc, {0, 0});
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
