#pragma once
// Delivers the messages of an engine window to the handlers in the message tables.

#include "richtext/window/engine.h"

namespace richtext {

// The window procedure of the class engineClass.
Param engineWindowProc(Window window, unsigned message, Param wParam, Param lParam);

}  // namespace richtext
