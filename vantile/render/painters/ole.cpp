// Paints OLE objects.
#include "vantile/ole/objectdocuments.h"
#include "vantile/render/border.h"
#include "vantile/render/painters/common.h"

namespace vn {

void paintOle(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  if (!object.sizeToDisplay) drawBorder(context.dc, context.target.scale, rect, appearance.border);
  if (rect.isRectEmpty() || !context.dirtyRegion.rectInRegion(rect)) return;

  const long rowsVersion = context.view.version();
  const long row = context.evaluation.row();
  context.dc.selectObject(documentNameFont(context));
  paintDocument(context.vantile, context.view, static_cast<const VnOle&>(object), row, context.dc, rect);
  paintAgainIfRowsChanged(context, rowsVersion);
}

}  // namespace vn
