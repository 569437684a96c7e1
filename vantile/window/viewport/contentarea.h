#pragma once
// How the client area of a window is divided among the rows, the scroll bars, the panes and the split bar between them.

#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/window/viewport/childbars.h"
#include "vantile/window/viewport/scrollposition.h"

namespace vn {

// The client area without the space that the child bars take.
Rect contentArea(const VnInstance& vantile);

// `direction` is SB_HORZ or SB_VERT.
bool isScrollBarShown(const VnInstance& vantile, int direction);

// The size that the client area would have if no scroll bar were shown.
Size sizeWithoutScrollBars(const VnInstance& vantile);

// The rectangle of a child bar in the client area. It is empty if the child is not displayed.
Rect childBarRect(const VnInstance& vantile, ChildBar bar);

// The right pane of a window that is not split has an empty area.
Rect paneArea(const VnInstance& vantile, PaneSide side);

// The split bar is the grey strip between the panes.
int splitBarWidth();

// The client x at which the left pane ends and the split bar begins, or 0 if the window is not split. A window that becomes too narrow
// for its split has none until it grows again.
int splitPosition(const VnInstance& vantile);

void paintSplitBar(const VnInstance& vantile, Dc& dc, int x);

}  // namespace vn
