#include "vantile/render/painters/common.h"

namespace vn {

using namespace platform;

namespace {

void select(PaintContext& painting, const Appearance& look) {
  painting.dc.selectObject(look.pen);
  painting.dc.selectObject(look.brush);
  painting.dc.setBkMode(look.opaque ? OPAQUE : TRANSPARENT);  // what shows in the gaps of dashes and hatches
  painting.dc.setBkColor(look.background);
}

}  // namespace

void paintRectangle(PaintContext& painting, const VnObject&, const Appearance& look, const Rect& place) {
  select(painting, look);
  painting.dc.rectangle(place);
}

void paintEllipse(PaintContext& painting, const VnObject&, const Appearance& look, const Rect& place) {
  select(painting, look);
  painting.dc.ellipse(place);
}

void paintRoundRectangle(PaintContext& painting, const VnObject&, const Appearance& look, const Rect& place) {
  select(painting, look);
  painting.dc.roundRect(place, look.cornerEllipse.cx, look.cornerEllipse.cy);
}

void paintLine(PaintContext& painting, const VnObject&, const Appearance& look, const Rect& place) {
  select(painting, look);
  Point from{place.left, place.top}, to{place.right - 1, place.bottom - 1};
  if (look.startsAtRight) std::swap(from.x, to.x);
  if (look.startsAtBottom) std::swap(from.y, to.y);
  painting.dc.moveTo(from);
  painting.dc.lineTo(to);
}

}  // namespace vn
