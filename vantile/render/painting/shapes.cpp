// The painters of rectangles, ellipses and lines.

#include "vantile/render/painting/painters.h"

namespace vn {

using namespace platform;

namespace {

void selectPenAndBrush(Dc& dc, const Appearance& appearance) {
  dc.selectObject(appearance.pen);
  dc.selectObject(appearance.brush);

  // The background shows in the gaps of dashed lines and of hatching.
  dc.setBkMode(appearance.opaque ? OPAQUE : TRANSPARENT);
  dc.setBkColor(appearance.background);
}

}  // namespace

void paintRectangle(PaintContext& context, const VnObject&, const Appearance& appearance, const Rect& rect) {
  selectPenAndBrush(context.dc, appearance);
  context.dc.rectangle(rect);
}

void paintEllipse(PaintContext& context, const VnObject&, const Appearance& appearance, const Rect& rect) {
  selectPenAndBrush(context.dc, appearance);
  context.dc.ellipse(rect);
}

void paintRoundRectangle(PaintContext& context, const VnObject&, const Appearance& appearance, const Rect& rect) {
  selectPenAndBrush(context.dc, appearance);
  context.dc.roundRect(rect, appearance.cornerEllipse.cx, appearance.cornerEllipse.cy);
}

void paintLine(PaintContext& context, const VnObject&, const Appearance& appearance, const Rect& rect) {
  const LineEnds ends = lineEndsOf(appearance, rect);
  selectPenAndBrush(context.dc, appearance);
  context.dc.moveTo(ends.start);
  context.dc.lineTo(ends.end);
}

}  // namespace vn
