// Paints graph objects.
#include "vantile/record/lifetime.h"
#include "vantile/render/appearance/border.h"
#include "vantile/render/painting/graphs/graphcache.h"
#include "vantile/render/painting/painters.h"

namespace vn {

namespace {

void showGraph(PaintContext& context, const VnGraph& graph, const Rect& rect) {
  if (rect.isRectEmpty() || !context.dirtyRegion.rectInRegion(rect)) return;

  const auto live = graphToPaint(context, graph, {rect.width(), rect.height()});
  if (!live) return;

  // The expressions of the graph's texts can call functions of the application.
  const DefinitionInUse definitionInUse(context.vantile);
  callForeign(context.vantile, [&] { live->show(context.dc, rect); });
}

}  // namespace

void paintGraph(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  showGraph(context, static_cast<const VnGraph&>(object), rect);
  if (!object.sizeToDisplay) drawBorder(context.dc, context.target.scale, rect, appearance.border);
}

}  // namespace vn
