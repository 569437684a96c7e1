#include "vantile/window/viewport/scroll.h"

#include <algorithm>
#include <utility>

#include "vantile/render/layout/contentwidth.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/viewport/windowviewport.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

// The row that a window displays if it is too low for more than one. The layout must have rows.
long displayedTallRow(VnInstance& vantile, const Layout& layout) { return std::clamp(currentCell(vantile).row, 0L, layout.rowCount() - 1); }

long maxOffsetInRow(VnInstance& vantile, const Layout& layout) {
  const long row = displayedTallRow(vantile, layout);
  const bool isLastLine = layout.firstRowOfNextLine(row) == layout.rowCount();
  const long bottom = isLastLine ? contentHeight(vantile) : layout.nextBlockTop(row);
  return std::max(bottom - layout.blockTop(row) - screenTargetOf(vantile).page.cy, 0L);
}

// The last position is the start of a page if there are groups, and otherwise the first line from which all the rest is visible.
long maxRowsPosition(VnInstance& vantile, const Layout& layout) {
  const long pageHeight = layout.pageHeight();
  const long height = contentHeight(vantile);
  if (height <= pageHeight) return 0;

  const long lastPageTop = height - pageHeight;
  const bool lastLineFillsPage = layout.blockTop(layout.rowCount() - 1) <= lastPageTop;
  if (lastLineFillsPage) return lastPageTop;
  if (!vantile.groups.empty()) return (height - 1) / pageHeight * pageHeight;

  const long row = layout.rowAt(lastPageTop);
  return layout.blockTop(row) < lastPageTop ? layout.nextBlockTop(row) : layout.blockTop(row);
}

long positionOfAnchor(const ScrollAnchor& anchor, const Layout& layout, int zoom) {
  if (layout.rowCount() == 0) return 0;

  const long row = std::min(anchor.row, layout.rowCount() - 1);
  const long top = layout.blockTop(row);
  const long position = top + (anchor.zoom == zoom ? anchor.hiddenPixels : 0);

  // A row that has shrunk must not be scrolled out of view altogether.
  const bool reachesNextLine = layout.firstRowOfNextLine(row) < layout.rowCount() && position >= layout.nextBlockTop(row);
  return reachesNextLine ? top : position;
}

ScrollAnchor anchorAt(long y, const Layout& layout, int zoom) {
  // At the very top the anchor is the first row, even if that row has no height at present.
  const long row = y > 0 ? layout.rowAt(y) : 0;
  return {.row = row, .hiddenPixels = y > 0 ? y - layout.blockTop(row) : 0, .zoom = zoom};
}

// Takes both the rows and the preview back to their start. The owner is later notified only about the one that is displayed.
void rewindViewport(VnInstance& vantile) {
  WindowViewport& viewport = viewportOf(vantile);
  if (isInPreview(vantile)) {
    const PreviewMovement movement = rewindPreview(vantile);
    viewport.mustNotifyVerticalScroll |= movement.isVertical;
    viewport.mustNotifyHorizontalScroll |= movement.isHorizontal;
  } else {
    viewport.mustNotifyVerticalScroll |= viewport.position.y > 0 || viewport.position.offsetInRow > 0;
    viewport.mustNotifyHorizontalScroll |= viewport.position.x > 0 && !(windowStyleOf(vantile) & VNS_RIGHTTOLEFT);
  }
  viewport.position = {.rightX = viewport.position.rightX};
  viewport.anchor = {.zoom = vantile.zoom};
}

}  // namespace

void storeScrollPosition(VnInstance& vantile, ScrollPosition position) {
  if (isInPreview(vantile)) return storePreviewPosition(vantile, position);

  WindowViewport& viewport = viewportOf(vantile);
  const auto layout = screenLayout(vantile);

  // This comes first because measuring the width evaluates expressions, which may ask for the scroll position.
  viewport.positionLayout = layout;

  const long maxVertical = maxVerticalScroll(vantile);
  if (layout->rowCount() > 0 && isRowTallerThanWindow(vantile)) {
    position.y = layout->blockTop(displayedTallRow(vantile, *layout));
    position.offsetInRow = int(std::clamp<long>(position.offsetInRow, 0, maxVertical));
  } else {
    position.y = std::clamp(position.y, 0L, maxVertical);
    position.offsetInRow = 0;
  }
  for (const PaneSide side : {PaneSide::left, PaneSide::right}) {
    int& x = position.xOf(side);
    x = x > 0 ? std::min(x, maxHorizontalScroll(vantile, side)) : 0;
  }

  viewport.position = position;
  viewport.anchor = anchorAt(position.y, *layout, vantile.zoom);
  setRowsOfPage(viewOf(vantile), layout->visibleRowsFrom(position.y));
}

