// The scroll position of a window. All positions are pixels of the screen layout.
//
// Normally the window scrolls through the rows. If a single row is taller than the window, as in a long form, the window displays only the
// current row, and the vertical scroll bar moves within that row. In the print preview these functions apply to the sheets instead; see
// preview/preview.h.
#pragma once

#include "vantile/record/instance.h"
#include "vantile/render/layout/layout.h"
#include "vantile/window/rowschange.h"
#include "vantile/window/scrolling/panes.h"

namespace vn {

struct ScrollPosition {
  // The position of the left or only pane.
  int x = 0;

  // If a row is taller than the window, `y` is the top of the current row and `offsetInRow` says how far into it the window is scrolled.
  // Otherwise `offsetInRow` is 0.
  long y = 0;
  int offsetInRow = 0;

  // The position of the right pane. It is 0 if the window is not split.
  int rightX = 0;

  int& xOf(PaneSide side) { return side == PaneSide::right ? rightX : x; }

  bool operator==(const ScrollPosition&) const = default;
};

// The position is always within the range that the current rows and the window's size allow.
ScrollPosition scrollPositionOf(VnInstance& vantile);

// The position that the vertical scroll bar displays, which is either `y` or `offsetInRow`, and its maximum.
long verticalScrollPosition(VnInstance& vantile);
long maxVerticalScroll(VnInstance& vantile);

int maxHorizontalScroll(VnInstance& vantile, PaneSide side = PaneSide::left);

// Scrolls as close to `wanted` as the ranges allow. If the window has moved, it is repainted at once and the owner is notified.
void scrollTo(VnInstance& vantile, ScrollPosition wanted);

// These send VNN_HSCROLL and VNN_VSCROLL, with the position converted to the units of the definition.
void notifyHorizontalScroll(VnInstance& vantile, int position, PaneSide side);
void notifyVerticalScroll(VnInstance& vantile, long position);

// The rows in the window. A row that is cut off at the bottom is included only if it is the first.
VisibleRows visibleRows(VnInstance& vantile);

// An estimate of how many rows it takes to fill the window, whether or not the Vantile has that many.
long rowsToFillWindow(VnInstance& vantile);

bool isRowTallerThanWindow(VnInstance& vantile);

// Adjusts the position to the current layout, width and current row. The row at the top of the window stays there if possible.
void fitScrollPosition(VnInstance& vantile);

// The viewport's entry for a change of the rows. After a replacement the window starts at the first row again; after any other change the
// same rows stay in view. This neither lays out the rows nor calls the owner, and must be followed by a refresh.
void updateViewportForRows(VnInstance& vantile, const RowsChange& change);

// Keeps the height of the window. If it has changed, groups, rows that grow and rows side by side are shown from the first row on. Must be
// followed by a refresh.
void updateViewportForHeight(VnInstance& vantile, int height);

}  // namespace vn
