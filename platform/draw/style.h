#pragma once
// Colors, pens and brushes. All of them are small values that need no cleanup, so create them where they are used.

#include <cstdint>

#include "platform/draw/constants.h"
#include "platform/draw/geometry.h"

namespace platform {

// A color is 0x00BBGGRR. Drawing ignores the highest byte.
using Color = std::uint32_t;

// Each channel ranges from 0 to 255.
constexpr Color makeColor(unsigned red, unsigned green, unsigned blue) { return red | green << 8 | blue << 16; }

constexpr Color blackColor = 0x000000;
constexpr Color whiteColor = 0xFFFFFF;

// Returns a system color such as COLOR_BTNFACE, or black for an unknown index. Callers should not cache the result.
Color getSysColor(int index);

// Determines how lines and outlines are drawn.
struct Pen {
  // One of the PS_ constants. Dashes appear only with a pen that is as thin as a screen pixel; a wider pen draws solid lines.
  int style = PS_SOLID;

  // In pixels. Anything below 1 counts as 1.
  int width = 1;

  Color color = blackColor;
};

// Determines how areas are filled.
class Brush {
 public:
  // Creates a solid brush.
  Brush(Color color);

  // `style` is one of the HS_ constants. In OPAQUE mode, the gaps between the lines get the Dc's background color.
  static Brush hatch(int style, Color color);

  // Returns the brush that fills nothing.
  static Brush null();

  // These convert to and from the number that represents the brush in a message such as WM_CTLCOLOR. No brush has the handle 0, and
  // a brush made from it fills nothing.
  Param handle() const;
  static Brush fromHandle(Param handle);

 private:
  Brush() = default;

  // The handle encodes the whole brush; style.cpp describes how.
  Param handle_ = 0;
};

inline const Pen blackPen{};
inline const Pen whitePen{.color = whiteColor};
inline const Pen nullPen{.style = PS_NULL};

inline const Brush whiteBrush{whiteColor};
inline const Brush ltGrayBrush{0xC0C0C0};
inline const Brush grayBrush{0x808080};
inline const Brush blackBrush{blackColor};
inline const Brush nullBrush = Brush::null();

}  // namespace platform
