// Drawing into memory. Shapes are written pixel by pixel; cairo smooths texts and draws wide slopes.
#include "platform/draw/canvas.h"
#include "platform/draw/fontrecord.h"

namespace platform {
namespace {

using Pixel = std::uint32_t;  // opacity, red, green, blue; colours already multiplied by the opacity
Pixel pixelOf(Color color) { return 0xFF000000 | (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF); }

Pixel over(Pixel above, Pixel below) {
  const unsigned rest = 255 - (above >> 24);
  if (rest == 0) return above;
  Pixel mixed = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    const unsigned part = (below >> shift & 0xFF) * rest + 128;
    mixed |= ((above >> shift & 0xFF) + ((part + (part >> 8)) >> 8)) << shift;
  }
  return mixed;
}

class PictureCanvas : public Canvas {
  cairo_surface_t* surface_;  // which `cairo_` keeps
  Pixel* origin_;             // where the pixel (0, 0) is or would be
  std::ptrdiff_t width_;
  Pixel* row(int y) const { return origin_ + y * width_; }

  // Calls write(part) for what the clip leaves of each rectangle.
  template <typename Write>
  void write(std::span<const Rect> rects, Write write) {
    cairo_surface_flush(surface_);
    for (const Rect& rect : rects) {
      if (rect.intersectRect(clipBox_).isRectEmpty()) continue;
      for (const Rect& clip : clip_) {
        if (const Rect part = rect.intersectRect(clip); !part.isRectEmpty()) write(part);
      }
    }
    cairo_surface_mark_dirty(surface_);
  }

  // Calls use(first, end) for the pixels of each row of a shape, cut to the clip's box.
  template <typename Use>
  void forRows(const RoundedBox& shape, Use use) const {
    const int last = std::min(shape.box.bottom, clipBox_.bottom);
    for (int y = std::max(shape.box.top, clipBox_.top); y < last; y++) {
      const int inset = shape.inset(y - shape.box.top);
      use(y, shape.box.left + inset, shape.box.right - inset);
    }
  }

  void thin(std::span<const PixelRun> runs, const Stroke& pen) {
    if (!pen.dashes.empty()) return drawDashed(runs, pen);
    std::vector<Rect> pixels;
    for (const PixelRun& run : runs) pixels.push_back(run.pixels);
    fill(pixels, {pen.color});
  }

  void ring(const RoundedBox& outside, const Stroke& pen) {
    const Rect inner = outside.box.inflateRect(-pen.width, -pen.width);
    const RoundedBox inside(inner, std::max(0, outside.cornerWidth - 2 * pen.width), std::max(0, outside.cornerHeight - 2 * pen.width));
    std::vector<Rect> pixels;
    forRows(outside, [&](int y, int first, int end) {
      if (inner.isRectEmpty() || y < inner.top || y >= inner.bottom) return pixels.push_back({first, y, end, y + 1});
      const int inset = inside.inset(y - inner.top);
      pixels.push_back({first, y, inner.left + inset, y + 1});
      pixels.push_back({inner.right - inset, y, end, y + 1});
    });
    fill(pixels, {pen.color});
  }

