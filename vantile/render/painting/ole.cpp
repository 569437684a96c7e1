// Paints OLE objects.
#include "vantile/ole/objectdocuments.h"
#include "vantile/render/appearance/border.h"
#include "vantile/render/painting/painters.h"
#include "vantile/render/painting/textdrawing.h"

namespace vn {

namespace {

void paintObjectDocument(PaintContext& context, const VnOle& object, const Rect& rect) {
  if (rect.isRectEmpty() || !context.dirtyRegion.rectInRegion(rect)) return;

  const long rowsVersion = context.view.version();
  const long row = context.evaluation.row();
  context.dc.selectObject(documentNameFont(context));
  paintDocument(context.vantile, context.view, object, row, context.dc, rect);
  paintAgainIfRowsChanged(context, rowsVersion);
}

}  // namespace

void paintOle(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  paintObjectDocument(context, static_cast<const VnOle&>(object), rect);
  if (!object.sizeToDisplay) drawBorder(context.dc, context.target.scale, rect, appearance.border);
}

}  // namespace vn
