#pragma once
// Where drawing ends up: a picture in memory, or paper. Everything is in pixels of the `Dc`, whose clip the canvas keeps.

#include <cairo.h>

#include <memory>

#include "platform/draw/bitmap.h"
#include "platform/draw/fillstyle.h"
#include "platform/draw/region.h"
#include "platform/draw/strokes.h"

namespace platform {

struct FontRecord;

struct TextRun {  // part of a line in one font
  const FontRecord& font;
  std::string_view text;
  std::span<const cairo_glyph_t> glyphs;  // one a character, on the baseline
  Rect cell, inkBounds;                   // its own box, and the one around what is seen of its characters
  Color color = 0;
  std::optional<Color> background{};    // of the cell
  std::span<const Rect> decorations{};  // lines under and through the text
  const Rect* clip = nullptr;           // what lies outside is not drawn; null: only the clip counts
  Point pivot{};                        // all of it is turned about this point,
  int escapement = 0;                   // counter-clockwise, in tenths of a degree
};

class Canvas {
 public:
  virtual ~Canvas() = default;
  void setClip(const Region& clip);

  virtual void fill(std::span<const Rect> rects, const FillStyle& ink) = 0;
  void drawFrame(const Rect& box, const Stroke& stroke);
  virtual void drawRoundedBox(const RoundedBox& shape, const std::optional<FillStyle>& brush, const std::optional<Stroke>& pen) = 0;
  void drawLine(Point from, Point to, const Stroke& stroke);
  void drawText(const TextRun& run);
  virtual void drawBitmap(const Rect& to, const Bitmap& bitmap, const Rect& from) = 0;
  virtual void invert(std::span<const Rect> rects, Color mask) = 0;
  virtual Region scroll(int dx, int dy, const Region& area) = 0;  // answers what was uncovered

 protected:
  explicit Canvas(cairo_surface_t* surface);

  virtual void drawSlantedLine(Point from, Point to, const Stroke& stroke);  // a line that is neither level nor upright
  virtual void drawGlyphs(const TextRun& run) = 0;
  virtual void useFont(const FontRecord& font);
  void strokePath(const Stroke& stroke, double skipped = 0);  // the path that stands; dashes begin so far behind their start
  virtual Color deviceColor(Color color) const { return color; }
  void drawDashed(std::span<const PixelRun> runs, const Stroke& stroke);
  void useClip(const Rect& drawn, const Rect* cut = nullptr);  // for what cairo draws next, none of which lies outside `drawn`
  void useColor(Color color);
  void usePattern(cairo_pattern_t* pattern);

  std::unique_ptr<cairo_t, decltype(&cairo_destroy)> cairo_;
  std::vector<Rect> clip_;
  Rect clipBox_;

 private:
  void drawRotatedText(const TextRun& run);

  std::vector<Rect> cairoClip_;  // none: cairo may draw anywhere
  std::optional<Color> cairoColor_;
  const FontRecord* cairoFont_ = nullptr;
};

std::unique_ptr<Canvas> makeBitmapCanvas(const Bitmap& picture, Point origin);
std::unique_ptr<Canvas> makePaperCanvas(cairo_surface_t* paper, const Device& device);  // the surface's units are points

}  // namespace platform
