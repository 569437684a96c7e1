#pragma once
// What the user is typing into any of the windows that display the same rows.

#include "vantile/record/instance.h"

namespace vn {

// Stores the text that the user is typing in any window on the displayed rows, so that paper and preview show it. Returns false if a text
// was rejected.
bool acceptTypedTextInAllWindows(VnInstance& vantile);

// Makes all other windows on the displayed rows show the stored value of this cell, because the user begins to type into it in the window
// of `vantile`. The row counts from 0. Only the text that is typed last can become the new value.
void discardTypedTextInOtherWindows(VnInstance& vantile, long row, int column);

}  // namespace vn
