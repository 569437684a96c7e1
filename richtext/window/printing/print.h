#pragma once
// Prints a document with its header and footer: as a job of its own, into a Dc whose job the caller manages, or item by item under the
// caller's control. The messages are msg::print, msg::nextPrintItem and msg::renderPrintItem.

#include "richtext/window/engine.h"

namespace richtext {

// Draws the pages of the request into its Dc, whose coordinates are printer pixels. On a printer it ejects every page but the last.
// Returns false if there is no Dc or no printed line, or if printing failed or was cancelled.
bool printPages(Engine& engine, const PrintRequest& request);

}  // namespace richtext
