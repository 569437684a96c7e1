#include "platform/screen/x11/windows.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xlib.h>

namespace platform {

void destroySdlWindow(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  const bool isX11Window = SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11;
  XWindowAttributes attributes{};
  if (isX11Window) XGetWindowAttributes(info.info.x11.display, info.info.x11.window, &attributes);

  SDL_DestroyWindow(window);
  if (attributes.colormap) XFreeColormap(info.info.x11.display, attributes.colormap);
}

}  // namespace platform
