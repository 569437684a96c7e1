#pragma once
// Closing the windows that SDL has opened.

struct SDL_Window;

namespace platform {

// Destroys the window, and under X11 also its colormap. SDL makes one for each window, but leaves it behind in the X server.
void destroySdlWindow(SDL_Window* window);

}  // namespace platform
