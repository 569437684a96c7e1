#pragma once
// Translates SDL's keys and text into the virtual key codes and the code page of the window system.
// This header is private to platform/screen.

#include <SDL_events.h>

#include <string>
#include <string_view>

namespace platform {

// Returns the virtual key code, or 0 for AltGr, which only changes the characters that other keys produce.
int virtualKeyFor(const SDL_Keysym& keysym);

// Converts typed text to the active code page. A character that the code page lacks is dropped with a beep.
std::string encodeTypedText(std::string_view utf8);

}  // namespace platform
