#pragma once
// Tells Alt and AltGr apart, which SDL reports as the same key.

#include <SDL_events.h>

namespace platform {

// Returns whether this event of X11 is the press of a second Alt key, which the American keyboard has where others have AltGr.
// SDL sends the event before its own one for the key.
bool isRightAltPress(const SDL_SysWMmsg& message);

}  // namespace platform
