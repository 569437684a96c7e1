#pragma once
// What a brush leaves on a device.

#include <optional>

#include "platform/draw/style.h"

namespace platform {

struct FillStyle {
  Color color = 0;                         // everywhere, or where the pattern's bits are set
  std::optional<std::uint64_t> pattern{};  // pattern of 8 x 8 bits, top row in the high byte
  std::optional<Color> gapColor{};         // where they are clear; none: left as it was
};

// Nothing for the null brush. A hatch has gaps only in OPAQUE mode; a pattern takes text and background colour.
std::optional<FillStyle> fillStyleOf(const Brush& brush, Color text, Color background, int mode);

}  // namespace platform
