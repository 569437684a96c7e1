#include "vantile/graph/model/colors.h"

#include <iterator>

#include "include/kqvne80_graph.h"

namespace vn::graph {

namespace {

constexpr ColorCode colorBits = 0xFFFFFF;

constexpr Color palette[] = {0x808080, 0x0000FF, 0x00FF00, 0xFF0000, 0x00FFFF, 0xFFFF00, 0xFF00FF,
                             0x000080, 0x008000, 0x800000, 0x008080, 0x808000, 0x800080, 0xC000C0};

}  // namespace

ColorCode resolveColor(ColorCode code) { return (code & ~colorBits) | paintColor(code); }

Color paintColor(ColorCode code) { return vm::colorOfCode(code); }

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
