#pragma once
// The scroll position of a window, its limits, and the rows that are in view. All positions are pixels of the screen layout.
// scrolling/scrollto.h scrolls the window.
//
// Normally the window scrolls through the rows. If a single row is taller than the window, as in a long form, the window displays only the
// current row, and the vertical scroll bar moves within that row. In the print preview these functions apply to the sheets instead; see
// preview.h.

#include "vantile/record/instance.h"
#include "vantile/render/layout/layout.h"
#include "vantile/window/viewport/rowschange.h"
#include "vantile/window/viewport/scrollposition.h"

namespace vn {

// The position is always within the range that the current rows and the window's size allow.
ScrollPosition scrollPositionOf(VnInstance& vantile);

// The position that the vertical scroll bar displays, which is either `y` or `offsetInRow`, and its maximum.
long verticalScrollPosition(VnInstance& vantile);
long maxVerticalScroll(VnInstance& vantile);

int maxHorizontalScroll(VnInstance& vantile, PaneSide side = PaneSide::left);

// The rows in the window. A row that is cut off at the bottom is included only if it is the first.
VisibleRows visibleRows(VnInstance& vantile);

// An estimate of how many rows it takes to fill the window, whether or not the Vantile has that many.
long rowsToFillWindow(VnInstance& vantile);

bool isRowTallerThanWindow(VnInstance& vantile);

// Limits a position to the ranges and makes it the window's position, without repainting.
void storeScrollPosition(VnInstance& vantile, ScrollPosition position);

// Adjusts the position to the current layout, width and current row. The row at the top of the window stays there if possible.
void fitScrollPosition(VnInstance& vantile);

// The viewport's entry for a change of the rows. After a replacement the window starts at the first row again; after any other change the
// same rows stay in view. This neither lays out the rows nor calls the owner, and must be followed by a refresh.
void updateViewportForRows(VnInstance& vantile, const RowsChange& change);

// Keeps the height of the window. If it has changed, groups, rows that grow and rows side by side are shown from the first row on. Must be
// followed by a refresh.
void updateViewportForHeight(VnInstance& vantile, int height);

}  // namespace vn
