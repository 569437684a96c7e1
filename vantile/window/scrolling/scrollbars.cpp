#include "vantile/window/scrolling/scrollbars.h"

#include <algorithm>

#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/window/scrolling/gridscroll.h"
#include "vantile/window/scrolling/paging.h"
#include "vantile/window/scrolling/scrollaxis.h"
#include "vantile/window/scrolling/scrollto.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

long nextLinePosition(const Layout& layout, long top) {
  const long nextLine = layout.nextBlockTop(layout.rowAt(top));
  const bool continuesOnNextPage = nextLine - top > layout.pageHeight();

  // Below the last row only the summary is left.
  return continuesOnNextPage || nextLine <= top ? top + stepWithinRow(layout.pageHeight()) : nextLine;
}

long previousLinePosition(const Layout& layout, long top) {
  const long previousLine = layout.blockTop(layout.rowAt(top - 1));
  return top - previousLine > layout.pageHeight() ? top - stepWithinRow(layout.pageHeight()) : previousLine;
}

// The window stops at the top of a line, or anywhere within a line that is taller than the page.
long snapToLine(const Layout& layout, long position) {
  const long row = layout.rowAt(position);
  const long top = layout.blockTop(row);
  const long lastPositionInRow = layout.detailBottom(row) - layout.pageHeight();
  return lastPositionInRow > top ? std::min(position, lastPositionInRow) : top;
}

// The position that a request leads to in a window that scrolls by whole rows.
long rowPositionAfter(VnInstance& vantile, const ScrollAxis& axis, int code, int thumb) {
  const auto layout = screenLayout(vantile);
  if (layout->rowCount() == 0) return 0;

  switch (code) {
    case SB_LINEUP:
      return previousLinePosition(*layout, axis.position);
    case SB_LINEDOWN:
      return nextLinePosition(*layout, axis.position);
    case SB_PAGEUP:
      return previousPagePosition(vantile);
    case SB_PAGEDOWN:
      return nextPagePosition(vantile);
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK:
    case scrollToPixelCode: {
      // The very end is always reachable, although it need not be the top of a line.
      const long position = axis.positionAfter(code, thumb);
      return position >= axis.maximum ? axis.maximum : snapToLine(*layout, position);
    }
    default:
      return axis.positionAfter(code, thumb);
  }
}

// A page leaves one line in sight, because an edge of the window may cut through a text. The last step by a line takes a small rest along.
long offsetInRowAfter(const ScrollAxis& axis, int code, int thumb) {
  long offset = axis.positionAfter(code, thumb);
  if (code == SB_PAGEUP) offset += axis.lineSize;
  if (code == SB_PAGEDOWN) offset -= axis.lineSize;

  const long smallRest = axis.lineSize / 2;
  if (code == SB_LINEUP && offset < smallRest) return 0;
  if (code == SB_LINEDOWN && offset > axis.maximum - smallRest) return axis.maximum;
  return std::clamp(offset, 0L, axis.maximum);
}

// A grid steps from column to column. Only a grid goes to its left or right end on request.
int horizontalPositionAfter(const VnInstance& vantile, const ScrollAxis& axis, int code, int thumb) {
  const bool givesPosition = code == SB_THUMBPOSITION || code == SB_THUMBTRACK || code == scrollToPixelCode;
  if (isGrid(vantile) && !givesPosition && !isInPreview(vantile)) {
    const GridScrollView view{.position = int(axis.position), .width = int(axis.pageSize), .lineSize = int(axis.lineSize)};
    return gridScrollPosition(gridColumnsOf(vantile, screenTargetOf(vantile)), view, code);
  }
  return int(code == SB_TOP || code == SB_BOTTOM ? axis.position : axis.positionAfter(code, thumb));
}

// The pages of a form are its records, also if the window is lower. Only the last row and those that have grown go on over several pages.
bool mayFillPages(VnInstance& vantile, long row) {
  const auto layout = screenLayout(vantile);
  const bool isLast = layout->firstRowOfNextLine(row) == layout->rowCount();
  return isLast || layout->rowHeight(row) > bandHeight(vantile.detail, screenTargetOf(vantile).scale);
}

// The content follows a thumb that is still being dragged only if the window's style asks for that, and in the print preview.
bool ignoresRequest(const VnInstance& vantile, int code) {
  return code == SB_THUMBTRACK && !(windowStyleOf(vantile) & VNS_LIVESCROLL) && !isInPreview(vantile);
}

}  // namespace

long nextPagePosition(VnInstance& vantile) {
  const auto layout = screenLayout(vantile);
  const long top = scrollPositionOf(vantile).y;
  if (layout->rowCount() == 0) return 0;

  // If the only visible row does not end on this page, the next page continues it from the last line in sight.
  const long pageHeight = layout->pageHeight();
  const long lastVisible = visibleRows(vantile).end - 1;
  const long firstUnseen = layout->nextBlockTop(lastVisible);
  if (firstUnseen - top > pageHeight && mayFillPages(vantile, lastVisible)) return top + pageHeight - stepWithinRow(pageHeight);
  return firstUnseen > top ? firstUnseen : top + pageHeight;
}

long linePositionAfter(VnInstance& vantile, int code) { return rowPositionAfter(vantile, verticalAxis(vantile), code, 0); }

long previousPagePosition(VnInstance& vantile) {
  const auto layout = screenLayout(vantile);
  const long top = scrollPositionOf(vantile).y;
  const long pageHeight = layout->pageHeight();
  const bool isInsideRow = top > 0 && layout->blockTop(layout->rowAt(top)) < top;
  const long onePageUp = top - pageHeight + (isInsideRow ? stepWithinRow(pageHeight) : 0);
  if (onePageUp <= 0) return 0;

  // The page begins with the first row that fits on it completely. If none does, it begins inside a row.
  const long row = layout->rowAt(onePageUp);
  const bool startsInsideRow = layout->blockTop(row) < onePageUp;
  if (startsInsideRow && layout->nextBlockTop(row) < top) return layout->nextBlockTop(row);
  return mayFillPages(vantile, row) ? onePageUp : layout->blockTop(row);
}

Param onVerticalScroll(VnInstance& vantile, int code, int thumb) {
  if (ignoresRequest(vantile, code)) return 0;
  const ScrollAxis axis = verticalAxis(vantile);

  if (isInPreview(vantile)) {
    scrollPreview(vantile, code, axis.positionAfter(code, thumb));
    return 0;
  }
  if (isRowTallerThanWindow(vantile)) {
    ScrollPosition wanted = scrollPositionOf(vantile);
    wanted.offsetInRow = int(offsetInRowAfter(axis, code, thumb));
    scrollTo(vantile, wanted);
    return 0;
  }

  long y = rowPositionAfter(vantile, axis, code, thumb);
  if (y >= axis.maximum && hasRemainingRows(vantile)) {
    const bool wantsAllRows = code == SB_BOTTOM;
    wantsAllRows ? fetchRemainingRows(vantile) : fetchMoreRows(vantile);
    if (wantsAllRows) y = maxVerticalScroll(vantile);
  }
  const ScrollPosition position = scrollPositionOf(vantile);
  scrollTo(vantile, {.x = position.x, .y = y, .rightX = position.rightX});
  return 0;
}

Param onHorizontalScroll(VnInstance& vantile, int code, int thumb, PaneSide side) {
  if (ignoresRequest(vantile, code)) return 0;

  ScrollPosition wanted = scrollPositionOf(vantile);
  wanted.xOf(side) = horizontalPositionAfter(vantile, horizontalAxis(vantile, side), code, thumb);
  scrollTo(vantile, wanted);
  return 0;
}

}  // namespace vn
