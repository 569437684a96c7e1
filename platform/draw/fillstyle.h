#pragma once
// A brush combined with the state of a Dc, which is all that a Canvas needs to know to fill an area.

#include <cstdint>
#include <optional>

#include "platform/draw/style.h"

namespace platform {

struct FillStyle {
  // The color of the whole area, or with a pattern that of its set bits.
  Color color = blackColor;

  // The pattern of a hatch: 8 x 8 bits, whose top row is the highest byte. It is aligned to the origin and not to the filled area.
  std::optional<std::uint64_t> pattern{};

  // The color of the pattern's clear bits. If it is not set, those pixels stay unchanged.
  std::optional<Color> gapColor{};
};

// Returns nullopt for a brush that fills nothing.
std::optional<FillStyle> fillStyleOf(const Brush& brush, Color backgroundColor, int backgroundMode);

// Returns the HS_ constant whose lines form this pattern of a FillStyle.
int hatchStyleOf(std::uint64_t pattern);

constexpr int patternSize = 8;

// Returns the row of a pattern that applies at the coordinate `y`, which may be negative.
constexpr unsigned patternRow(std::uint64_t pattern, int y) { return unsigned(pattern >> (7 - (y & 7)) * patternSize) & 0xFF; }

// Returns whether a row of a pattern has its bit set at the coordinate `x`, which may be negative.
constexpr bool isPatternBitSet(unsigned row, int x) { return (row >> (7 - (x & 7)) & 1) != 0; }

}  // namespace platform