void fitScrollPosition(VnInstance& vantile) {
  if (isInPreview(vantile)) return fitPreview(vantile);

  // An expression that is evaluated while the rows are being laid out sees an empty layout, which must not move the window.
  const auto layout = screenLayout(vantile);
  if (layout->rowCount() != viewOf(vantile).rowCount()) return;

  WindowViewport& viewport = viewportOf(vantile);
  const ScrollPosition before = viewport.position;
  const bool zoomHasChanged = viewport.anchor.zoom != vantile.zoom;
  ScrollPosition anchored = before;
  anchored.y = positionOfAnchor(viewport.anchor, *layout, vantile.zoom);
  storeScrollPosition(vantile, anchored);
  if (zoomHasChanged && viewport.position.y != before.y) viewport.mustNotifyVerticalScroll = true;
}

ScrollPosition scrollPositionOf(VnInstance& vantile) {
  if (isInPreview(vantile)) return Preview(vantile).position();

  const WindowViewport& viewport = viewportOf(vantile);
  if (screenLayout(vantile) != viewport.positionLayout.lock()) fitScrollPosition(vantile);
  return viewport.position;
}

long verticalScrollPosition(VnInstance& vantile) {
  const ScrollPosition position = scrollPositionOf(vantile);
  return isRowTallerThanWindow(vantile) ? position.offsetInRow : position.y;
}

long maxVerticalScroll(VnInstance& vantile) {
  if (isInPreview(vantile)) return Preview(vantile).maxPosition();

  const auto layout = screenLayout(vantile);
  if (layout->rowCount() == 0 || layout->pageHeight() <= 0) return 0;
  return isRowTallerThanWindow(vantile) ? maxOffsetInRow(vantile, *layout) : maxRowsPosition(vantile, *layout);
}

int maxHorizontalScroll(VnInstance& vantile, PaneSide side) {
  if (side == PaneSide::right && splitPosition(vantile) == 0) return 0;
  if (isInPreview(vantile)) return Preview(vantile).maxOffset().x;
  return std::max(contentWidth(vantile, screenTargetOf(vantile)) - paneArea(vantile, side).width(), 0);
}

VisibleRows visibleRows(VnInstance& vantile) {
  return isInPreview(vantile) ? Preview(vantile).visibleRows() : screenLayout(vantile)->visibleRowsFrom(scrollPositionOf(vantile).y);
}

long rowsToFillWindow(VnInstance& vantile) {
  const Target target = displayedTargetOf(vantile);
  const long rowHeight = bandHeight(vantile.detail, target.scale);
  return rowHeight > 0 ? (std::max(target.page.cy, 0) / rowHeight + 1) * std::max(vantile.rowsPerDetail, 1) : 1;
}

bool isRowTallerThanWindow(VnInstance& vantile) {
  if (isInPreview(vantile)) return false;

  const Target screen = screenTargetOf(vantile);
  return rowsHaveEqualHeight(vantile, viewOf(vantile)) && screen.page.cy < bandHeight(vantile.detail, screen.scale);
}

void updateViewportForRows(VnInstance& vantile, const RowsChange& change) {
  WindowViewport& viewport = viewportOf(vantile);
  ScrollAnchor& anchor = viewport.anchor;
  switch (change.kind) {
    case RowsChange::replaced:
      rewindViewport(vantile);
      break;
    case RowsChange::inserted:
      if (change.row < anchor.row) anchor.row++;
      break;
    case RowsChange::removed:
      if (change.row == anchor.row) viewport.position.offsetInRow = 0;
      if (change.row < anchor.row) anchor.row--;
      break;
    case RowsChange::appended:
    case RowsChange::moved:
    case RowsChange::itemChanged:
      return;
  }
  viewport.positionLayout.reset();
}

void updateViewportForHeight(VnInstance& vantile, int height) {
  WindowViewport& viewport = viewportOf(vantile);
  const bool isNewHeight = std::exchange(viewport.height, height) != height;
  const bool returnsToTop = !vantile.groups.empty() || vantile.detail.heightAutosize || vantile.rowsPerDetail > 1;

  // During a refresh, it is only a scroll bar that comes or goes.
  if (!isNewHeight || !returnsToTop || viewport.isRefreshing || isInPreview(vantile)) return;
  viewport.position.y = 0;
  viewport.anchor = {.zoom = vantile.zoom};
  viewport.positionLayout.reset();
}

}  // namespace vn
