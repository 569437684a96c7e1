#pragma once

#include <cstdint>

#include "platform/draw/constants.h"
#include "platform/draw/geometry.h"

namespace platform {

using Color = std::uint32_t;   // 0x00BBGGRR; the high byte never counts
Color getSysColor(int index);  // asked at every use, never kept
struct Pen {
  int style = PS_SOLID;
  int width = 1;
  Color color = 0;
};
class Brush {
 public:
  Brush(Color color);                          // solid
  static Brush hatch(int style, Color color);  // HS_HORIZONTAL ... HS_DIAGCROSS
  static Brush pattern(std::uint64_t rows);    // 8 x 8 bits, top row in the high byte
  static Brush null();
  Param handle() const;  // as WM_CTLCOLOR answers it; 0 is no brush
  static Brush fromHandle(Param handle);

 private:
  explicit Brush(Param handle, bool) : handle_(handle) {}
  Param handle_;  // kind, hatch style and colour, or the number of a pattern
};

inline const Pen blackPen{}, whitePen{PS_SOLID, 1, 0xFFFFFF}, nullPen{PS_NULL, 1, 0};
inline const Brush whiteBrush{0xFFFFFF}, ltGrayBrush{0xC0C0C0}, grayBrush{0x808080}, blackBrush{0}, nullBrush = Brush::null();

}  // namespace platform
