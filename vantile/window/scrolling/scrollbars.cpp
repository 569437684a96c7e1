#include "vantile/window/scrolling/scrollbars.h"

#include <algorithm>

#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/owner.h"
#include "vantile/window/input/navigation.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/preview/paging.h"
#include "vantile/window/preview/preview.h"
#include "vantile/window/scrolling/bandgeometry.h"
#include "vantile/window/scrolling/childbars.h"
#include "vantile/window/scrolling/gridscroll.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/screentarget.h"
#include "vantile/window/scrolling/scroll.h"

namespace vn {

using namespace platform;

namespace {

// Every bar has this range, whatever the size of the content, because a scroll message carries the thumb position in 16 bits.
constexpr int barRange = 10000;

// One direction of scrolling, in pixels, and its conversion to and from the units of the bar.
struct ScrollAxis {
  long position;
  long maximum;
  long pageSize;
  long lineSize;

  int thumbSize() const { return int(pageSize * barRange / std::max(pageSize + maximum, 1L)); }
  long thumbTravel() const { return barRange - thumbSize(); }
  int thumbPosition() const { return maximum > 0 ? int(thumbTravel() * position / maximum) : 0; }

  ScrollInfo scrollInfo() const { return maximum > 0 ? ScrollInfo{0, barRange, thumbSize(), thumbPosition()} : ScrollInfo{}; }

  // This rounds up because thumbPosition rounds down.
  long positionOfThumb(int thumb) const {
    return thumbTravel() > 0 ? std::min((thumb * maximum + thumbTravel() - 1) / thumbTravel(), maximum) : 0;
  }

