#include "vantile/window/scrolling/refresh.h"

#include <algorithm>
#include <utility>

#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "platform/window/window.h"
#include "vantile/children/child.h"
#include "vantile/crosstab/expand.h"
#include "vantile/record/livedocument.h"
#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/scrolling/scrollaxis.h"
#include "vantile/window/scrolling/scrollnotifications.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/viewport/windowviewport.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

// ---- The scroll bars ----

// `bar` is SB_HORZ or SB_VERT for a bar of the Vantile's own window, which an empty range hides, or SB_CTL for a child bar.
void setBarRange(VnInstance& vantile, Window window, int bar, const ScrollInfo& wanted) {
  const ScrollInfo current = window.getScrollInfo(bar);
  if (current.max == wanted.max && current.page == wanted.page) return window.setScrollPos(bar, wanted.pos);

  callForeign(vantile, [&] { window.setScrollInfo(bar, wanted); });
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

// A bar that is not displayed has an empty rectangle.
void placeChildBars(VnInstance& vantile) {
  for (const ChildBar bar : {ChildBar::left, ChildBar::right, ChildBar::splitBox, ChildBar::vertical, ChildBar::cornerBox}) {
    const Window child = childBarOf(vantile, bar);
    if (!child) continue;

    const Rect rect = childBarRect(vantile, bar);
    if (!rect.isRectEmpty()) child.moveWindow(rect.left, rect.top, rect.width(), rect.height());
    callForeign(vantile, [&] { child.showWindow(rect.isRectEmpty() ? SW_HIDE : SW_SHOW); });
  }
}

void hideUnneededScrollBars(VnInstance& vantile) {
  // A preview that is fitted to the window needs no bars at its new zoom.
  if (isInPreview(vantile)) fitPreview(vantile);
  if ((!isScrollBarShown(vantile, SB_HORZ) && !isScrollBarShown(vantile, SB_VERT)) || splitPosition(vantile) > 0) return;
  if (!fitsWithoutScrollBars(vantile)) return;

  for (const int direction : {SB_HORZ, SB_VERT}) setScrollBar(vantile, direction, {});
}

// ---- The refresh ----

// The effects that can change the scroll ranges.
constexpr Effects rangeEffects = Effects::layout | Effects::bands | Effects::names | Effects::device;

// The scroll bars need not settle, for example if the owner changes the definition whenever a bar resizes the window.
constexpr int maxRangeUpdates = 8;

void updateScrollRanges(VnInstance& vantile) {
  if (windowStyleOf(vantile) & VNS_RIGHTTOLEFT) {
    for (const PaneSide side : {PaneSide::left, PaneSide::right})
      viewportOf(vantile).position.xOf(side) = maxHorizontalScroll(vantile, side);
  }
  updateScrollBars(vantile);
}

// The rows must go on below the window, or there would be no scroll bar with which to reach the others. The owner may have added a total
// or another window that needs all rows. The loop also ends if the new rows take up no space, because the window would then never be full.
void fetchRowsToFillWindow(VnInstance& vantile) {
  if (isInPreview(vantile)) return fetchRowsThroughSheet(vantile, Preview(vantile).sheetNumber());

  long previousHeight = -1;
  while (hasRemainingRows(vantile)) {
    // A page is higher than the window if a row is.
    const auto layout = screenLayout(vantile);
    const long height = layout->height();
    const long pageHeight = std::max<long>(layout->pageHeight(), screenTargetOf(vantile).page.cy);
    const bool isFull = height - scrollPositionOf(vantile).y > pageHeight && !needsAllRows(vantile);
    if (isFull || height == previousHeight || !fetchMoreRows(vantile)) return;
    previousHeight = height;
  }
}

void updateGridWidths(VnInstance& vantile) {
  if (!evaluateGridWidths(vantile)) return;

  if (vantile.processing == crosstabStyle) crosstab::fitHeadingsToColumns(vantile);
  markDefinitionChanged(vantile);
}

// Reports the scrolling that was a side effect of new rows or a new zoom.
void notifyPostponedScrolling(VnInstance& vantile) {
  WindowViewport& viewport = viewportOf(vantile);
  if (std::exchange(viewport.mustNotifyHorizontalScroll, false)) {
    notifyHorizontalScroll(vantile, scrollPositionOf(vantile).x, PaneSide::left);
  }
  if (std::exchange(viewport.mustNotifyVerticalScroll, false)) notifyVerticalScroll(vantile, scrollPositionOf(vantile).y);
}

}  // namespace

// The parent of a drop-down list may look up any row, and that of a nested report displays them all.
bool needsAllRows(const VnInstance& vantile) { return childLinkOf(vantile) || displayNeedsAllRows(vantile); }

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

// A page is full once another follows it. The loop also ends if the new rows take up no space.
void fetchRowsThroughSheet(VnInstance& vantile, long sheetNumber) {
  long previousHeight = -1;
  while (hasRemainingRows(vantile)) {
    const auto sheets = previewSheetsOf(vantile);
    const long height = sheets->layout()->height();
    const bool isFull = sheetNumber / sheets->stripCount() + 1 < sheets->pageCount() && !displayNeedsAllRows(vantile);
    if (isFull || height == previousHeight || !fetchMoreRows(vantile)) return;
    previousHeight = height;
  }
}

void refreshWithoutParent(VnInstance& vantile, Effects effects) {
  WindowViewport& viewport = viewportOf(vantile);
  RefreshListener* const listener = vantile.state.find<RefreshListener>();
  if (viewport.isRedrawOn && listener) effects |= listener->refreshStarting();
  viewport.pendingEffects |= effects | Effects::paint;
  if (!viewport.isRedrawOn || viewport.isRefreshing) return;

  // A scroll bar that appears resizes the window, which leads here again. The loop takes over the effects of such nested calls.
  viewport.isRefreshing = true;
  for (int round = 0; round < maxRangeUpdates; round++) {
    const Effects effects = std::exchange(viewport.pendingEffects, Effects::none);
    if (!hasAny(effects, rangeEffects)) break;
    if (hasAny(effects, Effects::layout)) updateGridWidths(vantile);
    if (round == 0) hideUnneededScrollBars(vantile);
    updateScrollRanges(vantile);
  }
  viewport.isRefreshing = false;

  windowOf(vantile).invalidateRect();
  fetchRowsToFillWindow(vantile);
  if (listener) listener->rowsPlaced();
  notifyPostponedScrolling(vantile);
}

void refresh(VnInstance& vantile, Effects effects) {
  if (LiveDocument* const document = liveDocumentOf(vantile)) {
    if (hasRemainingRows(vantile) && needsAllRows(vantile)) fetchRemainingRows(vantile);
    return document->definitionChanged();
  }

  refreshWithoutParent(vantile, effects);
  if (RefreshListener* const listener = vantile.state.find<RefreshListener>()) listener->refreshEnded();
}

void setRedraw(VnInstance& vantile, bool on) {
  WindowViewport& viewport = viewportOf(vantile);
  viewport.isRedrawOn = on;
  if (on && viewport.pendingEffects != Effects::none) refreshWithoutParent(vantile, Effects::none);
}

}  // namespace vn
