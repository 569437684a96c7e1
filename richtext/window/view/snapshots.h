#pragma once
// The stack behind msg::pushView and msg::popView. A caller that walks through the document, for example to print it with other field
// values, uses the two to put back the caret, the selection, the scroll position and the modified flag.

#include "richtext/window/engine.h"

namespace richtext {

// Empties the stack, whose entries belong to one document.
void dropViewSnapshots(Engine& engine);

}  // namespace richtext
