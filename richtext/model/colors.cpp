#include "richtext/model/colors.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <span>

namespace richtext {

namespace {

// Runs cannot name a color beyond these.
constexpr std::size_t maxColors = 256;

int squaredDistance(Color a, Color b) {
  int sum = 0;
  for (const int shift : {0, 8, 16}) {
    const int difference = int(std::uint8_t(a >> shift)) - int(std::uint8_t(b >> shift));
    sum += difference * difference;
  }
  return sum;
}

}  // namespace

ColorTable defaultColors() {
  return {0x000000, 0xFF0000, 0xFFFF00, 0x00FF00, 0xFF00FF, 0x0000FF, 0x00FFFF, 0xFFFFFF,
          0x7F0000, 0x7F7F00, 0x007F00, 0x7F007F, 0x00007F, 0x007F7F, 0x7F7F7F, 0xC0C0C0};
}

std::uint8_t findColor(const ColorTable& colors, Color color) {
  constexpr Color rgbBits = 0xFFFFFF;
  const auto found = std::ranges::find(colors, color & rgbBits, [](Color entry) { return entry & rgbBits; });
  const std::size_t index = found - colors.begin();
  return found == colors.end() || index >= maxColors ? 0 : static_cast<std::uint8_t>(index);
}

std::uint8_t nearestColor(const ColorTable& colors, Color color) {
  const std::span reachable = std::span(colors).first(std::min<std::size_t>(colors.size(), maxColors));
  const auto distance = [color](Color entry) { return squaredDistance(entry, color); };
  return static_cast<std::uint8_t>(std::ranges::min_element(reachable, {}, distance) - reachable.begin());
}

std::uint8_t colorIndexFromOld(std::uint8_t index) {
  constexpr std::uint8_t current[] = {0, 5, 6, 3, 2, 1, 4, 14};
  return index < std::size(current) ? current[index] : index;
}

}  // namespace richtext
