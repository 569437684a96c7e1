#include "platform/screen/x11/monitors.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/extensions/Xrandr.h>

#include <cstddef>
#include <span>

namespace platform {

std::vector<Rect> readX11Monitors(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return {};

  int count = 0;
  ::Display* const display = info.info.x11.display;
  XRRMonitorInfo* const monitors = XRRGetMonitors(display, DefaultRootWindow(display), /*get_active=*/True, &count);
  if (!monitors) return {};

  std::vector<Rect> areas;
  for (const XRRMonitorInfo& monitor : std::span(monitors, std::size_t(count))) {
    areas.push_back({monitor.x, monitor.y, monitor.x + monitor.width, monitor.y + monitor.height});
  }
  XRRFreeMonitors(monitors);
  return areas;
}

}  // namespace platform
