#pragma once
// What a key of a real keyboard is called here. Nobody outside this module includes it.

#include <SDL_events.h>

#include <string>

namespace platform {

int keyOf(const SDL_Keysym&);                // 0: one that only changes what others write
std::string charactersOf(const char* utf8);  // without what the code page lacks, of which a beep tells

}  // namespace platform
