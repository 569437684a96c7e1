#pragma once
// Writes a newsletter of two pages into a window of the text engine, by messages alone.

#include "richtext/protocol.h"

// The window must have the style hasPanes, for the header and the footer.
void writeNewsletter(richtext::Window window);
