#pragma once
// Delivers the messages of the engine's windows to the handlers in the message tables.

#include "richtext/protocol.h"

namespace richtext {

// The window procedure of the class engineClass.
Param engineWindowProc(Window window, unsigned message, Param wParam, Param lParam);

// The window procedure of the class overlayClass. It passes the keys that end the editing of a field on to the host.
Param overlayWindowProc(Window window, unsigned message, Param wParam, Param lParam);

}  // namespace richtext
