#include "platform/controls/shapes.h"

#include <cairo.h>

#include <algorithm>
#include <memory>
#include <numbers>

namespace platform {
namespace {

// For a printer, shapes are rendered at this multiple of their size, so that no pixels show on paper.
constexpr int printerOversampling = 8;

void setSourceColor(cairo_t* cairo, Color color) {
  const double red = (color & 0xFF) / 255.0;
  const double green = (color >> 8 & 0xFF) / 255.0;
  const double blue = (color >> 16 & 0xFF) / 255.0;
  cairo_set_source_rgb(cairo, red, green, blue);
}

// A Dc draws shapes with hard edges. For smooth edges, `draw` paints with cairo into a transparent bitmap, which is then blended over
// `area`. Its coordinates are relative to the top left corner of `area`.
template <class Draw>
void drawAntialiased(Dc& dc, const Rect& area, Draw draw) {
  if (area.isRectEmpty()) return;

  // A new bitmap is white, so this makes all of it transparent.
  const int scale = dc.device().technology == DT_RASDISPLAY ? 1 : printerOversampling;
  Bitmap overlay(area.width() * scale, area.height() * scale);
  overlay.setTransparentColor(0xFFFFFF);

  const std::unique_ptr<cairo_t, decltype(&cairo_destroy)> cairo(cairo_create(overlay.surface()), cairo_destroy);
  cairo_scale(cairo.get(), scale, scale);
  draw(cairo.get());
  cairo_surface_flush(overlay.surface());

  dc.bitBlt(area, overlay, {0, 0, area.width() * scale, area.height() * scale});
}

// Fills a rounded rectangle that lies `inset` pixels inside a box with the given size and corner radius.
void fillRoundedRect(cairo_t* cairo, Size box, double boxRadius, double inset, Color color) {
  constexpr double quarterTurn = std::numbers::pi / 2;
  const double radius = std::max(0.0, boxRadius - inset);

  // These are the centres of the corner arcs.
  const double left = inset + radius;
  const double top = inset + radius;
  const double right = box.cx - inset - radius;
  const double bottom = box.cy - inset - radius;

  cairo_new_path(cairo);
  cairo_arc(cairo, right, top, radius, -quarterTurn, 0);
  cairo_arc(cairo, right, bottom, radius, 0, quarterTurn);
  cairo_arc(cairo, left, bottom, radius, quarterTurn, 2 * quarterTurn);
  cairo_arc(cairo, left, top, radius, 2 * quarterTurn, 3 * quarterTurn);
  cairo_close_path(cairo);
  setSourceColor(cairo, color);
  cairo_fill(cairo);
}

}  // namespace

void drawRoundedBox(Dc& dc, const Rect& area, double radius, Color fill, Color border, double borderWidth) {
  const Size size{area.width(), area.height()};
  drawAntialiased(dc, area, [&](cairo_t* cairo) {
    fillRoundedRect(cairo, size, radius, 0, border);
    fillRoundedRect(cairo, size, radius, borderWidth, fill);
  });
}

void drawPolyline(Dc& dc, const Rect& area, std::initializer_list<RelativePoint> points, Color color, double lineWidth) {
  drawAntialiased(dc, area, [&](cairo_t* cairo) {
    for (const RelativePoint& point : points) cairo_line_to(cairo, point.x * area.width(), point.y * area.height());
    setSourceColor(cairo, color);
    cairo_set_line_width(cairo, lineWidth);
    cairo_set_line_cap(cairo, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(cairo, CAIRO_LINE_JOIN_ROUND);
    cairo_stroke(cairo);
  });
}

void drawCheckMark(Dc& dc, const Rect& square, Color color) {
  drawPolyline(dc, square, {{0.24, 0.52}, {0.43, 0.71}, {0.78, 0.31}}, color, square.width() / 8.0);
}

}  // namespace platform
