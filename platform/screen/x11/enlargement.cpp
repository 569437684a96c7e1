#include "platform/screen/x11/enlargement.h"

#include <X11/Xlib.h>

#include <algorithm>
#include <cstdlib>

#include "platform/draw/lengthunits.h"

namespace platform {
namespace {

double numberIn(const char* text) { return text ? std::strtod(text, nullptr) : 0; }

double readDpi() {
  ::Display* const display = XOpenDisplay(nullptr);
  if (!display) return 0;

  const double dpi = numberIn(XGetDefault(display, "Xft", "dpi"));
  XCloseDisplay(display);
  return dpi;
}

}  // namespace

Enlargement readX11Enlargement() {
  constexpr double largestFactor = 3;  // The pixels of a large window would take too much memory.
  return {std::clamp(std::max(readDpi() / referenceDpi, numberIn(std::getenv("GDK_SCALE"))), 1.0, largestFactor)};
}

}  // namespace platform
