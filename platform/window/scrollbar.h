#pragma once
// Painting and mouse handling of scroll bars, shared by the bars at the edges of any window and by the "scrollbar" control.
// A bar never scrolls anything or moves its own thumb. It sends WM_HSCROLL or WM_VSCROLL, and the receiver sets the new position.

#include "platform/window/window.h"

namespace platform {

// Draws a bar of the window (SB_HORZ, SB_VERT or SB_CTL) into `area` of the Dc. An SB_CTL bar is vertical if the window has SBS_VERT.
void drawScrollBar(Dc& dc, const Rect& area, Window window, int bar);

// Handles a press of the left mouse button on a bar. From then until the button is released, the bar takes all mouse input.
void pressScrollBar(Window window, int bar, Point screen);

}  // namespace platform
