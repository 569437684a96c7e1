// The canvas that draws on paper. Everything is passed to cairo as paths and text, so it stays scalable and searchable in a PDF.
#include <glib.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <numbers>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/draw/canvas.h"
#include "platform/draw/fontrecord.h"
#include "platform/draw/lengthunits.h"
#include "platform/draw/pixels.h"
#include "platform/draw/surfacedata.h"

namespace platform {
namespace {

// Returns the perceived brightness, with the weights of ITU-R BT.601.
unsigned luminance(unsigned red, unsigned green, unsigned blue) { return (299 * red + 587 * green + 114 * blue + 500) / 1000; }

Bitmap toGrayscale(Bitmap bitmap) {
  cairo_surface_flush(bitmap.surface());
  for (Pixel& pixel : pixelsOf(bitmap.surface())) {
    const unsigned gray = luminance(channelOf(pixel, redShift), channelOf(pixel, greenShift), channelOf(pixel, blueShift));
    pixel = makePixel(channelOf(pixel, alphaShift), gray, gray, gray);
  }
  cairo_surface_mark_dirty(bitmap.surface());
  return bitmap;
}

// Returns an id that depends only on the content of a bitmap, and attaches it to the surface. A PDF file contains bitmaps with the same id
// only once.
std::string_view contentIdOf(const Bitmap& bitmap) {
  cairo_surface_t* const surface = bitmap.surface();
  if (attachedData(surface, CAIRO_MIME_TYPE_UNIQUE_ID).empty()) {
    std::string_view content = attachedData(surface, CAIRO_MIME_TYPE_JPEG);
    if (content.empty()) content = {reinterpret_cast<const char*>(bitmap.pixels()), pixelsOf(surface).size_bytes()};
    const Owned<char, g_free> checksum(
        g_compute_checksum_for_data(G_CHECKSUM_SHA256, reinterpret_cast<const guchar*>(content.data()), content.size()));
    const Size size = bitmap.size();
    attachData(surface, CAIRO_MIME_TYPE_UNIQUE_ID, std::to_string(size.cx) + "x" + std::to_string(size.cy) + " " + checksum.get());
  }
  return attachedData(surface, CAIRO_MIME_TYPE_UNIQUE_ID);
}

// A rectangle whose edges can lie between pixels.
struct ExactRect {
  double left = 0;
  double top = 0;
  double right = 0;
  double bottom = 0;
};

class PaperCanvas : public Canvas {
 public:
  PaperCanvas(cairo_surface_t* paper, const Device& device)
      : Canvas(paper), isMonochrome_(device.monochrome), patternDotSize_(double(device.logPixelsX) / referenceDpi) {
    cairo_scale(cairo(), double(pointsPerInch) / device.logPixelsX, double(pointsPerInch) / device.logPixelsY);
    cairo_translate(cairo(), device.physicalOffsetX, device.physicalOffsetY);
    cairo_set_font_options(cairo(), makeFontOptions(CAIRO_ANTIALIAS_DEFAULT, CAIRO_HINT_STYLE_NONE).get());
  }

  bool isSearchable() const override { return isPdf_; }

  void fill(std::span<const Rect> rects, const FillStyle& style) override {
    useClip(clipBox());
    for (const Rect& rect : rects) {
      const Rect part = rect.intersectRect(clipBox());
      if (!part.isRectEmpty()) addFilledRectToPath(part);
    }
    fillPath(style);
  }

  void drawRoundedBox(const RoundedBox& shape, const std::optional<FillStyle>& interior, const std::optional<Stroke>& outline) override {
    // Cairo centers a stroke on its path, so the path runs half a pen width inside the outer edge.
    const Rect outer = outline ? outline->outerBounds(shape.box) : shape.box;
    const double inset = outline ? outline->width / 2.0 : 0;
    const ExactRect pathBox{outer.left + inset, outer.top + inset, outer.right - inset, outer.bottom - inset};
    const double growth = pathBox.right - pathBox.left - shape.box.width();
    const auto makePath = [&] { makeRoundedPath(pathBox, shape.cornerWidth + growth, shape.cornerHeight + growth); };

    useClip(outer);
    if (interior) {
      makePath();
      fillPath(*interior);
    }
    if (outline) {
      makePath();
      strokePath(*outline);
    }
  }

