#pragma once
// The back end of a Dc. The Dc holds the state that callers set and resolves it into fill styles, strokes and runs of glyphs; the Canvas
// puts these on a target. One implementation draws into a bitmap and one on paper, and this base class has what they share.
// All coordinates are those of the Dc.

#include <cairo.h>

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/cairohandles.h"
#include "platform/draw/enlargement.h"
#include "platform/draw/fillstyle.h"
#include "platform/draw/region.h"
#include "platform/draw/strokes.h"

namespace platform {

struct FontRecord;
struct PathPoint;

struct PathStyle {
  bool isClosed = false;

  // Whether the corners and ends of the outline are round instead of square.
  bool isRounded = false;
  std::optional<FillStyle> interior{};
  std::optional<Stroke> outline{};
};

// One line of text in one font, ready to be drawn.
struct TextRun {
  const FontRecord& font;
  std::string_view text;

  // There is one glyph for each character of the text, positioned on the baseline.
  std::span<const cairo_glyph_t> glyphs;

  // The box that the text occupies in the layout.
  Rect cell;

  // The box around the visible parts of the glyphs, which can be wider than the cell, for example in italics.
  Rect inkBounds;

  Color color = blackColor;

  // If this is set, the cell is filled with it first.
  std::optional<Color> background{};

  // The underlines and strikeout lines.
  std::span<const Rect> decorations{};

  // If not null, the text is clipped to this rectangle in addition to the canvas's clip. The rectangle is not rotated.
  const Rect* clip = nullptr;

  // The text is rotated counterclockwise about `pivot` by `escapement` tenths of a degree.
  Point pivot{};
  int escapement = 0;
};

class Canvas {
 public:
  virtual ~Canvas() { showCollectedText(); }

  // All drawing is restricted to this region. It must be set before anything is drawn.
  void setClip(const Region& clip);
  const Rect& clipBox() const { return clipBox_; }

  // Whether users can search the texts of the output. They also find the end of a line that the clip hides.
  virtual bool isSearchable() const { return false; }

  virtual void fill(std::span<const Rect> rects, const FillStyle& style) = 0;
  void fillRect(const Rect& rect, const FillStyle& style) { fill({&rect, 1}, style); }

  // The point `to` is not included.
  void drawLine(Point from, Point to, const Stroke& stroke);

  // The last point is not included. All coordinates must lie within the range that cairo can handle.
  void drawPolyline(std::span<const Point> points, const Stroke& stroke);

  // Fills by the even-odd rule. The last point must equal the first.
  virtual void fillPolygon(std::span<const Point> points, const FillStyle& style) = 0;

  // There must be at least one point, and all coordinates must lie within the range that cairo can handle.
  void drawPath(std::span<const PathPoint> points, const PathStyle& style);

  // Draws the outline of a rectangle.
  void drawFrame(const Rect& box, const Stroke& stroke);

  virtual void drawRoundedBox(const RoundedBox& shape, const std::optional<FillStyle>& interior, const std::optional<Stroke>& outline) = 0;
  void drawText(const TextRun& run);

  // These two are documented at Dc::bitBlt and Dc::invertRgn.
  virtual void drawBitmap(const Rect& destination, const Bitmap& bitmap, const Rect& source) = 0;
  virtual void invert(std::span<const Rect> rects, Color mask) = 0;

  // Returns a canvas that shows a sheet of paper within the clip of this one, or null if this is not a bitmap. The arguments are those of
  // SheetDc.
  virtual std::unique_ptr<Canvas> makeSheet(const Device& /*printer*/, Point /*origin*/, double /*scale*/) const { return nullptr; }

 protected:
  // The canvas holds a reference to the surface.
  explicit Canvas(cairo_surface_t* surface);

  // ---- What a derived class can customize ----

  // Draws a line that is neither horizontal nor vertical. The default leaves it to cairo.
  virtual void drawSlantedLine(Point from, Point to, const Stroke& stroke);

  // Fills and clears cairo's current path.
  virtual void fillPath(const FillStyle& style) = 0;

  // Draws only the glyphs of a run; cairo's font, color and clip have been set.
  virtual void drawGlyphs(const TextRun& run) = 0;

  // Makes this font cairo's current one.
  virtual void useFont(const FontRecord& font);

  // Returns the color that the device outputs in place of `color`.
  virtual Color deviceColor(Color color) const { return color; }

  // Lets cairo draw everywhere on the canvas.
  virtual void resetClip() { cairo_reset_clip(cairo()); }

  // Returns the width with which cairo draws a stroke.
  virtual double lineWidthOf(const Stroke& stroke) const { return stroke.width; }

  // ---- Helpers for derived classes ----

  // What is done with cairo now comes after all text that has been collected.
  cairo_t* cairo() {
    showCollectedText();
    return cairo_.get();
  }

  // Cairo shows many texts at once much faster than one after the other. So this collects them until something else is drawn, or until the
  // canvas is destroyed. Each character of `utf8` has one glyph.
  void collectText(std::string_view utf8, std::span<const cairo_glyph_t> glyphs);

  const std::vector<Rect>& clipRects() const { return clipRects_; }

  // Sets cairo's clip for drawing something that lies within `bounds`. If `extraClip` is given, the clip is restricted to it.
  void useClip(const Rect& bounds, const Rect* extraClip = nullptr);

  // These set the source with which cairo draws.
  void useColor(Color color);
  void usePattern(cairo_pattern_t* pattern);

  // Adds a rectangle to cairo's current path.
  void addToPath(const Rect& rect);

  // Strokes and clears cairo's current path. The dash pattern starts as if the path had already been `dashOffset` pixels long.
  void strokePath(const Stroke& stroke, double dashOffset = 0);

  void drawDashed(std::span<const PixelRun> runs, const Stroke& stroke);

 private:
  struct CollectedText {
    std::string utf8{};
    std::vector<cairo_glyph_t> glyphs{};
    std::vector<cairo_text_cluster_t> clusters{};
  };

  void showCollectedText();
  void strokeOutline(const PathStyle& style);
  void drawUprightText(const TextRun& run);
  void drawRotatedText(const TextRun& run);

  CairoContext cairo_;
  CollectedText collectedText_;
  std::vector<Rect> clipRects_;
  Rect clipBox_;

  // These cache what cairo is currently set to, because changing its state is slow. If `cairoClip_` is empty, cairo does not clip.
  std::vector<Rect> cairoClip_;
  std::optional<Color> cairoColor_;
  const FontRecord* cairoFont_ = nullptr;
};

// The coordinate (0, 0) is at `origin` in the bitmap. The clip must never include a pixel outside the bitmap. If the bitmap is enlarged,
// the origin and all coordinates still count the pixels of the window.
std::unique_ptr<Canvas> makeBitmapCanvas(const Bitmap& bitmap, Point origin, Enlargement enlargement = {});

// The surface represents the whole sheet in points. The coordinate (0, 0) is the corner of the device's drawable area.
std::unique_ptr<Canvas> makePaperCanvas(cairo_surface_t* paper, const Device& device);

// Draws like a paper canvas, but only within these rectangles of a bitmap. The corner of the sheet lies at `origin`, and one pixel of the
// device becomes `scale` pixels of the bitmap.
std::unique_ptr<Canvas> makeSheetCanvas(cairo_surface_t* bitmap, std::vector<Rect> visible, const Device& device, Point origin,
                                        double scale);

}  // namespace platform
