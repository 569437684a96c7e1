#pragma once
// The private data of a Dc, shared by the sources that implement it: dc.cpp for state and shapes, drawtext.cpp and mapping.cpp.

#include <cairo.h>

#include <algorithm>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "platform/draw/canvas.h"
#include "platform/draw/dc.h"
#include "platform/draw/metafilerecorder.h"

namespace platform {

// Cairo's fixed-point coordinates wrap around a little beyond this value. Within it, sums of lengths also fit into an int.
constexpr int maxCoordinate = 8'000'000;

inline int clampCoordinates(int value) { return std::clamp(value, -maxCoordinate, maxCoordinate); }
inline Point clampCoordinates(Point point) { return {clampCoordinates(point.x), clampCoordinates(point.y)}; }
inline Rect clampCoordinates(const Rect& rect) {
  return {clampCoordinates(rect.left), clampCoordinates(rect.top), clampCoordinates(rect.right), clampCoordinates(rect.bottom)};
}

// Everything that saveDC saves.
struct Dc::State {
  Pen pen = blackPen;
  Brush brush = whiteBrush;
  Font font{};
  Color textColor = blackColor;
  Color backgroundColor = whiteColor;
  int backgroundMode = OPAQUE;
  unsigned textAlign = TA_LEFT | TA_TOP;
  std::optional<Region> clip{};

  // This is not set while logical coordinates are pixels.
  std::optional<Mapping> mapping{};

  // Where the next lineTo starts.
  Point position{};
};

// One line of text whose position has been decided.
struct PlacedText {
  // The point that `align` names, which by default is the top left corner. The text is rotated about it.
  Point position;

  std::string_view text;

  // The width of the text; it is used only if there are no advances.
  int width = 0;

  // If not empty, this has one entry for each byte of the text and replaces the widths of the characters.
  std::span<const int> advances{};

  // The addresses of the characters that are underlined as mnemonics.
  std::span<const char* const> mnemonics{};

  // If not null, the text is clipped to this rectangle in addition to the clip region.
  const Rect* clip = nullptr;

  bool fillsBackground = false;

  // The TA_ flags.
  unsigned align = TA_LEFT | TA_TOP;
};

struct Dc::Core {
  State state{};
  Device device{};

  // Everything is drawn on each of them: on none, on one, or on those of a surface and its enlarged copy.
  std::vector<std::unique_ptr<Canvas>> canvases{};

  // A MetafileDc has this in place of a canvas.
  std::unique_ptr<MetafileRecorder> recorder{};

  // The pixels that belong to this Dc, such as the uncovered part of a window. The clip region cannot extend it.
  Region visible{};

  // False if `visible` or the clip region has changed since the canvases were given their clip.
  bool canvasClipValid = false;

  // This buffer is reused by drawTextRun, to save an allocation for each text.
  std::vector<cairo_glyph_t> glyphBuffer{};

  Region effectiveClip() const {
    Region clip = visible;
    if (state.clip) clip &= *state.clip;
    return clip;
  }

  // Returns by how much letters can exceed their ink bounds. On an enlarged copy, their last pixel can lie in two pixels of the window.
  int inkOverhang() const { return canvases.size() > 1 ? 1 : 0; }

  // Returns the canvases with their clip up to date.
  std::span<const std::unique_ptr<Canvas>> preparedCanvases() {
    if (!canvases.empty() && !canvasClipValid) {
      const Region clip = effectiveClip();
      for (const auto& canvas : canvases) canvas->setClip(clip);
    }
    canvasClipValid = true;
    return canvases;
  }

  // These apply the mapping. A rectangle that is not empty stays so.
  Point toDevice(Point point) const;
  Size toDevice(Size size) const;
  Rect toDevice(const Rect& rect) const;
  Pen devicePen() const;

  // There must be a mapping.
  Font deviceFont() const;

  bool hasPen() const { return state.pen.style != PS_NULL; }
  Stroke stroke() const { return strokeOf(devicePen(), device, state.backgroundColor, state.backgroundMode); }
  std::optional<FillStyle> fillStyle(const Brush& brush) const { return fillStyleOf(brush, state.backgroundColor, state.backgroundMode); }

  // As in Windows, a shape without an outline leaves out its last column and row.
  Rect fillArea(const Rect& rect) const { return hasPen() ? rect : Rect{rect.left, rect.top, rect.right - 1, rect.bottom - 1}; }

  // The first of these takes logical coordinates. The second takes pixels, and the third also needs the position of the top left corner.
  void drawTextRun(const PlacedText& placed);
  void drawAlignedText(PlacedText placed, Font font);
  void drawGlyphs(const PlacedText& placed, const FontRecord& font);

  // This takes pixels.
  void drawRoundedBox(const Rect& rect, int cornerWidth, int cornerHeight);
};

}  // namespace platform