  void fillPolygon(std::span<const Point> points, const FillStyle& style) override {
    Rect bounds = Rect::spanning(points.front(), points.front());
    for (const auto [x, y] : points)
      bounds = {std::min(bounds.left, x), std::min(bounds.top, y), std::max(bounds.right, x), std::max(bounds.bottom, y)};
    useClip(bounds);

    for (const auto [x, y] : points) cairo_line_to(cairo(), x, y);
    cairo_set_fill_rule(cairo(), CAIRO_FILL_RULE_EVEN_ODD);
    fillPath(style);
    cairo_set_fill_rule(cairo(), CAIRO_FILL_RULE_WINDING);
  }

  void drawBitmap(const Rect& destination, const Bitmap& bitmap, const Rect& source) override {
    const std::string_view contentId = isPdf_ ? contentIdOf(bitmap) : std::string_view();
    const std::optional<Bitmap> grayscale = isMonochrome_ ? std::optional(toGrayscale(bitmap)) : std::nullopt;
    if (grayscale && isPdf_) attachData(grayscale->surface(), CAIRO_MIME_TYPE_UNIQUE_ID, "gray " + std::string(contentId));
    const Bitmap& image = grayscale ? *grayscale : bitmap;

    // Cairo reads the pixels only when the page is finished, but if they change before, it keeps a copy.
    const Owned<cairo_pattern_t, cairo_pattern_destroy> pattern(cairo_pattern_create_for_surface(image.surface()));
    cairo_pattern_set_filter(pattern.get(), bitmapFilter());
    // Without this, interpolation would mix the pixels at the edge with transparent ones.
    if (bitmapFilter() != CAIRO_FILTER_NEAREST) cairo_pattern_set_extend(pattern.get(), CAIRO_EXTEND_PAD);

    cairo_matrix_t destinationToSource;
    cairo_matrix_init_translate(&destinationToSource, source.left, source.top);
    cairo_matrix_scale(&destinationToSource, double(source.width()) / destination.width(), double(source.height()) / destination.height());
    cairo_matrix_translate(&destinationToSource, -destination.left, -destination.top);
    cairo_pattern_set_matrix(pattern.get(), &destinationToSource);

    const Rect visiblePart = destination.intersectRect(clipBox());
    useClip(visiblePart);
    usePattern(pattern.get());

    // A picture that is entirely visible needs no path around it, which in a PDF takes as long as the picture itself.
    const bool isWhole = visiblePart == destination && source == Rect{0, 0, bitmap.size().cx, bitmap.size().cy};
    if (isPdf_ && isWhole) return cairo_paint(cairo());
    addToPath(visiblePart);
    cairo_fill(cairo());
  }

  // PDF has no exclusive or. The difference from white gives the same result for the full mask, and other masks are ignored. Blank paper
  // is transparent, so it is made white first; multiplying by white leaves everything else as it is.
  void invert(std::span<const Rect> rects, Color mask) override {
    if ((mask & whiteColor) != whiteColor) return;

    for (const cairo_operator_t blending : {CAIRO_OPERATOR_MULTIPLY, CAIRO_OPERATOR_DIFFERENCE}) {
      cairo_set_operator(cairo(), blending);
      fill(rects, {whiteColor});
    }
    cairo_set_operator(cairo(), CAIRO_OPERATOR_OVER);
  }

 protected:
  virtual void addFilledRectToPath(const Rect& rect) { addToPath(rect); }
  virtual cairo_filter_t bitmapFilter() const { return CAIRO_FILTER_NEAREST; }

