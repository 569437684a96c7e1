// Painting a screenful of cells, each with a background and a text.
#include <cairo.h>

#include <cmath>
#include <string>
#include <string_view>

#include "bench/bench.h"
#include "platform/draw/dc.h"
#include "vantile/render/testing/paintedvantile.h"

using namespace platform;

namespace {

constexpr int columns = 20;
constexpr int rows = 100;
constexpr int width = 100;
constexpr int height = 20;
constexpr int screenSize = 2048;
constexpr std::string_view text = "Lisbon 184.25";

Rect cellRect(int i) {
  const int left = i % columns * width;
  const int top = i / columns * height;
  return {left, top, left + width, top + height};
}
Color backgroundOf(int i) { return i / columns % 2 ? 0xFFFFFF : 0xF0F0F0; }

void paintWithVantile(benchmark::State& state) {
  std::string definition =
      "release 8; vantile(units=1) header(height=0) detail(height=20) table(column=(type=char(20) name=a dbname=\"a\")) data(";
  for (int row = 0; row < rows; row++) definition += (row ? ",\"" : "\"") + std::string(text) + "\"";
  definition += ")";
  for (int column = 0; column < columns; column++)
    definition += "column(id=1 x=\"" + std::to_string(column * width) + "\" y=\"0\" height=\"20\" width=\"" + std::to_string(width) +
                  "\" alignment=\"1\" color=\"0\" font.face=\"Arial\" font.height=\"-10\" background.mode=\"0\" "
                  "background.color=\"0~tif(mod(getrow(), 2) = 1, 16777215, 15790320)\")";
  const auto vantile = vn::makeVantile(definition);
  const vn::Target target = vn::windowlessScreenTarget(*vantile, {screenSize, screenSize});
  const auto layout = vn::layoutOf(*vantile, target);
  vn::View& view = vn::viewOf(*vantile);
  Bitmap screen(screenSize, screenSize);
  Dc dc(screen);
  for (auto _ : state) {
    vn::Evaluation at(*vantile, view);
    vn::PaintContext painting{
        .dc = dc, .vantile = *vantile, .view = view, .target = target, .evaluation = at, .dirtyRegion = Rect{0, 0, screenSize, screenSize}};
    vn::paintBands(painting, *layout, {.deviceRect = {0, 0, screenSize, screenSize}});
  }
}

void paintWithPlatform(benchmark::State& state) {
  Bitmap screen(screenSize, screenSize);
  Dc dc(screen);
  dc.selectObject(Font({.height = -13, .faceName = "Arial"}));
  dc.setBkMode(TRANSPARENT);
  for (auto _ : state) {
    for (int i = 0; i < columns * rows; i++) {
      const Rect box = cellRect(i);
      dc.fillRect(box, backgroundOf(i));
      dc.drawText(text, box.inflateRect(-3, 0), DT_SINGLELINE | DT_RIGHT | DT_VCENTER);
    }
  }
}

// The baseline is careful use of cairo: one font, and a table of glyphs and widths that is built once.
void paintWithBareCairo(benchmark::State& state) {
  cairo_surface_t* const screen = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, screenSize, screenSize);
  cairo_t* const cairo = cairo_create(screen);
  cairo_select_font_face(cairo, "Liberation Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
  cairo_set_font_size(cairo, 13);
  cairo_scaled_font_t* const font = cairo_get_scaled_font(cairo);
  cairo_glyph_t glyphs[256];
  double widths[256];
  for (int byte = ' '; byte < 127; byte++) {
    const char character = char(byte);
    cairo_glyph_t* glyph = &glyphs[byte];
    int count = 1;
    cairo_scaled_font_text_to_glyphs(font, 0, 0, &character, 1, &glyph, &count, nullptr, nullptr, nullptr);
    cairo_text_extents_t extents;
    cairo_scaled_font_glyph_extents(font, glyph, 1, &extents);
    widths[byte] = std::round(extents.x_advance);
  }
  for (auto _ : state) {
    for (int i = 0; i < columns * rows; i++) {
      const Rect box = cellRect(i);
      const double grey = (backgroundOf(i) & 0xFF) / 255.0;
      cairo_set_source_rgb(cairo, grey, grey, grey);
      cairo_rectangle(cairo, box.left, box.top, box.width(), box.height());
      cairo_fill(cairo);

      cairo_glyph_t run[text.size()];
      double x = 0;
      for (std::size_t k = 0; k < text.size(); k++) {
        run[k] = {glyphs[int(text[k])].index, x, box.top + 13.0};
        x += widths[int(text[k])];
      }
      for (cairo_glyph_t& glyph : run) glyph.x += box.right - 3 - x;
      cairo_set_source_rgb(cairo, 0, 0, 0);
      cairo_show_glyphs(cairo, run, int(text.size()));
    }
  }
  cairo_destroy(cairo);
  cairo_surface_destroy(screen);
}

const Compare platformDrawing({"draw a screenful of 2,000 cells", "bare cairo", 1 / 0.75, paintWithPlatform, paintWithBareCairo});
const Compare vantilePainting({"paint a Vantile of 2,000 cells", "bare cairo", 1 / 0.75, paintWithVantile, paintWithBareCairo});

// The window shows only the beginning of the line.
double memoryOfLongLine() {
  constexpr std::size_t length = 10'000'000;
  const std::string line(length, 'x');
  return extraMemoryOf([&] {
           Bitmap screen(width, height);
           Dc(screen).drawText(line, {0, 0, width, height}, DT_SINGLELINE | DT_NOPREFIX);
         }) /
         length;
}

const Compare longLine({"memory while painting a line of 10 MB", "the line", 1, memoryOfLongLine});

}  // namespace
