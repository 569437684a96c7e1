#pragma once
// Undo as the window performs it, for the messages and for the keyboard.

#include "richtext/window/engine.h"

namespace richtext {

// Undoes the newest step and up to `furtherSteps` more. Returns false if there was none, or if a field's text was refused.
bool undoSteps(Engine& engine, int furtherSteps = 0);

}  // namespace richtext
