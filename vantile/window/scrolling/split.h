#pragma once
// Splits a window into two panes, and chooses the one that the user works in.

#include "vantile/record/instance.h"
#include "vantile/window/viewport/scrollposition.h"

namespace vn {

// `x` is where the split bar begins, in the client area. A position at or beyond either edge removes the split. A new right pane is
// scrolled so that its contents stay where they were defined.
void setSplitPosition(VnInstance& vantile, int x);

// Makes this pane the active one (viewport/panes.h).
void activatePane(VnInstance& vantile, PaneSide side);

}  // namespace vn