 public:
  PictureCanvas(cairo_surface_t* surface, Point origin)
      : Canvas(surface), surface_(surface), width_(cairo_image_surface_get_width(surface)) {
    origin_ = reinterpret_cast<Pixel*>(cairo_image_surface_get_data(surface)) + origin.y * width_ + origin.x;
    cairo_set_antialias(cairo_.get(), CAIRO_ANTIALIAS_NONE);
    cairo_translate(cairo_.get(), origin.x, origin.y);
    const std::unique_ptr<cairo_font_options_t, decltype(&cairo_font_options_destroy)> turned(cairo_font_options_create(),
                                                                                              cairo_font_options_destroy);
    cairo_font_options_set_antialias(turned.get(), CAIRO_ANTIALIAS_GRAY);
    cairo_font_options_set_hint_style(turned.get(), CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_hint_metrics(turned.get(), CAIRO_HINT_METRICS_OFF);
    cairo_set_font_options(cairo_.get(), turned.get());
  }

  void fill(std::span<const Rect> rects, const FillStyle& ink) override {
    const Pixel color = pixelOf(ink.color), gap = pixelOf(ink.gapColor.value_or(0));
    if (!ink.pattern) {
      return write(rects, [&](const Rect& part) {
        Pixel* const first = row(part.top) + part.left;
        std::fill_n(first, part.width(), color);
        for (int y = part.top + 1; y < part.bottom; y++) std::copy_n(first, part.width(), row(y) + part.left);
      });
    }
    write(rects, [&](const Rect& part) {
      for (int y = part.top; y < part.bottom; y++) {
        Pixel* const pixels = row(y);
        const unsigned bits = unsigned(*ink.pattern >> (7 - (y & 7)) * 8) & 0xFF;
        for (int x = part.left; x < part.right; x++) {
          if (bits >> (7 - (x & 7)) & 1) {
            pixels[x] = color;
          } else if (ink.gapColor) {
            pixels[x] = gap;
          }
        }
      }
    });
  }

  // The brush fills all that the pen reaches, which then covers its part: no pixel is missed between the two.
  void drawRoundedBox(const RoundedBox& shape, const std::optional<FillStyle>& brush, const std::optional<Stroke>& pen) override {
    const Rect outer = pen ? pen->outerBounds(shape.box) : shape.box;
    const int growth = outer.width() - shape.box.width();
    const RoundedBox outside(outer, shape.cornerWidth + growth, shape.cornerHeight + growth);
    if (brush) {
      std::vector<Rect> rows;
      forRows(outside, [&](int y, int first, int end) { rows.push_back({first, y, end, y + 1}); });
      fill(rows, *brush);
    }
    if (pen && pen->width > 1) return ring(outside, *pen);
    if (pen) {
      std::vector<PixelRun> runs;
      appendOutlineRuns(shape, clipBox_, runs);
      thin(runs, *pen);
    }
  }

  void drawBitmap(const Rect& to, const Bitmap& bitmap, const Rect& from) override {
    const Size size = bitmap.size();
    const auto* const source = reinterpret_cast<const Pixel*>(cairo_image_surface_get_data(bitmap.surface()));
    const auto nearest = [](std::int64_t at, int length, int fromBegin, int fromLength) {
      return fromBegin + int((2 * at + 1) * fromLength / (2 * std::int64_t(length)));
    };
    write({&to, 1}, [&](const Rect& part) {
      for (int y = part.top; y < part.bottom; y++) {
        const int sourceY = nearest(y - to.top, to.height(), from.top, from.height());
        if (sourceY < 0 || sourceY >= size.cy) continue;
        Pixel* const pixels = row(y);
        for (int x = part.left; x < part.right; x++) {
          const int sourceX = nearest(x - to.left, to.width(), from.left, from.width());
          if (sourceX >= 0 && sourceX < size.cx) pixels[x] = over(source[std::ptrdiff_t(sourceY) * size.cx + sourceX], pixels[x]);
        }
      }
    });
  }

  void invert(std::span<const Rect> rects, Color mask) override {
    const Pixel bits = pixelOf(mask) & 0xFFFFFF;
    write(rects, [&](const Rect& part) {
      for (int y = part.top; y < part.bottom; y++) {
        Pixel* const pixels = row(y);
        for (int x = part.left; x < part.right; x++) pixels[x] ^= bits;
      }
    });
  }

  Region scroll(int dx, int dy, const Region& area) override {
    Region seen;
    for (const Rect& clip : clip_) seen |= clip;
    seen &= area;
    Region moved = seen;
    moved.offsetRgn(dx, dy);
    moved &= seen;

    const Rect box = moved.getRgnBox();
    const std::vector<Rect> parts = moved.rects();
    std::vector<Pixel> before(std::size_t(box.width()) * std::size_t(box.height()));
    for (int y = box.top; y < box.bottom; y++) {
      const Pixel* const pixels = row(y - dy) - dx;
      std::copy(pixels + box.left, pixels + box.right, before.begin() + std::ptrdiff_t(y - box.top) * box.width());
    }
    write(parts, [&](const Rect& part) {
      for (int y = part.top; y < part.bottom; y++) {
        const auto pixels = before.begin() + std::ptrdiff_t(y - box.top) * box.width() - box.left;
        std::copy(pixels + part.left, pixels + part.right, row(y) + part.left);
      }
    });
    return seen -= moved;
  }

 protected:
  void drawSlantedLine(Point from, Point to, const Stroke& stroke) override {
    if (stroke.width > 1) return Canvas::drawSlantedLine(from, to, stroke);
    std::vector<PixelRun> runs;
    appendLineRuns(from, to, clipBox_, runs);
    thin(runs, stroke);
  }
  void useFont(const FontRecord& font) override { cairo_set_scaled_font(cairo_.get(), font.screenFont); }
  void drawGlyphs(const TextRun& run) override { cairo_show_glyphs(cairo_.get(), run.glyphs.data(), int(run.glyphs.size())); }
};

}  // namespace

std::unique_ptr<Canvas> makeBitmapCanvas(const Bitmap& picture, Point origin) {
  return std::make_unique<PictureCanvas>(picture.surface(), origin);
}

}  // namespace platform
