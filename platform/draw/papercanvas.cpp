// Drawing as shapes and texts that any cairo surface takes, at the resolution of a printer.
#include "platform/draw/canvas.h"
#include "platform/draw/fontrecord.h"

namespace platform {
namespace {

using Pattern = std::unique_ptr<cairo_pattern_t, decltype(&cairo_pattern_destroy)>;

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

class PaperCanvas : public Canvas {
  bool monochrome_;
  double dot_;  // of hatches and patterns, in pixels

  // Fills the path that stands.
  void fillPath(const FillStyle& ink) {
    cairo_t* const cairo = cairo_.get();
    if (ink.gapColor) {
      useColor(*ink.gapColor);
      cairo_fill_preserve(cairo);
    }
    useColor(ink.color);
    if (!ink.pattern) return cairo_fill(cairo);
    double left, top, right, bottom;
    cairo_path_extents(cairo, &left, &top, &right, &bottom);
    cairo_save(cairo);
    cairo_clip(cairo);
    addDots(*ink.pattern, int(std::floor(left / dot_)), int(std::floor(top / dot_)), int(std::ceil(right / dot_)),
            int(std::ceil(bottom / dot_)));
    cairo_fill(cairo);
    cairo_restore(cairo);
  }

  // The dots of a pattern as bars, as long as they go: many viewers show seams between repeated tiles.
  void addDots(std::uint64_t rows, int left, int top, int right, int bottom) {
    const auto add = [&](int x, int y, int width, int height) {
      cairo_rectangle(cairo_.get(), x * dot_, y * dot_, width * dot_, height * dot_);
    };
    const auto bitsOf = [&](int y) { return unsigned(rows >> (7 - (y & 7)) * 8) & 0xFF; };
    const auto isSet = [](unsigned bits, int x) { return (bits >> (7 - (x & 7)) & 1) != 0; };
    unsigned columns = 0xFF;
    for (int y = 0; y < 8; y++) columns &= bitsOf(y);
    for (int x = left; x < right; x++) {
      if (isSet(columns, x)) add(x, top, 1, bottom - top);
    }
    for (int y = top; y < bottom; y++) {
      const unsigned bits = bitsOf(y) & ~columns;
      for (int x = left; x < right; x++) {
        const int first = x;
        while (x < right && isSet(bits, x)) x++;
        if (x > first) add(first, y, x - first, 1);
      }
    }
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

  void fill(std::span<const Rect> rects, const FillStyle& ink) override {
    useClip(clipBox_);
    for (const Rect& rect : rects) {
      if (const Rect part = rect.intersectRect(clipBox_); !part.isRectEmpty()) {
        cairo_rectangle(cairo_.get(), part.left, part.top, part.width(), part.height());
      }
    }
    fillPath(ink);
  }

  void drawRoundedBox(const RoundedBox& shape, const std::optional<FillStyle>& brush, const std::optional<Stroke>& pen) override {
    const Rect outer = pen ? pen->outerBounds(shape.box) : shape.box;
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

  void drawBitmap(const Rect& to, const Bitmap& bitmap, const Rect& from) override {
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
  Color deviceColor(Color color) const override {
    return monochrome_ ? greyOf(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF) * 0x010101 : color;
  }

  // With its characters, so that the text can be searched and copied.
  void drawGlyphs(const TextRun& run) override {
    std::string text = run.font.codePage.toUtf8(run.text);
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

std::unique_ptr<Canvas> makePaperCanvas(cairo_surface_t* paper, const Device& device) {
  return std::make_unique<PaperCanvas>(paper, device);
}

}  // namespace platform
