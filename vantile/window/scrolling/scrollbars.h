#pragma once
// Carries out the requests that the scroll bars of a window send. refresh.h keeps the bars in step with the scroll position.

#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/window/viewport/scrollposition.h"

namespace vn {

// These handle WM_VSCROLL and WM_HSCROLL with an SB_ code or scrollToPixelCode, and return 0. While a retrieve is pending
// (rows/database/retrieve.h), scrolling to the end fetches more rows.
Param onVerticalScroll(VnInstance& vantile, int code, int thumb);
Param onHorizontalScroll(VnInstance& vantile, int code, int thumb, PaneSide side);

// The vertical scroll positions, in pixels, that display the next and the previous page. The result may exceed maxVerticalScroll.
long nextPagePosition(VnInstance& vantile);
long previousPagePosition(VnInstance& vantile);

// The vertical scroll position, in pixels, to which SB_LINEUP or SB_LINEDOWN leads among the rows. It may lie outside the range.
long linePositionAfter(VnInstance& vantile, int code);

}  // namespace vn
