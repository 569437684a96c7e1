#include "vantile/graph/model/colors.h"

#include <iterator>

#include "include/kqvne80_graph.h"
#include "platform/draw/constants.h"

namespace vn::graph {

namespace {

constexpr ColorCode colorBits = 0xFFFFFF;

struct SystemColorFlag {
  ColorCode flag;
  int index;
};

// The first flag that is set decides.
constexpr SystemColorFlag systemColorFlags[] = {
    {1u << 31, platform::COLOR_BACKGROUND}, {1u << 25, platform::COLOR_WINDOWTEXT}, {1u << 28, platform::COLOR_APPWORKSPACE},
    {1u << 30, platform::COLOR_WINDOW},     {1u << 26, platform::COLOR_BTNFACE},
};

// With this flag, and none of the above, the lower 16 bits are the index of a system color.
constexpr ColorCode indexedColorFlag = 1u << 27;

constexpr Color palette[] = {0x808080, 0x0000FF, 0x00FF00, 0xFF0000, 0x00FFFF, 0xFFFF00, 0xFF00FF,
                             0x000080, 0x008000, 0x800000, 0x008080, 0x808000, 0x800080, 0xC000C0};

}  // namespace

ColorCode resolveColor(ColorCode code) {
  const ColorCode flags = code & ~colorBits;
  for (const auto& [flag, index] : systemColorFlags)
    if (code & flag) return flags | platform::getSysColor(index);
  return code & indexedColorFlag ? flags | platform::getSysColor(std::int16_t(code)) : code;
}

Color paintColor(ColorCode code) { return resolveColor(code) & colorBits; }

int setColor(ColorCode& target, ColorCode code) {
  const bool isSame = resolveColor(code) == resolveColor(target);
  target = code;
  return isSame ? BGR_UNCHANGED : BGR_DONE;
}

Color paletteColor(int position) { return position < 0 ? platform::blackColor : palette[position % std::ssize(palette)]; }

ColorCode halfIntensity(ColorCode code) {
  constexpr ColorCode lowerBitsOfChannels = 0x7F7F7F;
  return (code & transparentColor) | (paintColor(code) >> 1 & lowerBitsOfChannels);
}

}  // namespace vn::graph
