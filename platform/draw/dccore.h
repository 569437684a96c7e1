#pragma once
// What a `Dc` keeps.

#include "platform/draw/canvas.h"
#include "platform/draw/dc.h"

namespace platform {

// Beyond this nothing is seen; cairo counts no further, and sums of lengths still fit into an int.
constexpr int farthest = 8'000'000;
inline int near(int value) { return std::clamp(value, -farthest, farthest); }
inline Point near(Point point) { return {near(point.x), near(point.y)}; }
inline Rect near(const Rect& rect) { return {near(rect.left), near(rect.top), near(rect.right), near(rect.bottom)}; }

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
  bool clipTold = false;
  std::vector<cairo_glyph_t> glyphs{};

  Region clip() const {
    Region clip = visible;
    if (state.clip) clip &= *state.clip;
    return clip;
  }
  Canvas* drawing() {
    if (canvas && !clipTold) canvas->setClip(clip());
    clipTold = true;
    return canvas.get();
  }
  std::optional<Ink> ink(const Brush& brush) const { return inkOf(brush, state.textColor, state.backColor, state.backMode); }
  Stroke stroke() const { return strokeOf(state.pen, device, state.backColor, state.backMode); }
  bool hasPen() const { return state.pen.style != PS_NULL; }
  Rect filled(const Rect& rect) const { return hasPen() ? rect : Rect{rect.left, rect.top, rect.right - 1, rect.bottom - 1}; }

  void drawRun(Point at, std::string_view text, int width, std::span<const int> advances, std::span<const char* const> underlined,
               const Rect* cut, bool fillsCell);
  void drawRound(const Rect& rect, int cornerWidth, int cornerHeight);
};

}  // namespace platform
