#include "platform/screen/x11/rightalt.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/XKBlib.h>
#include <X11/keysym.h>

namespace platform {

bool hasRightAlt(SDL_Window* focused) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(focused, &info) || info.subsystem != SDL_SYSWM_X11) return false;

  // Of two layouts, only one may have AltGr there. If neither has it, the second has no symbol of its own for the key.
  ::Display* const display = info.info.x11.display;
  const KeyCode key = XKeysymToKeycode(display, XK_Alt_R);
  XkbStateRec state{};
  XkbGetState(display, XkbUseCoreKbd, &state);
  return key && XkbKeycodeToKeysym(display, key, state.group, /*level=*/0) != XK_ISO_Level3_Shift;
}

}  // namespace platform
