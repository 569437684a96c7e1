#include "platform/window/display.h"

#include "platform/window/windowstate.h"

namespace platform {
namespace {

Display* connectedDisplay = nullptr;

}  // namespace

Display* currentDisplay() { return connectedDisplay; }

void notifyDisplay(Window topLevel) {
  if (connectedDisplay) connectedDisplay->windowChanged(topLevel);
}

void setDisplay(Display* display) {
  connectedDisplay = display;
  for (const Window topLevel : Window().children()) {
    // The new display may enlarge windows.
    findState(topLevel)->surface.reset();
    exposeAll(topLevel);
    notifyDisplay(topLevel);
  }
  notifyDisplayOfCursor();
}

const Bitmap* windowSurface(Window topLevel) {
  const WindowState* state = findState(topLevel);
  if (!state || !state->surface) return nullptr;
  return state->surface->enlarged ? &*state->surface->enlarged : &state->surface->bitmap;
}

}  // namespace platform
