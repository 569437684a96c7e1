// A pane is a part of a window that scrolls horizontally on its own. A split window has two, and every other window has one.
// Painting, hit testing and scrolling work on panes and need not know whether the window is split. In the print preview the newspaper
// columns of the sheet take the place of the panes.
#pragma once

#include <vector>

#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"

namespace vn {

enum class PaneSide { left, right };

struct Pane {
  PaneSide side = PaneSide::left;

  // The pane's part of the client area, without scroll bars.
  Rect area{};

  // The x of the layout that is displayed at the left edge of `area`.
  int scrollX = 0;

  // Only the print preview has more than one column. There, `scrollX` is not used.
  int newspaperColumn = 0;
};

// The right pane of a window that is not split has an empty area.
Rect paneArea(const VnInstance& vantile, PaneSide side);

// Returns the panes from left to right.
std::vector<Pane> panesOf(VnInstance& vantile);

// Returns the pane that contains `point`, or else the nearest one.
Pane paneAt(VnInstance& vantile, Point point);

// The pane that holds the edit window and follows the current cell.
Pane activePane(VnInstance& vantile);
void activatePane(VnInstance& vantile, PaneSide side);

// Cuts off what a control at `rect` would cover of the split bar, the other pane or the vertical scroll bar. The result may be empty. What
// lies outside the window is not cut off.
Rect clipToActivePane(VnInstance& vantile, Rect rect);

// The split bar is the grey strip between the panes.
int splitBarWidth();

// The client x at which the left pane ends and the split bar begins, or 0 if the window is not split. A window that becomes too narrow
// for its split has none until it grows again.
int splitPosition(const VnInstance& vantile);

// A position at or beyond either edge removes the split. A new right pane is scrolled so that its contents stay where they were defined.
void setSplitPosition(VnInstance& vantile, int x);

void paintSplitBar(const VnInstance& vantile, Dc& dc, int x);

}  // namespace vn
