#include "richtext/model/colors.h"

#include <algorithm>
#include <iterator>
#include <limits>

namespace richtext {

ColorTable defaultColors() {
  return {0x000000, 0xFF0000, 0xFFFF00, 0x00FF00, 0xFF00FF, 0x0000FF, 0x00FFFF, 0xFFFFFF,
          0x7F0000, 0x7F7F00, 0x007F00, 0x7F007F, 0x00007F, 0x007F7F, 0x7F7F7F, 0xC0C0C0};
}

std::uint8_t findColor(const ColorTable& colors, Color color) {
  constexpr Color rgbBits = 0xFFFFFF;
  const auto found = std::ranges::find(colors, color & rgbBits, [](Color entry) { return entry & rgbBits; });
  const auto index = found - colors.begin();
  return found == colors.end() || index > std::numeric_limits<std::uint8_t>::max() ? 0 : static_cast<std::uint8_t>(index);
}

void setColor(ColorTable& colors, int index, Color color) {
  if (index < 0 || colors.empty()) {
    colors.push_back(color);
  } else {
    colors[std::min<std::size_t>(index, colors.size() - 1)] = color;
  }
}

std::uint8_t colorIndexFromOld(std::uint8_t index) {
  constexpr std::uint8_t current[] = {0, 5, 6, 3, 2, 1, 4, 14};
  return index < std::size(current) ? current[index] : index;
}

}  // namespace richtext
