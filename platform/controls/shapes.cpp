#include "platform/controls/shapes.h"

#include <cairo.h>

#include <numbers>

namespace platform {
namespace {

constexpr int paperScale = 8;  // a pixel of paper is seen as little as the smoothed edge of one on the screen

void useColor(cairo_t* cairo, Color color) {
  cairo_set_source_rgb(cairo, (color & 0xFF) / 255.0, (color >> 8 & 0xFF) / 255.0, (color >> 16 & 0xFF) / 255.0);
}

// Shapes of a `Dc` have hard edges; smooth ones are laid over what is there as a small picture.
template <class Draw>
void drawSmooth(Dc& dc, const Rect& area, Draw draw) {
  if (area.isRectEmpty()) return;
  const int scale = dc.device().technology == DT_RASDISPLAY ? 1 : paperScale;
  Bitmap picture(area.width() * scale, area.height() * scale);
  picture.setTransparentColor(0xFFFFFF);
  const std::unique_ptr<cairo_t, decltype(&cairo_destroy)> cairo(cairo_create(picture.surface()), cairo_destroy);
  cairo_scale(cairo.get(), scale, scale);
  draw(cairo.get());
  cairo_surface_flush(picture.surface());
  dc.bitBlt(area, picture, {0, 0, area.width() * scale, area.height() * scale});
}

void roundPath(cairo_t* cairo, double inset, double width, double height, double radius) {
  constexpr double quarter = std::numbers::pi / 2;
  const double r = std::max(0.0, radius - inset);
  cairo_new_path(cairo);
  cairo_arc(cairo, width - inset - r, inset + r, r, -quarter, 0);
  cairo_arc(cairo, width - inset - r, height - inset - r, r, 0, quarter);
  cairo_arc(cairo, inset + r, height - inset - r, r, quarter, 2 * quarter);
  cairo_arc(cairo, inset + r, inset + r, r, 2 * quarter, 3 * quarter);
  cairo_close_path(cairo);
}

}  // namespace

void drawBox(Dc& dc, const Rect& area, double radius, Color fill, Color border, double thickness) {
  drawSmooth(dc, area, [&](cairo_t* cairo) {
    roundPath(cairo, 0, area.width(), area.height(), radius);
    useColor(cairo, border);
    cairo_fill(cairo);
    roundPath(cairo, thickness, area.width(), area.height(), radius);
    useColor(cairo, fill);
    cairo_fill(cairo);
  });
}

void drawStroke(Dc& dc, const Rect& square, std::initializer_list<std::pair<double, double>> points, Color color, double thickness) {
  drawSmooth(dc, square, [&](cairo_t* cairo) {
    for (const auto& [x, y] : points) cairo_line_to(cairo, x * square.width(), y * square.height());
    useColor(cairo, color);
    cairo_set_line_width(cairo, thickness);
    cairo_set_line_cap(cairo, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(cairo, CAIRO_LINE_JOIN_ROUND);
    cairo_stroke(cairo);
  });
}

void drawTick(Dc& dc, const Rect& square, Color color) {
  drawStroke(dc, square, {{0.24, 0.52}, {0.43, 0.71}, {0.78, 0.31}}, color, square.width() / 8.0);
}

}  // namespace platform
