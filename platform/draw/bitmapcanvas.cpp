// The canvas that draws into a bitmap. It writes shapes directly into the pixels, and uses cairo only for text, paths and wide slanted
// lines.
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "platform/draw/canvas.h"
#include "platform/draw/fontrecord.h"
#include "platform/draw/pixels.h"

namespace platform {
namespace {

// Composites one premultiplied pixel over another.
Pixel blendOver(Pixel above, Pixel below) {
  const unsigned transparency = 255 - channelOf(above, alphaShift);
  if (transparency == 0) return above;
  if (above == 0) return below;

  Pixel result = 0;
  for (const int shift : {alphaShift, redShift, greenShift, blueShift}) {
    // These two lines divide by 255 with rounding, without a division.
    const unsigned product = channelOf(below, shift) * transparency + 128;
    const unsigned shiningThrough = (product + (product >> 8)) >> 8;
    result |= (channelOf(above, shift) + shiningThrough) << shift;
  }
  return result;
}

// When `sourceLength` pixels are stretched to `length` pixels, returns the source pixel under the center of pixel number `index`.
int nearestSourceIndex(std::int64_t index, std::int64_t length, int sourceLength) {
  return int(length == sourceLength ? index : (2 * index + 1) * sourceLength / (2 * length));
}

class BitmapCanvas : public Canvas {
 public:
  BitmapCanvas(cairo_surface_t* surface, Point origin, Enlargement enlargement)
      : Canvas(surface), surface_(surface), width_(cairo_image_surface_get_width(surface)), origin_(origin), enlargement_(enlargement) {
    cairo_set_antialias(cairo(), CAIRO_ANTIALIAS_NONE);
    cairo_scale(cairo(), enlargement.factor, enlargement.factor);
    cairo_translate(cairo(), origin.x, origin.y);

    // These options apply to rotated and enlarged text. Other text uses the hinted font that useFont selects.
    cairo_set_font_options(cairo(), makeFontOptions(CAIRO_ANTIALIAS_GRAY, CAIRO_HINT_STYLE_NONE).get());
  }

  void fill(std::span<const Rect> rects, const FillStyle& style) override {
    if (style.pattern) {
      forEachVisiblePart(rects, [&](const Rect& part) { fillWithPattern(part, style); });
    } else {
      forEachVisiblePart(rects, [&](const Rect& part) { fillSolid(part, opaquePixel(style.color)); });
    }
  }

  void drawRoundedBox(const RoundedBox& shape, const std::optional<FillStyle>& interior, const std::optional<Stroke>& outline) override {
    const Rect outerBox = outline ? outline->outerBounds(shape.box) : shape.box;
    const int growth = outerBox.width() - shape.box.width();
    const RoundedBox outerShape(outerBox, shape.cornerWidth + growth, shape.cornerHeight + growth);

    // The interior is also filled underneath the outline, so that no pixel between the two is missed.
    if (interior) fill(visibleRowsOf(outerShape), *interior);
    if (!outline) return;

    if (outline->width > 1) {
      drawWideOutline(outerShape, *outline);
    } else {
      drawThinRuns(outlineRuns(shape, clipBox()), *outline);
    }
  }

  // A pixel is filled if its center is inside.
  void fillPolygon(std::span<const Point> points, const FillStyle& style) override {
    const auto [highest, lowest] = std::ranges::minmax(points, {}, &Point::y);
    std::vector<Rect> spans;
    std::vector<int> crossings;
    for (int y = std::max(highest.y, clipBox().top); y < std::min(lowest.y, clipBox().bottom); y++) {
      crossings.clear();
      for (std::size_t i = 1; i < points.size(); i++) {
        const auto [upper, lower] = std::ranges::minmax({points[i - 1], points[i]}, {}, &Point::y);
        if (y < upper.y || y >= lower.y) continue;
        crossings.push_back(int(std::ceil(upper.x + (y + 0.5 - upper.y) * (lower.x - upper.x) / (lower.y - upper.y) - 0.5)));
      }
      std::ranges::sort(crossings);

      spans.clear();
      for (std::size_t i = 1; i < crossings.size(); i += 2) spans.push_back({crossings[i - 1], y, crossings[i], y + 1});
      fill(spans, style);
    }
  }

