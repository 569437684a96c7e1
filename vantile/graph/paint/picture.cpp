#include "vantile/graph/paint/picture.h"

#include <algorithm>

#include "platform/draw/dc.h"
#include "platform/draw/lengthunits.h"

namespace vn::graph {

namespace {

void drawBackground(Dc& dc, const Fill& fill, const Rect& box) {
  if (!isTransparent(fill.background)) dc.fillRect(box, patternBrush(fill.pattern, paintColor(fill.background)));
}

// The border is as wide as a pixel of a screen, and lies inside the box.
void drawBorder(Dc& dc, const Fill& fill, const Rect& box) {
  if (isTransparent(fill.color)) return;

  const int width = std::max(1, platform::mulDiv(1, dc.device().logPixelsX, platform::referenceDpi));
  const auto savedState = dc.saveDC();
  dc.selectObject(Pen{platform::PS_INSIDEFRAME, width, paintColor(fill.color)});
  dc.selectObject(platform::nullBrush);
  dc.rectangle(box);
}

// In a 3-D graph a band of labels follows an edge of the box, and keeps its thickness.
Quadrangle bandAlong(const View3D& view, const Point3D& from, const Point3D& to, Point thickness) {
  const Point a = roundToPixel(view.project(from));
  const Point b = roundToPixel(view.project(to));
  return {a, b, Point{b.x + thickness.x, b.y + thickness.y}, Point{a.x + thickness.x, a.y + thickness.y}};
}

Quadrangle horizontalBandOf(const Layout& layout) {
  const Rect& band = layout.horizontalLabels;
  const int y = layout.isRaised ? band.bottom : band.top;
  return bandAlong(layout.view, {band.left, y}, {band.right, y}, {0, layout.isRaised ? -band.height() : band.height()});
}

Quadrangle verticalBandOf(const Layout& layout) {
  const Rect& band = layout.verticalLabels;
  const int x = layout.isTurned ? band.left : band.right;
  return bandAlong(layout.view, {x, band.top}, {x, band.bottom}, {layout.isTurned ? band.width() : -band.width(), 0});
}

Quadrangle seriesBandOf(const Layout& layout) {
  const Rect& band = layout.seriesLabels;
  const int x = layout.isTurned ? band.right : band.left;
  const int y = layout.isRaised ? band.top : band.bottom;
  return bandAlong(layout.view, {x, y, 0}, {x, y, layout.innerDepth()}, {layout.isTurned ? -band.width() : band.width(), 0});
}

}  // namespace

Quadrangle cornersOf(const Rect& rect) {
  return {Point{rect.left, rect.top}, Point{rect.right, rect.top}, Point{rect.right, rect.bottom}, Point{rect.left, rect.bottom}};
}

void Picture::draw(Dc& dc, Point origin) const {
  const Rect box = Rect{0, 0, layout.size.cx, layout.size.cy}.offsetRect(origin.x, origin.y);
  if (box.intersectRect(dc.getClipBox()).isRectEmpty()) return;

  const auto savedState = dc.saveDC();
  dc.intersectClipRect(box);
  drawBackground(dc, fill, box);
  if (hasBorder) drawBorder(dc, fill, box);
  scene.draw(dc, origin);
}

std::optional<HitInfo> Picture::hitTest(Point point) const {
  if (const std::optional<HitInfo> hit = scene.hitTest(point)) return hit;

  for (const int axis : clickableAxes) {
    if (encloses(outlines.at(axis), point)) return HitInfo{axis, axis};
  }
  return std::nullopt;
}

void outlineLegendAndAxes(Picture& picture, const Graph& graph) {
  const Layout& layout = picture.layout;
  const int horizontal = objectTypeOfAxis(horizontalAxisOf(graph));
  const int vertical = objectTypeOfAxis(verticalAxisOf(graph));
  picture.outlines[BGR_OBJECT_LEGEND] = cornersOf(layout.legend);
  picture.outlines[horizontal] = graph.is3D ? horizontalBandOf(layout) : cornersOf(layout.horizontalLabels);
  picture.outlines[vertical] = graph.is3D ? verticalBandOf(layout) : cornersOf(layout.verticalLabels);
  picture.outlines[BGR_OBJECT_SERIES_AXIS] = graph.is3D ? seriesBandOf(layout) : Quadrangle{};
  if (!graph.isPie()) picture.clickableAxes = {horizontal, vertical, BGR_OBJECT_SERIES_AXIS};
}

}  // namespace vn::graph
