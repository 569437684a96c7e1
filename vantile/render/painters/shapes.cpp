#include "vantile/render/painters/ink.h"

namespace vn {

namespace {

void select(Painting& painting, const Look& look) {
  painting.dc.selectObject(look.pen);
  painting.dc.selectObject(look.brush);
  painting.dc.setBkMode(look.opaque ? OPAQUE : TRANSPARENT);  // what shows in the gaps of dashes and hatches
  painting.dc.setBkColor(look.background);
}

}  // namespace

void paintRectangle(Painting& painting, const VnObject&, const Look& look, const Rect& place) {
  select(painting, look);
  painting.dc.rectangle(place);
}

void paintEllipse(Painting& painting, const VnObject&, const Look& look, const Rect& place) {
  select(painting, look);
  painting.dc.ellipse(place);
}

void paintRoundRectangle(Painting& painting, const VnObject&, const Look& look, const Rect& place) {
  select(painting, look);
  painting.dc.roundRect(place, look.corner.cx, look.corner.cy);
}

void paintLine(Painting& painting, const VnObject&, const Look& look, const Rect& place) {
  select(painting, look);
  Point from{place.left, place.top}, to{place.right - 1, place.bottom - 1};
  if (look.fromRight) std::swap(from.x, to.x);
  if (look.fromBottom) std::swap(from.y, to.y);
  painting.dc.moveTo(from);
  painting.dc.lineTo(to);
}

}  // namespace vn
