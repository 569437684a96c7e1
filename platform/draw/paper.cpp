// Drawing as shapes and texts that any cairo surface takes, at the resolution of a printer.
#include "platform/draw/canvas.h"
#include "platform/draw/fontrecord.h"

namespace platform {
namespace {

using Pattern = std::unique_ptr<cairo_pattern_t, decltype(&cairo_pattern_destroy)>;
using Surface = std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)>;

unsigned greyOf(unsigned red, unsigned green, unsigned blue) { return (299 * red + 587 * green + 114 * blue + 500) / 1000; }

Bitmap inGreys(Bitmap bitmap) {
  const Size size = bitmap.size();
  cairo_surface_t* const surface = bitmap.surface();
  cairo_surface_flush(surface);
  auto* const pixels = reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(surface));
  for (std::uint32_t& pixel : std::span(pixels, std::size_t(size.cx) * std::size_t(size.cy))) {
    pixel = (pixel & 0xFF000000) | greyOf(pixel >> 16 & 0xFF, pixel >> 8 & 0xFF, pixel & 0xFF) * 0x010101;
  }
  cairo_surface_mark_dirty(surface);
  return bitmap;
}

// One tile of 8 x 8 dots, as shapes so that it stays sharp.
Pattern tiles(const Ink& ink, Color color, double dot) {
  const cairo_rectangle_t tile{0, 0, 8, 8};
  const Surface dots(cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, &tile), cairo_surface_destroy);
  cairo_t* const cairo = cairo_create(dots.get());
  cairo_set_source_rgb(cairo, (color & 0xFF) / 255.0, (color >> 8 & 0xFF) / 255.0, (color >> 16 & 0xFF) / 255.0);
  for (int y = 0; y < 8; y++) {
    for (int x = 0; x < 8; x++) {
      if (*ink.rows >> (63 - 8 * y - x) & 1) cairo_rectangle(cairo, x, y, 1, 1);
    }
  }
  cairo_fill(cairo);
  cairo_destroy(cairo);

  Pattern pattern(cairo_pattern_create_for_surface(dots.get()), cairo_pattern_destroy);
  cairo_pattern_set_extend(pattern.get(), CAIRO_EXTEND_REPEAT);
  cairo_matrix_t grown;
  cairo_matrix_init_scale(&grown, 1 / dot, 1 / dot);
  cairo_pattern_set_matrix(pattern.get(), &grown);
  return pattern;
}

class PaperCanvas : public Canvas {
  bool monochrome_;
  double dot_;  // of hatches and patterns, in pixels

  void fillPath(const Ink& ink) {
    if (ink.gaps) {
      useColor(*ink.gaps);
      cairo_fill_preserve(cairo_.get());
    }
    if (ink.rows) {
      usePattern(tiles(ink, shown(ink.color), dot_).get());
    } else {
      useColor(ink.color);
    }
    cairo_fill(cairo_.get());
  }

  void roundPath(double left, double top, double right, double bottom, double cornerWidth, double cornerHeight) {
    cairo_t* const cairo = cairo_.get();
    const double x = std::min(cornerWidth, right - left) / 2, y = std::min(cornerHeight, bottom - top) / 2, quarter = std::acos(0.0);
    if (x <= 0 || y <= 0) return cairo_rectangle(cairo, left, top, right - left, bottom - top);
    const Point corners[] = {{1, 0}, {1, 1}, {0, 1}, {0, 0}};
    cairo_matrix_t straight;
    cairo_get_matrix(cairo, &straight);
    cairo_new_path(cairo);
    for (int i = 0; i < 4; i++) {
      cairo_translate(cairo, corners[i].x ? right - x : left + x, corners[i].y ? bottom - y : top + y);
      cairo_scale(cairo, x, y);
      cairo_arc(cairo, 0, 0, 1, (i - 1) * quarter, i * quarter);
      cairo_set_matrix(cairo, &straight);
    }
    cairo_close_path(cairo);
  }

