#pragma once
// The colors of a graph. A color code is a color whose highest byte holds flags: most of them select a system color, and one means that
// nothing is painted. Codes are stored as they were given, and resolved when they are drawn or asked for.

#include "hostapi/lists/colorcode.h"
#include "vantile/record/basetypes.h"

namespace vn::graph {

using vm::ColorCode;

constexpr ColorCode transparentColor = vm::transparentCode;
constexpr bool isTransparent(ColorCode code) { return (code & transparentColor) != 0; }

// Returns the code with the current value of its system color, if it names one, in the lower three bytes. The flags stay.
ColorCode resolveColor(ColorCode code);

// Returns the color to paint with, without any flags.
Color paintColor(ColorCode code);

// Stores a code. Returns BGR_UNCHANGED if both resolve to the same value, and otherwise BGR_DONE.
int setColor(ColorCode& target, ColorCode code);

// The default color of the series or slice at a position; the palette repeats after 14 colors. A negative position gives black.
Color paletteColor(int position);

// Returns the color at half its intensity, for the sides of solid shapes. A transparent color stays transparent.
ColorCode halfIntensity(ColorCode code);

// How a shape is filled.
struct Fill {
  ColorCode color = platform::blackColor;

  // The background of the graph and of texts. For series and items it is the color of outlines and hatch lines.
  ColorCode background = platform::whiteColor;
  ColorCode shade = 0x7F7F7F;

  // 0 is solid. Other values are 1 plus one of the HS_ hatch styles.
  int pattern = 0;

  bool operator==(const Fill&) const = default;
};

}  // namespace vn::graph
