#pragma once
// Notifies the owner that a window has been scrolled.

#include "vantile/record/instance.h"
#include "vantile/window/viewport/scrollposition.h"

namespace vn {

// These send VNN_HSCROLL and VNN_VSCROLL, with the position converted to the units of the definition.
void notifyHorizontalScroll(VnInstance& vantile, int position, PaneSide side);
void notifyVerticalScroll(VnInstance& vantile, long position);

}  // namespace vn
