#pragma once
// The window procedure that replaces the one of every edit window. editwindowproc.cpp registers it at start-up. It leaves typing to the
// control and forwards navigation keys, clicks and the wheel to the Vantile, so that the edit window feels like a part of it. It also
// applies the column's rules to typed and pasted text.

#include "vantile/record/instance.h"

namespace vn {

// Records that a click has just entered a cell. The second click of a double click then hits the edit window and not the Vantile, and only
// this record lets the two be recognized as a pair.
void rememberFirstClick(VnInstance& vantile);

}  // namespace vn
