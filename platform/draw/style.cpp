#include "platform/draw/style.h"

#include <algorithm>
#include <iterator>
#include <optional>

#include "platform/draw/fillstyle.h"

namespace platform {
namespace {

enum class BrushKind { solid = 1, hatch, null };

// The fields of a brush handle. Bits 0 to 23 hold the color, bits 24 to 31 the kind, and the bits above them the hatch style.
struct BrushFields {
  static constexpr int kindShift = 24;
  static constexpr int hatchStyleShift = 32;
  static constexpr Param colorMask = 0xFFFFFF;

  BrushKind kind;
  Param color = 0;
  Param hatchStyle = 0;

  Param encode() const { return hatchStyle << hatchStyleShift | Param(kind) << kindShift | (color & colorMask); }
  static BrushFields decode(Param handle) { return {BrushKind(handle >> kindShift & 0xFF), handle & colorMask, handle >> hatchStyleShift}; }
};

constexpr std::uint64_t hatchPatterns[] = {
    0x00000000000000FF,  // HS_HORIZONTAL
    0x0808080808080808,  // HS_VERTICAL
    0x8040201008040201,  // HS_FDIAGONAL
    0x0102040810204080,  // HS_BDIAGONAL
    0x08080808080808FF,  // HS_CROSS
    0x8142241818244281,  // HS_DIAGCROSS
};

// The system colors in the order of their indexes.
constexpr Color systemColors[] = {
    0xC8C8C8,  // COLOR_SCROLLBAR
    0x000000,  // COLOR_BACKGROUND
    0xD1B499,  // COLOR_ACTIVECAPTION
    0xDBCDBF,  // COLOR_INACTIVECAPTION
    0xF0F0F0,  // COLOR_MENU
    0xFFFFFF,  // COLOR_WINDOW
    0x646464,  // COLOR_WINDOWFRAME
    0x000000,  // COLOR_MENUTEXT
    0x000000,  // COLOR_WINDOWTEXT
    0x000000,  // COLOR_CAPTIONTEXT
    0xB4B4B4,  // COLOR_ACTIVEBORDER
    0xFCF7F4,  // COLOR_INACTIVEBORDER
    0xABABAB,  // COLOR_APPWORKSPACE
    0xD77800,  // COLOR_HIGHLIGHT
    0xFFFFFF,  // COLOR_HIGHLIGHTTEXT
    0xF0F0F0,  // COLOR_BTNFACE
    0xA0A0A0,  // COLOR_BTNSHADOW
    0x6D6D6D,  // COLOR_GRAYTEXT
    0x000000,  // COLOR_BTNTEXT
    0x000000,  // COLOR_INACTIVECAPTIONTEXT
    0xFFFFFF,  // COLOR_BTNHIGHLIGHT
    0x696969,  // COLOR_3DDKSHADOW
    0xE3E3E3,  // COLOR_3DLIGHT
    0x000000,  // COLOR_INFOTEXT
    0xE1FFFF,  // COLOR_INFOBK
};

}  // namespace

Color getSysColor(int index) { return index >= 0 && index < std::ssize(systemColors) ? systemColors[index] : blackColor; }

Brush::Brush(Color color) : handle_(BrushFields{BrushKind::solid, color}.encode()) {}
Brush Brush::hatch(int style, Color color) { return fromHandle(BrushFields{BrushKind::hatch, color, style}.encode()); }
Brush Brush::null() { return fromHandle(BrushFields{BrushKind::null}.encode()); }

Param Brush::handle() const { return handle_; }

Brush Brush::fromHandle(Param handle) {
  Brush brush;
  brush.handle_ = handle;
  return brush;
}

// A handle may have come from any window procedure, so each of its fields is checked.
std::optional<FillStyle> fillStyleOf(const Brush& brush, Color backgroundColor, int backgroundMode) {
  const auto [kind, color, hatchStyle] = BrushFields::decode(brush.handle());
  if (kind != BrushKind::solid && kind != BrushKind::hatch) return std::nullopt;

  FillStyle style{.color = Color(color)};
  if (kind == BrushKind::hatch && hatchStyle >= 0 && hatchStyle < std::ssize(hatchPatterns)) {
    style.pattern = hatchPatterns[hatchStyle];
    if (backgroundMode == OPAQUE) style.gapColor = backgroundColor;
  }
  return style;
}

int hatchStyleOf(std::uint64_t pattern) { return int(std::ranges::find(hatchPatterns, pattern) - hatchPatterns); }

}  // namespace platform
