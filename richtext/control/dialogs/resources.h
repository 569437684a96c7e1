#pragma once
// The bitmaps, texts and dialog templates that are compiled into the library, for its dialogs and bars.

#include <string>

#include "platform/controls/dialog.h"
#include "richtext/protocol.h"

namespace richtext::control {

// A bitmap is loaded once and stays valid. It has a transparent background.
const platform::Bitmap& resourceBitmap(int id);

// Draws a bitmap in its own size, at the left edge of `area` and centered vertically in it.
void drawResourceBitmap(Dc& dc, int id, const Rect& area);

std::string resourceText(unsigned id);
platform::DialogTemplate resourceDialog(int id);

}  // namespace richtext::control
