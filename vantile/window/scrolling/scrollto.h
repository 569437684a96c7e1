#pragma once
// Scrolls a window and notifies its owner.

#include "vantile/record/instance.h"
#include "vantile/window/viewport/scrollposition.h"

namespace vn {

// Scrolls as close to `wanted` as the ranges allow. If the window has moved, it is repainted at once and the owner is notified.
void scrollTo(VnInstance& vantile, ScrollPosition wanted);

}  // namespace vn
