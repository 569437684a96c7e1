// Paints graph objects.
#include "vantile/record/lifetime.h"
#include "vantile/render/border.h"
#include "vantile/render/graphs/graphcache.h"
#include "vantile/render/painters/common.h"

namespace vn {

void paintGraph(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  if (!object.sizeToDisplay) drawBorder(context.dc, context.target.scale, rect, appearance.border);
  if (rect.isRectEmpty() || !context.dirtyRegion.rectInRegion(rect)) return;

  const auto live = graphToPaint(context, static_cast<const VnGraph&>(object), {rect.width(), rect.height()});
  if (!live) return;

  // The expressions of the graph's texts can call functions of the application.
  const DefinitionInUse definitionInUse(context.vantile);
  callForeign(context.vantile, [&] { live->show(context.dc, rect); });
}

}  // namespace vn
