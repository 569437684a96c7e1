#pragma once
// By how much the desktop enlarges the windows of programs that know only 96 dots per inch.

#include "platform/draw/enlargement.h"

namespace platform {

// Reads the resource Xft.dpi of the X server, where 96 is 100 %, and the environment variable GDK_SCALE. The larger of the two counts,
// rounded to a quarter.
Enlargement readX11Enlargement();

}  // namespace platform
