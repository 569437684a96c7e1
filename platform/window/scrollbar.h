#pragma once
// How a scroll bar looks and what it does under the mouse: the bars of any window, and the control made of one

#include "platform/window/window.h"

namespace platform {

// `area` in pixels of the Dc. A control (SB_CTL) stands upright when bit 0 of its style is set.
void drawScrollBar(Dc&, const Rect& area, Window, int bar);

// The mouse went down on it: reports the code, and from now on what follows until the button is released.
void pressScrollBar(Window, int bar, Point screen);

}  // namespace platform
