#pragma once
// What a `Dc` keeps.

#include "platform/draw/canvas.h"
#include "platform/draw/dc.h"

namespace platform {

// Beyond this nothing is seen; cairo counts no further, and sums of lengths still fit into an int.
constexpr int maxCoordinate = 8'000'000;
inline int clampCoordinates(int value) { return std::clamp(value, -maxCoordinate, maxCoordinate); }
inline Point clampCoordinates(Point point) { return {clampCoordinates(point.x), clampCoordinates(point.y)}; }
inline Rect clampCoordinates(const Rect& rect) {
  return {clampCoordinates(rect.left), clampCoordinates(rect.top), clampCoordinates(rect.right), clampCoordinates(rect.bottom)};
}

struct Dc::State {
  Pen pen = blackPen;
  Brush brush = whiteBrush;
  Font font{};
  Color textColor = 0, backColor = 0xFFFFFF;
  int backMode = OPAQUE;
  std::optional<Region> clip{};
  Point position{};
};

struct Dc::Core {
  State state{};
  Device device{};
  std::unique_ptr<Canvas> canvas{};  // none: nothing is drawn
  Region visible{};
  bool canvasClipValid = false;
  std::vector<cairo_glyph_t> glyphs{};

  Region clip() const {
    Region clip = visible;
    if (state.clip) clip &= *state.clip;
    return clip;
  }
  Canvas* prepareCanvas() {
    if (canvas && !canvasClipValid) canvas->setClip(clip());
    canvasClipValid = true;
    return canvas.get();
  }
  std::optional<FillStyle> fillStyle(const Brush& brush) const {
    return fillStyleOf(brush, state.textColor, state.backColor, state.backMode);
  }
  Stroke stroke() const { return strokeOf(state.pen, device, state.backColor, state.backMode); }
  bool hasPen() const { return state.pen.style != PS_NULL; }
  Rect fillArea(const Rect& rect) const { return hasPen() ? rect : Rect{rect.left, rect.top, rect.right - 1, rect.bottom - 1}; }

  void drawTextRun(Point at, std::string_view text, int width, std::span<const int> advances, std::span<const char* const> underlined,
                   const Rect* cut, bool fillsCell);
  void drawRoundedBox(const Rect& rect, int cornerWidth, int cornerHeight);
};

}  // namespace platform