  void drawBitmap(const Rect& destination, const Bitmap& bitmap, const Rect& source) override {
    const Size size = bitmap.size();
    const Pixel* const sourcePixels = bitmap.pixels();
    const Rect target = toSurface(destination);
    const int width = target.width();
    const int sourceWidth = source.width();

    forEachVisiblePart({&destination, 1}, [&](const Rect& part) {
      for (int y = part.top; y < part.bottom; y++) {
        const int sourceY = source.top + nearestSourceIndex(y - target.top, target.height(), source.height());
        if (sourceY < 0 || sourceY >= size.cy) continue;

        const Pixel* const sourceRow = sourcePixels + std::ptrdiff_t(sourceY) * size.cx;
        Pixel* const pixels = row(y);
        for (int x = part.left; x < part.right; x++) {
          const int sourceX = source.left + nearestSourceIndex(x - target.left, width, sourceWidth);
          if (sourceX >= 0 && sourceX < size.cx) pixels[x] = blendOver(sourceRow[sourceX], pixels[x]);
        }
      }
    });
  }

  void invert(std::span<const Rect> rects, Color mask) override {
    const Pixel invertedBits = makePixel(/*alpha=*/0, redOf(mask), greenOf(mask), blueOf(mask));
    forEachVisiblePart(rects, [&](const Rect& part) {
      for (int y = part.top; y < part.bottom; y++) {
        Pixel* const pixels = row(y);
        for (int x = part.left; x < part.right; x++) pixels[x] ^= invertedBits;
      }
    });
  }

  std::unique_ptr<Canvas> makeSheet(const Device& printer, Point origin, double scale) const override {
    std::vector<Rect> visible;
    for (const Rect& rect : clipRects()) visible.push_back(toSurface(rect));
    const Point corner = enlargement_.enlarge(Point{origin_.x + origin.x, origin_.y + origin.y});
    return makeSheetCanvas(surface_, std::move(visible), printer, corner, scale * enlargement_.factor);
  }

 protected:
  void drawSlantedLine(Point from, Point to, const Stroke& stroke) override {
    if (stroke.width > 1) return Canvas::drawSlantedLine(from, to, stroke);
    drawThinRuns(lineRuns(from, to, clipBox()), stroke);
  }

  void fillPath(const FillStyle& style) override {
    if (style.pattern) {
      useTiles(style);
    } else {
      useColor(style.color);
    }
    cairo_fill(cairo());
  }

  void useFont(const FontRecord& font) override {
    if (enlargement_.factor == 1) return cairo_set_scaled_font(cairo(), font.screenFont);
    Canvas::useFont(font);
  }
  void drawGlyphs(const TextRun& run) override { cairo_show_glyphs(cairo(), run.glyphs.data(), int(run.glyphs.size())); }

 private:
  // Makes the style's pattern the source with which cairo draws.
  void useTiles(const FillStyle& style) {
    const Bitmap tile(patternSize, patternSize);
    const Pixel gapPixel = style.gapColor ? opaquePixel(*style.gapColor) : 0;
    const auto pixels = pixelsOf(tile.surface());
    for (int y = 0; y < patternSize; y++) {
      const unsigned bits = patternRow(*style.pattern, y);
      for (int x = 0; x < patternSize; x++) pixels[y * patternSize + x] = isPatternBitSet(bits, x) ? opaquePixel(style.color) : gapPixel;
    }
    cairo_surface_mark_dirty(tile.surface());

    const Owned<cairo_pattern_t, cairo_pattern_destroy> pattern(cairo_pattern_create_for_surface(tile.surface()));
    cairo_pattern_set_extend(pattern.get(), CAIRO_EXTEND_REPEAT);
    cairo_pattern_set_filter(pattern.get(), CAIRO_FILTER_NEAREST);
    usePattern(pattern.get());
  }

  // Returns the pixels of the surface that show this rectangle.
  Rect toSurface(const Rect& rect) const { return enlargement_.enlarge(rect.offsetRect(origin_.x, origin_.y)); }

  // Returns the address of the first pixel in a row of the surface. Only the pixels within the clip may be accessed through it.
  Pixel* row(int y) const { return pixels_ + y * width_; }

