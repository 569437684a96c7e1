#pragma once

#include "platform/draw/style.h"

namespace platform {

// Returns the perceived brightness, from 0 to 255, with the weights of ITU-R BT.601.
constexpr unsigned luminance(unsigned red, unsigned green, unsigned blue) { return (299 * red + 587 * green + 114 * blue + 500) / 1000; }

constexpr unsigned luminance(Color color) { return luminance(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF); }

}  // namespace platform
