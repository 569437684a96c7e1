#pragma once
// The two ways in which a button group arranges its buttons. Both choose the number of rows that suits the shape of the window, and return
// the rectangles of the buttons in client pixels, row by row.

#include <vector>

#include "platform/draw/geometry.h"

namespace richtext {

// Spreads `count` buttons of a fixed size evenly over the client area. Each rectangle includes a frame of one pixel around that size.
std::vector<platform::Rect> layOutFixedButtons(int count, platform::Size buttonSize, platform::Size clientSize);

// Divides the client area into `count` cells that are a little wider than high, as far as that is possible.
std::vector<platform::Rect> layOutFillingButtons(int count, platform::Size clientSize);

}  // namespace richtext
