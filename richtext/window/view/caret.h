#pragma once
// The blinking caret of an engine window.

#include "richtext/window/engine.h"

namespace richtext {

// Returns the caret's rectangle in the client area: a bar as tall as its line, or as wide as the object that it holds.
Rect caretRect(const Engine& engine);

// Creates, moves or removes the caret. It is shown while the window has the focus and the caret's line is in view.
void updateCaret(Engine& engine);
void removeCaret(Engine& engine);

}  // namespace richtext
