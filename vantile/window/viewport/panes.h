#pragma once
// A pane is a part of a window that scrolls horizontally on its own. A split window has two, and every other window has one.
// Painting, hit testing and scrolling work on panes and need not know whether the window is split. In the print preview the newspaper
// columns of the sheet take the place of the panes.

#include <vector>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/window/viewport/scrollposition.h"

namespace vn {

struct Pane {
  PaneSide side = PaneSide::left;

  // The pane's part of the client area, without scroll bars.
  Rect area{};

  // The x of the layout that is displayed at the left edge of `area`.
  int scrollX = 0;

  // Only the print preview has more than one column. There, `scrollX` is not used.
  int newspaperColumn = 0;
};

// Returns the panes from left to right.
std::vector<Pane> panesOf(VnInstance& vantile);

// Returns the pane that contains `point`, or else the nearest one.
Pane paneAt(VnInstance& vantile, Point point);

// The pane that holds the edit window and follows the current cell.
Pane activePane(VnInstance& vantile);

// Cuts off what a control at `rect` would cover of the split bar, the other pane or the vertical scroll bar. The result may be empty. What
// lies outside the window is cut off only if that is split. A text that is too wide for its pane then scrolls inside the control.
Rect clipToActivePane(VnInstance& vantile, Rect rect);

}  // namespace vn
