#pragma once
// Color codes, which is how applications store colors. A code is a color whose highest byte holds flags: most of them select a system
// color, and one means that nothing is painted.

#include <cstdint>

#include "platform/draw/style.h"

namespace vm {

using ColorCode = std::uint32_t;

constexpr ColorCode windowTextCode = 1u << 25;
constexpr ColorCode buttonFaceCode = 1u << 26;
constexpr ColorCode workspaceCode = 1u << 28;
constexpr ColorCode transparentCode = 1u << 29;
constexpr ColorCode windowBackgroundCode = 1u << 30;
constexpr ColorCode desktopCode = 1u << 31;

// With this flag, and none for a particular system color, the lower 16 bits are the index of a system color.
constexpr ColorCode indexedColorFlag = 1u << 27;

// Returns the color that a code currently stands for, without any flags.
platform::Color colorOfCode(ColorCode code);

}  // namespace vm