  Color deviceColor(Color color) const override {
    if (!isMonochrome_) return color;

    const unsigned gray = luminance(redOf(color), greenOf(color), blueOf(color));
    return makeColor(gray, gray, gray);
  }

  // The characters are passed along with their glyphs, so that the text can be searched and copied.
  void drawGlyphs(const TextRun& run) override {
    if (!isPdf_) return cairo_show_glyphs(cairo(), run.glyphs.data(), int(run.glyphs.size()));

    std::string utf8 = run.font.codePage.toUtf8(run.text);
    std::ranges::replace_if(
        utf8, [](unsigned char byte) { return byte < ' '; }, ' ');

    collectText(utf8, run.glyphs);
  }

  void fillPath(const FillStyle& style) override {
    if (style.gapColor) {
      useColor(*style.gapColor);
      cairo_fill_preserve(cairo());
    }
    useColor(style.color);
    if (!style.pattern) return cairo_fill(cairo());

    ExactRect extents;
    cairo_path_extents(cairo(), &extents.left, &extents.top, &extents.right, &extents.bottom);
    extents = {std::max<double>(extents.left, clipBox().left), std::max<double>(extents.top, clipBox().top),
               std::min<double>(extents.right, clipBox().right), std::min<double>(extents.bottom, clipBox().bottom)};
    const Rect dots{int(std::floor(extents.left / patternDotSize_)), int(std::floor(extents.top / patternDotSize_)),
                    int(std::ceil(extents.right / patternDotSize_)), int(std::ceil(extents.bottom / patternDotSize_))};

    cairo_save(cairo());
    cairo_clip(cairo());
    cairo_set_fill_rule(cairo(), CAIRO_FILL_RULE_WINDING);
    if (!dots.isRectEmpty()) addPatternToPath(*style.pattern, dots);
    cairo_fill(cairo());
    cairo_restore(cairo());
  }

 private:
  // Adds the set bits of a pattern to the path as bars that are as long as possible. A tiling pattern would be shorter, but many PDF
  // viewers show seams between its tiles. `area` is measured in dots of the pattern.
  void addPatternToPath(std::uint64_t pattern, const Rect& area) {
    const auto addBar = [&](int x, int y, int width, int height) {
      cairo_rectangle(cairo(), x * patternDotSize_, y * patternDotSize_, width * patternDotSize_, height * patternDotSize_);
    };

    // A column that is set in every row becomes one vertical bar.
    unsigned solidColumns = 0xFF;
    for (int y = 0; y < patternSize; y++) solidColumns &= patternRow(pattern, y);
    for (int x = area.left; x < area.right; x++) {
      if (isPatternBitSet(solidColumns, x)) addBar(x, area.top, 1, area.height());
    }

    // The remaining bits become horizontal bars.
    for (int y = area.top; y < area.bottom; y++) {
      const unsigned bits = patternRow(pattern, y) & ~solidColumns;
      for (int x = area.left; x < area.right; x++) {
        const int barStart = x;
        while (x < area.right && isPatternBitSet(bits, x)) x++;
        if (x > barStart) addBar(barStart, y, x - barStart, 1);
      }
    }
  }

  void makeRoundedPath(const ExactRect& box, double cornerWidth, double cornerHeight) {
    const double radiusX = std::min(cornerWidth, box.right - box.left) / 2;
    const double radiusY = std::min(cornerHeight, box.bottom - box.top) / 2;
    if (radiusX <= 0 || radiusY <= 0) return cairo_rectangle(cairo(), box.left, box.top, box.right - box.left, box.bottom - box.top);

    // Cairo draws only circular arcs, so each corner is a quarter of a unit circle in a scaled coordinate system.
    cairo_matrix_t unscaled;
    cairo_get_matrix(cairo(), &unscaled);
    const auto addCorner = [&](double centerX, double centerY, int startInQuarterTurns) {
      constexpr double quarterTurn = std::numbers::pi / 2;
      cairo_translate(cairo(), centerX, centerY);
      cairo_scale(cairo(), radiusX, radiusY);
      cairo_arc(cairo(), 0, 0, 1, startInQuarterTurns * quarterTurn, (startInQuarterTurns + 1) * quarterTurn);
      cairo_set_matrix(cairo(), &unscaled);
    };

    cairo_new_path(cairo());
    addCorner(box.right - radiusX, box.top + radiusY, -1);
    addCorner(box.right - radiusX, box.bottom - radiusY, 0);
    addCorner(box.left + radiusX, box.bottom - radiusY, 1);
    addCorner(box.left + radiusX, box.top + radiusY, 2);
    cairo_close_path(cairo());
  }