 public:
  PaperCanvas(cairo_surface_t* paper, const Device& device)
      : Canvas(paper), monochrome_(device.monochrome), dot_(device.logPixelsX / 96.0) {
    cairo_scale(cairo_.get(), 72.0 / device.logPixelsX, 72.0 / device.logPixelsY);
    cairo_translate(cairo_.get(), device.physicalOffsetX, device.physicalOffsetY);
    const std::unique_ptr<cairo_font_options_t, decltype(&cairo_font_options_destroy)> outlines(cairo_font_options_create(),
                                                                                                cairo_font_options_destroy);
    cairo_font_options_set_hint_style(outlines.get(), CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_hint_metrics(outlines.get(), CAIRO_HINT_METRICS_OFF);
    cairo_set_font_options(cairo_.get(), outlines.get());
  }

  void fill(std::span<const Rect> rects, const Ink& ink) override {
    Rect around;
    for (const Rect& rect : rects) {
      const Rect part = rect.intersectRect(clipBox_);
      if (part.isRectEmpty()) continue;
      around = around.isRectEmpty() ? part
                                    : Rect{std::min(around.left, part.left), std::min(around.top, part.top),
                                           std::max(around.right, part.right), std::max(around.bottom, part.bottom)};
      cairo_rectangle(cairo_.get(), part.left, part.top, part.width(), part.height());
    }
    if (around.isRectEmpty()) return;
    useClip(around);
    fillPath(ink);
  }

  void round(const RoundBox& shape, const std::optional<Ink>& brush, const std::optional<Stroke>& pen) override {
    const Rect outer = pen ? pen->around(shape.box) : shape.box;
    const double half = pen ? pen->width / 2.0 : 0, growth = outer.width() - shape.box.width() - 2 * half;
    const auto path = [&] {
      roundPath(outer.left + half, outer.top + half, outer.right - half, outer.bottom - half, shape.cornerWidth + growth,
                shape.cornerHeight + growth);
    };
    useClip(outer);
    if (brush) {
      path();
      fillPath(*brush);
    }
    if (pen) {
      path();
      strokePath(*pen);
    }
  }

  void picture(const Rect& to, const Bitmap& bitmap, const Rect& from) override {
    const Bitmap shownPicture = monochrome_ ? inGreys(bitmap) : bitmap;
    const Pattern pattern(cairo_pattern_create_for_surface(shownPicture.surface()), cairo_pattern_destroy);
    cairo_pattern_set_filter(pattern.get(), CAIRO_FILTER_NEAREST);
    cairo_matrix_t place;
    cairo_matrix_init_translate(&place, from.left, from.top);
    cairo_matrix_scale(&place, double(from.width()) / to.width(), double(from.height()) / to.height());
    cairo_matrix_translate(&place, -to.left, -to.top);
    cairo_pattern_set_matrix(pattern.get(), &place);

    const Rect part = to.intersectRect(clipBox_);
    useClip(part);
    usePattern(pattern.get());
    cairo_rectangle(cairo_.get(), part.left, part.top, part.width(), part.height());
    cairo_fill(cairo_.get());
  }

  // What is on the sheet already can be inverted as a whole only.
  void invert(std::span<const Rect> rects, Color mask) override {
    if ((mask & 0xFFFFFF) != 0xFFFFFF) return;
    cairo_set_operator(cairo_.get(), CAIRO_OPERATOR_DIFFERENCE);
    fill(rects, {0xFFFFFF});
    cairo_set_operator(cairo_.get(), CAIRO_OPERATOR_OVER);
  }

  Region scroll(int, int, const Region&) override { return {}; }

 protected:
  Color shown(Color color) const override {
    return monochrome_ ? greyOf(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF) * 0x010101 : color;
  }

  // With its characters, so that the text can be searched and copied.
  void glyphs(const TextRun& run) override {
    std::string text = run.font.page.toUtf8(run.text);
    std::vector<cairo_text_cluster_t> clusters;
    for (std::size_t i = 0; i < text.size();) {
      const auto first = static_cast<unsigned char>(text[i]);
      const int length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : first >= 0xC0 ? 2 : 1;
      if (first < ' ') text[i] = ' ';
      clusters.push_back({length, 1});
      i += std::size_t(length);
    }
    cairo_show_text_glyphs(cairo_.get(), text.data(), int(text.size()), run.glyphs.data(), int(run.glyphs.size()), clusters.data(),
                           int(clusters.size()), cairo_text_cluster_flags_t(0));
  }
};

}  // namespace

std::unique_ptr<Canvas> paperCanvas(cairo_surface_t* paper, const Device& device) { return std::make_unique<PaperCanvas>(paper, device); }

}  // namespace platform