  // The position that a request leads to. It may lie outside the range.
  long positionAfter(int code, int thumb) const {
    switch (code) {
      case SB_LINEUP:
        return position - lineSize;
      case SB_LINEDOWN:
        return position + lineSize;
      case SB_PAGEUP:
        return position - pageSize;
      case SB_PAGEDOWN:
        return position + pageSize;
      case SB_THUMBPOSITION:
      case SB_THUMBTRACK:
        return positionOfThumb(thumb);
      case SB_TOP:
        return 0;
      case SB_BOTTOM:
        return maximum;
      case scrollToPixelCode:
        return thumb;
      default:
        return position;
    }
  }
};

// How far a line request scrolls within a row that is taller than the page.
long stepWithinRow(long pageHeight) { return std::max(pageHeight / 5, 1L); }

long verticalPageSize(VnInstance& vantile) {
  if (isInPreview(vantile)) return std::min(contentArea(vantile).height(), Preview(vantile).frame().size.cy);
  return isRowTallerThanWindow(vantile) ? screenTargetOf(vantile).page.cy : screenLayout(vantile)->pageHeight();
}

ScrollAxis verticalAxis(VnInstance& vantile) {
  const long pageSize = verticalPageSize(vantile);
  return {.position = verticalScrollPosition(vantile),
          .maximum = maxVerticalScroll(vantile),
          .pageSize = pageSize,
          .lineSize = stepWithinRow(pageSize)};
}

ScrollAxis horizontalAxis(VnInstance& vantile, PaneSide side) {
  constexpr int linesPerPage = 8;
  constexpr int minLineSize = 10;
  const int width = paneArea(vantile, side).width();
  return {.position = scrollPositionOf(vantile).xOf(side),
          .maximum = maxHorizontalScroll(vantile, side),
          .pageSize = width,
          .lineSize = std::max(contentArea(vantile).width() / linesPerPage, minLineSize)};
}

// `bar` is SB_HORZ or SB_VERT for a bar of the Vantile's own window, which an empty range hides, or SB_CTL for a child bar.
void setBarRange(VnInstance& vantile, Window window, int bar, const ScrollInfo& wanted) {
  const ScrollInfo current = window.getScrollInfo(bar);
  if (current.max == wanted.max && current.page == wanted.page) return window.setScrollPos(bar, wanted.pos);

  callForeign(vantile, [&] { window.setScrollInfo(bar, wanted); });
}

// In the next three functions `direction` is SB_HORZ or SB_VERT, and the bar is the child bar if there is one.
bool isBarShown(const VnInstance& vantile, int direction) {
  return hasSpaceForChildBar(vantile, direction) || windowOf(vantile).getScrollInfo(direction).max > 0;
}

// A child bar that comes or goes does not resize the window, so the refresh that WM_SIZE would cause is made here.
void showChildBar(VnInstance& vantile, int direction, bool isShown) {
  if (hasSpaceForChildBar(vantile, direction) == isShown) return;

  reserveSpaceForChildBar(vantile, direction, isShown);
  refresh(vantile, Effects::bands);
}

// A split window keeps its horizontal bars even with nothing to scroll, because the split box lies between them.
void setScrollBar(VnInstance& vantile, int direction, const ScrollInfo& wanted) {
  const Window child = childBarOf(vantile, direction == SB_HORZ ? ChildBar::left : ChildBar::vertical);
  if (!child) return setBarRange(vantile, windowOf(vantile), direction, wanted);

  setBarRange(vantile, child, SB_CTL, wanted);
  showChildBar(vantile, direction, wanted.max > 0 || (direction == SB_HORZ && splitPosition(vantile) > 0));
}

// Whether all rows would be visible if the window were higher by this much.
bool wouldRowsFit(VnInstance& vantile, int additionalHeight) {
  if (isInPreview(vantile)) {
    // The bar also turns the pages.
    const Preview preview(vantile);
    return preview.sheetCount() == 1 && preview.maxOffset().y <= additionalHeight;
  }

  Target target = screenTargetOf(vantile);
  target.page.cy += additionalHeight;

  // Groups can leave up to half of each page empty, so their rows may take up less space on a higher page. That is worked out only for few
  // rows.
  if (contentHeight(vantile) > 2L * target.page.cy) return false;
  const long summary = contentHeight(vantile) - screenLayout(vantile)->height();
  const auto layout = layoutOf(vantile, target);
  return layout->rowCount() == 0 || layout->height() + summary <= std::min(layout->pageHeight(), target.page.cy);
}

// A bar takes space from the rows, which may make the other bar necessary. Two passes settle that.
void settleScrollBars(VnInstance& vantile) {
  for (int pass = 0; pass < 2; pass++) {
    const Rect areaBefore = contentArea(vantile);
    if (windowStyleOf(vantile) & VNS_HSCROLL) setScrollBar(vantile, SB_HORZ, horizontalAxis(vantile, PaneSide::left).scrollInfo());

    // The vertical bar stays as it is if there is no space for rows. Hiding it could hide the horizontal bar, which would bring it back.
    const bool hasSpaceForRows = (isInPreview(vantile) ? contentArea(vantile).height() : screenTargetOf(vantile).page.cy) > 0;
    if (windowStyleOf(vantile) & VNS_VSCROLL && hasSpaceForRows) setScrollBar(vantile, SB_VERT, verticalAxis(vantile).scrollInfo());
    if (contentArea(vantile) == areaBefore) return;
    fitScrollPosition(vantile);
  }
}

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

// The content follows a thumb that is still being dragged only if the window's style asks for that, and in the print preview.
bool ignoresRequest(const VnInstance& vantile, int code) {
  return code == SB_THUMBTRACK && !(windowStyleOf(vantile) & VNS_LIVESCROLL) && !isInPreview(vantile);
}

}  // namespace

void updateScrollBars(VnInstance& vantile) {
  fitScrollPosition(vantile);
  if (windowStyleOf(vantile) & (VNS_SILENT | VNS_NOACTIVATE)) return;

  settleScrollBars(vantile);
  if (const Window rightBar = childBarOf(vantile, ChildBar::right)) {
    setBarRange(vantile, rightBar, SB_CTL, horizontalAxis(vantile, PaneSide::right).scrollInfo());
    placeChildBars(vantile);
  }
}

bool fitsWithoutScrollBars(VnInstance& vantile) {
  const Rect area = contentArea(vantile);
  const Size size = sizeWithoutScrollBars(vantile);
  return maxHorizontalScroll(vantile) <= size.cx - area.width() && wouldRowsFit(vantile, size.cy - area.height());
}

void hideUnneededScrollBars(VnInstance& vantile) {
  // A preview that is fitted to the window needs no bars at its new zoom.
  if (isInPreview(vantile)) fitPreview(vantile);
  if ((!isBarShown(vantile, SB_HORZ) && !isBarShown(vantile, SB_VERT)) || splitPosition(vantile) > 0) return;
  if (!fitsWithoutScrollBars(vantile)) return;

  for (const int direction : {SB_HORZ, SB_VERT}) setScrollBar(vantile, direction, {});
}

Size sizeWithoutScrollBars(const VnInstance& vantile) {
  const Rect area = contentArea(vantile);
  return {area.width() + (isBarShown(vantile, SB_VERT) ? getSystemMetrics(SM_CXVSCROLL) : 0),
          area.height() + (isBarShown(vantile, SB_HORZ) ? getSystemMetrics(SM_CYHSCROLL) : 0)};
}

long nextPagePosition(VnInstance& vantile) {
  const auto layout = screenLayout(vantile);
  const long top = scrollPositionOf(vantile).y;
  if (layout->rowCount() == 0) return 0;

  // If the only visible row does not end on this page, the next page continues it from the last line in sight.
  const long pageHeight = layout->pageHeight();
  const long firstUnseen = layout->nextBlockTop(visibleRows(vantile).end - 1);
  if (firstUnseen - top > pageHeight) return top + pageHeight - stepWithinRow(pageHeight);
  return firstUnseen > top ? firstUnseen : top + pageHeight;
}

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
  return startsInsideRow && layout->nextBlockTop(row) < top ? layout->nextBlockTop(row) : onePageUp;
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
