#pragma once
// The monitors of an X11 desktop. SDL does not notice when one of them gets another size.

#include <vector>

#include "platform/draw/geometry.h"

struct SDL_Window;

namespace platform {

// Returns the areas of the monitors on the desktop of this window. There are none if it is not a window of X11.
std::vector<Rect> readX11Monitors(SDL_Window* window);

}  // namespace platform
