#include "platform/screen/x11/rightalt.h"

#include <SDL_syswm.h>
#include <X11/XKBlib.h>
#include <X11/keysym.h>

namespace platform {

bool isRightAltPress(const SDL_SysWMmsg& message) {
  if (message.subsystem != SDL_SYSWM_X11 || message.msg.x11.event.type != KeyPress) return false;

  // The symbol depends on the layout that the user has switched to, but Shift is not to change it.
  const XKeyEvent& press = message.msg.x11.event.xkey;
  const unsigned layout = XkbBuildCoreState(0, XkbGroupForCoreState(press.state));
  unsigned usedModifiers = 0;
  KeySym symbol = NoSymbol;
  XkbLookupKeySym(press.display, KeyCode(press.keycode), layout, &usedModifiers, &symbol);
  return symbol == XK_Alt_R;
}

}  // namespace platform
