#pragma once
// Which part of the rows a window shows. Positions are pixels.

#include <utility>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

struct ScrollPosition {
  long y = 0;  // a row higher than the window stays at the top, and `inRow` goes through it
  int x = 0, rightPaneX = 0, splitX = 0, offsetInRow = 0;
};
const ScrollPosition& scrollPositionOf(VnInstance& vantile);
ScrollPosition maxScrollPosition(VnInstance& vantile);         // the largest positions
void scrollTo(VnInstance& vantile, ScrollPosition wanted);     // kept inside the ranges; paints, tells the owner
void followTopRow(VnInstance& vantile, long changed, int by);  // a row came (1) or went (-1): what shows stays where it is
void updateScrollBars(VnInstance& vantile);                    // of the bars, after a new size or other rows
void hideUnneededScrollBars(VnInstance& vantile);              // before it, when the window may have grown

std::pair<long, long> visibleRows(VnInstance& vantile);  // the first, and the one behind the last that shows whole
long rowsToFillWindow(VnInstance& vantile);
bool isRowTallerThanWindow(VnInstance& vantile);  // not even one fits: the vertical bar goes through the current one

inline constexpr int scrollToPixelCode = 1000;  // a scroll code of our own: `thumb` is where to go
long nextPagePosition(VnInstance&vantile),
    previousPagePosition(VnInstance&vantile);                      // the positions that show what follows, what goes before
Param onVerticalScroll(VnInstance& vantile, int code, int thumb);  // WM_VSCROLL, WM_HSCROLL
Param onHorizontalScroll(VnInstance& vantile, int code, int thumb);

}  // namespace vn
