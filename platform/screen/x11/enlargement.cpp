#include "platform/screen/x11/enlargement.h"

#include <X11/Xlib.h>

#include <algorithm>
#include <cmath>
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
  const double wanted = std::max(readDpi() / referenceDpi, numberIn(std::getenv("GDK_SCALE")));

  // With quarters, positions are converted exactly in both directions. A screen with 100 dots per inch keeps its pixels, and so the
  // sharpest texts.
  constexpr double steps = 4;
  constexpr double largestFactor = 3;  // The pixels of a large window would take too much memory.
  return {std::clamp(std::round(wanted * steps) / steps, 1.0, largestFactor)};
}

}  // namespace platform
