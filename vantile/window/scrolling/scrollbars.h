// Keeps the scroll bars of a window in step with its scroll position, and carries out the requests that they send.
// Showing or hiding a bar resizes the client area, so these functions may notify the owner.
#pragma once

#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/window/scrolling/panes.h"

namespace vn {

// Fits the scroll position to the rows, sets the thumbs, and shows only the bars that have something to scroll.
void updateScrollBars(VnInstance& vantile);

// Returns whether everything would be visible if the window had no scroll bars.
bool fitsWithoutScrollBars(VnInstance& vantile);

// After a change of the size, a bar may be needed only because the other takes up space. This hides both in that case.
void hideUnneededScrollBars(VnInstance& vantile);

// The size that the client area would have if no scroll bar were shown.
Size sizeWithoutScrollBars(const VnInstance& vantile);

// An additional request besides the SB_ codes. Its `thumb` argument is the position to scroll to, in pixels.
inline constexpr int scrollToPixelCode = 1000;

// These handle WM_VSCROLL and WM_HSCROLL with an SB_ code, and return 0. While a retrieve is pending (rows/database/retrieve.h), scrolling
// to the end fetches more rows.
Param onVerticalScroll(VnInstance& vantile, int code, int thumb);
Param onHorizontalScroll(VnInstance& vantile, int code, int thumb, PaneSide side);

// The vertical scroll positions, in pixels, that display the next and the previous page. The result may exceed maxVerticalScroll.
long nextPagePosition(VnInstance& vantile);
long previousPagePosition(VnInstance& vantile);

}  // namespace vn
