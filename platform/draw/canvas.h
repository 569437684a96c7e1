#pragma once
// Where drawing ends up: a picture in memory, or paper. Everything is in pixels of the `Dc`, whose clip the canvas keeps.

#include <cairo.h>

#include <memory>

#include "platform/draw/bitmap.h"
#include "platform/draw/ink.h"
#include "platform/draw/region.h"
#include "platform/draw/strokes.h"

namespace platform {

struct FontRecord;

struct TextRun {  // part of a line in one font
  const FontRecord& font;
  std::string_view text;
  std::span<const cairo_glyph_t> glyphs;  // one a character, on the baseline
  Rect cell, ink;                         // its own box, and the one around what is seen of its characters
  Color color = 0;
  std::optional<Color> background{};  // of the cell
  std::span<const Rect> bars{};       // lines under and through the text
  const Rect* cut = nullptr;          // what lies outside is not drawn; null: only the clip counts
  Point about{};                      // all of it is turned about this point,
  int escapement = 0;                 // counter-clockwise, in tenths of a degree
};

class Canvas {
 public:
  virtual ~Canvas() = default;
  void setClip(const Region& clip);

  virtual void fill(std::span<const Rect> rects, const Ink& ink) = 0;
  void outline(const Rect& box, const Stroke& stroke);
  virtual void round(const RoundBox& shape, const std::optional<Ink>& brush, const std::optional<Stroke>& pen) = 0;
  void line(Point from, Point to, const Stroke& stroke);
  void text(const TextRun& run);
  virtual void picture(const Rect& to, const Bitmap& bitmap, const Rect& from) = 0;
  virtual void invert(std::span<const Rect> rects, Color mask) = 0;
  virtual Region scroll(int dx, int dy, const Region& area) = 0;  // answers what was uncovered

 protected:
  explicit Canvas(cairo_surface_t* surface);

  virtual void slope(Point from, Point to, const Stroke& stroke);  // a line that is neither level nor upright
  virtual void glyphs(const TextRun& run) = 0;
  virtual void useFont(const FontRecord& font);
  void strokePath(const Stroke& stroke, double skipped = 0);  // the path that stands; dashes begin so far behind their start
  virtual Color shown(Color color) const { return color; }
  void dashed(std::span<const Run> runs, const Stroke& stroke);
  void useClip(const Rect& drawn, const Rect* cut = nullptr);  // for what cairo draws next, none of which lies outside `drawn`
  void useColor(Color color);
  void usePattern(cairo_pattern_t* pattern);

  std::unique_ptr<cairo_t, decltype(&cairo_destroy)> cairo_;
  std::vector<Rect> clip_;
  Rect clipBox_;

 private:
  void turnedText(const TextRun& run);

  std::vector<Rect> clipTold_;  // none: cairo may draw anywhere
  std::optional<Color> colorTold_;
  const FontRecord* fontTold_ = nullptr;
};

std::unique_ptr<Canvas> pictureCanvas(const Bitmap& picture, Point origin);
std::unique_ptr<Canvas> paperCanvas(cairo_surface_t* paper, const Device& device);  // the surface's units are points

}  // namespace platform
