#pragma once
// Draws one button of a button group: its bitmap and text, its raised or sunken frame, and the marks of the keyboard focus.

#include "platform/draw/dc.h"
#include "richtext/widgets/buttons.h"

namespace richtext {

// These draw with the font that is selected in `dc`. `groupStyle` holds ButtonGroupStyle flags.
void drawButton(platform::Dc& dc, const ButtonSpec& button, const platform::Rect& rect, unsigned groupStyle);
void drawButtonFocus(platform::Dc& dc, const ButtonSpec& button, const platform::Rect& rect, unsigned groupStyle);

}  // namespace richtext
