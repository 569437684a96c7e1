#pragma once
// Creates the state of an engine window and its documents. The window class is registered when the library is loaded.

#include "richtext/window/engine.h"

namespace richtext {

// Gives a new window its state, an empty document and, if its style asks for them, its panes.
void createEngine(Window window, unsigned style);

// Replaces the document with an empty one on the same printer and in the same units, and notifies the parent. The header and the footer
// are emptied too. A field that is being edited must have been closed.
void setUpDocument(Engine& engine);

}  // namespace richtext
