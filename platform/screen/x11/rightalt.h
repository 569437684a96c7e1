#pragma once
// Tells Alt and AltGr apart, which SDL reports as the same key.

struct SDL_Window;

namespace platform {

// Returns whether the current keyboard has a second Alt key where others have AltGr, as the American one does. `focused` is the window with
// the keyboard.
bool hasRightAlt(SDL_Window* focused);

}  // namespace platform
