#pragma once
// The beginning of an engine window. Its end, and the end of the session, are messages.

#include "richtext/protocol.h"

namespace richtext {

// Gives a new window its state, an empty document and, if its style asks for them, its panes.
void createEngine(Window window, unsigned style);

}  // namespace richtext
