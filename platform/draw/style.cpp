#include "platform/draw/style.h"

#include "platform/draw/fillstyle.h"

namespace platform {
namespace {

// A handle: its kind in the byte above the colour, a hatch's style above that. A pattern has its number in place of the colour.
enum Kind : Param { solid = 1, hatched, patterned, none };
constexpr Param handleOf(Kind kind, Param value, Param style = 0) { return kind << 24 | style << 32 | (value & 0xFFFFFF); }

std::vector<std::uint64_t>& patterns() {
  static std::vector<std::uint64_t> all;
  return all;
}

constexpr std::uint64_t hatches[] = {
    0x00000000000000FF,  // HS_HORIZONTAL
    0x0808080808080808,  // HS_VERTICAL
    0x8040201008040201,  // HS_FDIAGONAL
    0x0102040810204080,  // HS_BDIAGONAL
    0x08080808080808FF,  // HS_CROSS
    0x8142241818244281,  // HS_DIAGCROSS
};

}  // namespace

Color getSysColor(int index) {
  static constexpr Color colors[] = {0xC8C8C8, 0,        0xD1B499, 0xDBCDBF, 0xF0F0F0, 0xFFFFFF, 0x646464, 0,        0,
                                     0,        0xB4B4B4, 0xFCF7F4, 0xABABAB, 0xD77800, 0xFFFFFF, 0xF0F0F0, 0xA0A0A0, 0x6D6D6D,
                                     0,        0,        0xFFFFFF, 0x696969, 0xE3E3E3, 0,        0xE1FFFF};
  return index >= 0 && index < int(std::size(colors)) ? colors[index] : 0;
}

Brush::Brush(Color color) : handle_(handleOf(solid, color)) {}
Brush Brush::hatch(int style, Color color) { return Brush(handleOf(hatched, color, style), true); }
Brush Brush::null() { return Brush(handleOf(none, 0), true); }
Brush Brush::pattern(std::uint64_t rows) {
  const auto found = std::find(patterns().begin(), patterns().end(), rows);
  const auto number = found - patterns().begin();
  if (found == patterns().end()) patterns().push_back(rows);
  return Brush(handleOf(patterned, number), true);
}
Param Brush::handle() const { return handle_; }
Brush Brush::fromHandle(Param handle) { return Brush(handle, true); }

std::optional<FillStyle> fillStyleOf(const Brush& brush, Color text, Color background, int mode) {
  const Param handle = brush.handle(), value = handle & 0xFFFFFF, style = handle >> 32;
  switch (handle >> 24 & 0xFF) {
    case solid:
      return FillStyle{Color(value)};
    case hatched:
      if (style < 0 || style >= Param(std::size(hatches))) return FillStyle{Color(value)};
      return FillStyle{Color(value), hatches[style], mode == OPAQUE ? std::optional(background) : std::nullopt};
    case patterned:
      if (value >= Param(patterns().size())) return {};
      return FillStyle{text, patterns()[value], background};
  }
  return {};
}

}  // namespace platform