  // Calls `changePixels` with the pixels of each rectangle that remains of `rects` after clipping, and lets cairo know about the change.
  template <typename ChangePixels>
  void forEachVisiblePart(std::span<const Rect> rects, ChangePixels changePixels) {
    cairo_surface_flush(surface_);
    for (const Rect& rect : rects) {
      if (rect.intersectRect(clipBox()).isRectEmpty()) continue;

      for (const Rect& clip : clipRects()) {
        const Rect part = rect.intersectRect(clip);
        if (!part.isRectEmpty()) changePixels(toSurface(part));
      }
    }
    cairo_surface_mark_dirty(surface_);
  }

  // Copying the first row is faster than filling each of them.
  void fillSolid(const Rect& part, Pixel pixel) {
    const int width = part.width();
    Pixel* const firstRow = row(part.top) + part.left;
    std::fill_n(firstRow, width, pixel);
    for (int y = part.top + 1; y < part.bottom; y++) std::copy_n(firstRow, width, row(y) + part.left);
  }

  void fillWithPattern(const Rect& part, const FillStyle& style) {
    const Pixel setPixel = opaquePixel(style.color);
    const Pixel gapPixel = opaquePixel(style.gapColor.value_or(blackColor));
    std::vector<int> columns;
    for (int x = part.left; x < part.right; x++) columns.push_back(enlargement_.reduce(x) - origin_.x);

    for (int y = part.top; y < part.bottom; y++) {
      Pixel* const pixels = row(y);
      const unsigned bits = patternRow(*style.pattern, enlargement_.reduce(y) - origin_.y);
      for (int x = part.left; x < part.right; x++) {
        if (isPatternBitSet(bits, columns[std::size_t(x - part.left)])) {
          pixels[x] = setPixel;
        } else if (style.gapColor) {
          pixels[x] = gapPixel;
        }
      }
    }
  }

  // Returns one rectangle for each row of pixels of the shape, leaving out the rows above and below the clip.
  std::vector<Rect> visibleRowsOf(const RoundedBox& shape) const {
    std::vector<Rect> rows;
    const int bottom = std::min(shape.box.bottom, clipBox().bottom);
    for (int y = std::max(shape.box.top, clipBox().top); y < bottom; y++) {
      const int inset = shape.inset(y - shape.box.top);
      rows.push_back({shape.box.left + inset, y, shape.box.right - inset, y + 1});
    }
    return rows;
  }

  // Draws runs with a stroke that is one pixel wide.
  void drawThinRuns(std::span<const PixelRun> runs, const Stroke& stroke) {
    if (!stroke.dashes.empty()) return drawDashed(runs, stroke);

    std::vector<Rect> rects;
    for (const PixelRun& run : runs) rects.push_back(run.pixels);
    fill(rects, {stroke.color});
  }

  // Fills the area between `outer` and the same shape shrunk by the stroke's width.
  void drawWideOutline(const RoundedBox& outer, const Stroke& stroke) {
    const int shrinkage = 2 * stroke.width;
    const RoundedBox inner(outer.box.inflateRect(-stroke.width, -stroke.width), outer.cornerWidth - shrinkage,
                           outer.cornerHeight - shrinkage);

    std::vector<Rect> rects;
    for (const auto& [left, top, right, bottom] : visibleRowsOf(outer)) {
      const bool crossesInner = !inner.box.isRectEmpty() && top >= inner.box.top && top < inner.box.bottom;
      if (crossesInner) {
        const int inset = inner.inset(top - inner.box.top);
        rects.push_back({left, top, inner.box.left + inset, bottom});
        rects.push_back({inner.box.right - inset, top, right, bottom});
      } else {
        rects.push_back({left, top, right, bottom});
      }
    }
    fill(rects, {stroke.color});
  }

  // The base class's cairo context keeps the surface alive.
  cairo_surface_t* surface_;

  std::ptrdiff_t width_;
  Pixel* pixels_ = pixelsOf(surface_).data();

  // Where the coordinate (0, 0) is on a surface that is not enlarged.
  Point origin_;
  Enlargement enlargement_;
};

}  // namespace

std::unique_ptr<Canvas> makeBitmapCanvas(const Bitmap& bitmap, Point origin, Enlargement enlargement) {
  return std::make_unique<BitmapCanvas>(bitmap.surface(), origin, enlargement);
}

}  // namespace platform