  const bool isPdf_ = cairo_surface_get_type(cairo_get_target(cairo())) == CAIRO_SURFACE_TYPE_PDF;
  const bool isMonochrome_;

  // The size in pixels of one bit of a hatch.
  double patternDotSize_;
};

// Paper that is scaled into a bitmap, where one pixel of the printer would be almost invisible.
class SheetCanvas : public PaperCanvas {
 public:
  SheetCanvas(cairo_surface_t* bitmap, std::vector<Rect> visible, const Device& device, Point origin, double scale)
      : PaperCanvas(bitmap, device), visible_(std::move(visible)), scale_(scale), offset_{device.physicalOffsetX, device.physicalOffsetY} {
    SheetCanvas::resetClip();
    cairo_identity_matrix(cairo());
    cairo_translate(cairo(), origin.x, origin.y);
    cairo_scale(cairo(), scale, scale);
    cairo_translate(cairo(), offset_.x, offset_.y);
    cairo_set_font_options(cairo(), makeFontOptions(CAIRO_ANTIALIAS_GRAY, CAIRO_HINT_STYLE_NONE).get());
  }

 protected:
  void resetClip() override {
    cairo_matrix_t scaled;
    cairo_get_matrix(cairo(), &scaled);
    cairo_identity_matrix(cairo());
    cairo_reset_clip(cairo());
    for (const Rect& rect : visible_) addToPath(rect);
    cairo_clip(cairo());
    cairo_set_matrix(cairo(), &scaled);
  }

  double lineWidthOf(const Stroke& stroke) const override { return std::max<double>(stroke.width, 1 / scale_); }
  cairo_filter_t bitmapFilter() const override { return CAIRO_FILTER_GOOD; }

  void addFilledRectToPath(const Rect& rect) override {
    const Span x = alignedSpan(rect.left, rect.right, offset_.x);
    const Span y = alignedSpan(rect.top, rect.bottom, offset_.y);
    cairo_rectangle(cairo(), x.start, y.start, x.length, y.length);
  }

 private:
  struct Span {
    double start;
    double length;
  };

  // Moves both ends to the nearest border between pixels of the bitmap. A span that would vanish gets the pixel under its middle.
  Span alignedSpan(int start, int end, int offset) const {
    const double exactStart = (start + offset) * scale_;
    const double exactEnd = (end + offset) * scale_;
    const double pixels = std::round(exactEnd) - std::round(exactStart);
    const double first = pixels > 0 ? std::round(exactStart) : std::floor((exactStart + exactEnd) / 2);
    return {first / scale_ - offset, std::max(pixels, 1.0) / scale_};
  }

  // In pixels of the bitmap.
  const std::vector<Rect> visible_;

  const double scale_;
  const Point offset_;
};

}  // namespace

std::unique_ptr<Canvas> makePaperCanvas(cairo_surface_t* paper, const Device& device) {
  return std::make_unique<PaperCanvas>(paper, device);
}

std::unique_ptr<Canvas> makeSheetCanvas(cairo_surface_t* bitmap, std::vector<Rect> visible, const Device& device, Point origin,
                                        double scale) {
  return std::make_unique<SheetCanvas>(bitmap, std::move(visible), device, origin, scale);
}

}  // namespace platform
