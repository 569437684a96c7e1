// A pane is a part of a window that scrolls horizontally on its own. A split window has two, and every other window has one.
// Painting, hit testing and scrolling work on panes and need not know whether the window is split.
#pragma once

#include <vector>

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
};

// Returns the panes from left to right.
std::vector<Pane> panesOf(VnInstance& vantile);

// Returns the pane that contains `point`, or else the nearest one.
Pane paneAt(VnInstance& vantile, Point point);

// The pane that holds the edit window and follows the current cell.
Pane activePane(VnInstance& vantile);

}  // namespace vn
