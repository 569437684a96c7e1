#pragma once
// Which part of the rows a window shows. Positions are pixels.

#include <utility>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

struct ScrollState {
  long down = 0;  // a row higher than the window stays at the top, and `inRow` goes through it
  int across = 0, acrossRight = 0, split = 0, inRow = 0;
};
const ScrollState& scrollState(VnInstance& vantile);
ScrollState farthest(VnInstance& vantile);                     // the largest positions
void scrollTo(VnInstance& vantile, ScrollState wanted);        // kept inside the ranges; paints, tells the owner
void followTopRow(VnInstance& vantile, long changed, int by);  // a row came (1) or went (-1): what shows stays where it is
void setRanges(VnInstance& vantile);                           // of the bars, after a new size or other rows
void hideNeedlessBars(VnInstance& vantile);                    // before it, when the window may have grown

std::pair<long, long> visibleRows(VnInstance& vantile);  // the first, and the one behind the last that shows whole
long rowsOnPage(VnInstance& vantile);
bool showsOneRow(VnInstance& vantile);  // not even one fits: the vertical bar goes through the current one

inline constexpr int toPosition = 1000;                             // a scroll code of our own: `thumb` is where to go
long pageBelow(VnInstance&vantile), pageAbove(VnInstance&vantile);  // the positions that show what follows, what goes before
Param scrollDown(VnInstance& vantile, int code, int thumb);         // WM_VSCROLL, WM_HSCROLL
Param scrollAcross(VnInstance& vantile, int code, int thumb);

}  // namespace vn
