#pragma once
// The color table of a document. Runs name their color by an index of one byte.

#include <cstdint>
#include <vector>

#include "richtext/protocol.h"

namespace richtext {

using ColorTable = std::vector<Color>;

// Returns the sixteen colors of a new document. The first is black.
ColorTable defaultColors();

// Returns the index of a color, or 0 if the table lacks it.
std::uint8_t findColor(const ColorTable& colors, Color color);

// Returns the index of the color that differs least from this one. The table must not be empty.
std::uint8_t nearestColor(const ColorTable& colors, Color color);

// Converts an index of the color order that old documents use.
std::uint8_t colorIndexFromOld(std::uint8_t index);

}  // namespace richtext
