#include "vantile/window/scrolling/panes.h"

#include <algorithm>
#include <vector>

#include "platform/window/messages.h"
#include "vantile/rows/owner.h"
#include "vantile/window/preview/preview.h"
#include "vantile/window/scrolling/childbars.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/scroll.h"
#include "vantile/window/scrolling/windowviewport.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

// Each newspaper column reaches to the right margin, so the last one that begins left of the point is the one that displays it.
Pane previewPaneAt(VnInstance& vantile, Point point) {
  const Preview preview(vantile);
  Pane pane;
  for (const Viewport& viewport : preview.sheets().viewportsOf(preview.sheet())) {
    const Rect area = preview.toClient(viewport.deviceRect);
    if (viewport.newspaperColumn == 0 || area.left <= point.x) pane = {.area = area, .newspaperColumn = viewport.newspaperColumn};
  }
  return pane;
}

Pane paneOf(VnInstance& vantile, PaneSide side) {
  const int scrollX = scrollPositionOf(vantile).xOf(side);
  return {.side = side, .area = paneArea(vantile, side), .scrollX = scrollX};
}

}  // namespace

Rect paneArea(const VnInstance& vantile, PaneSide side) {
  Rect area = contentArea(vantile);
  const int split = splitPosition(vantile);
  if (side == PaneSide::right) {
    area.left = split > 0 ? std::min(split + splitBarWidth(), area.right) : area.right;
  } else if (split > 0) {
    area.right = std::min(split, area.right);
  }
  return area;
}

std::vector<Pane> panesOf(VnInstance& vantile) {
  std::vector<Pane> panes = {paneOf(vantile, PaneSide::left)};
  if (splitPosition(vantile) > 0) panes.push_back(paneOf(vantile, PaneSide::right));
  return panes;
}

Pane paneAt(VnInstance& vantile, Point point) {
  if (isInPreview(vantile)) return previewPaneAt(vantile, point);

  const int split = splitPosition(vantile);
  return paneOf(vantile, split > 0 && point.x > split ? PaneSide::right : PaneSide::left);
}

// A window that has become narrower may still be split, but have no space left for its right pane.
Pane activePane(VnInstance& vantile) {
  const bool hasRightPane = paneArea(vantile, PaneSide::right).width() > 0;
  return paneOf(vantile, hasRightPane ? viewportOf(vantile).activeSide : PaneSide::left);
}

void activatePane(VnInstance& vantile, PaneSide side) {
  if (viewportOf(vantile).activeSide == side) return;

  viewportOf(vantile).activeSide = side;
  refresh(vantile, Effects::paint);
}

Rect clipToActivePane(VnInstance& vantile, Rect rect) {
  const Rect client = windowOf(vantile).getClientRect();
  const Rect area = activePane(vantile).area;
  if (area.left > client.left) rect.left = std::max(rect.left, area.left);
  if (area.right < client.right) rect.right = std::min(rect.right, area.right);
  return rect;
}

int splitBarWidth() { return getSystemMetrics(SM_CXFRAME) * 5 / 4; }

int splitPosition(const VnInstance& vantile) {
  if (isInPreview(vantile)) return 0;

  const auto* const viewport = vantile.state.find<WindowViewport>();
  return viewport && viewport->split > 0 && viewport->split < windowOf(vantile).getClientRect().right ? viewport->split : 0;
}

void setSplitPosition(VnInstance& vantile, int x) {
  const bool isInside = x > 0 && x < contentArea(vantile).right - 1;
  WindowViewport& viewport = viewportOf(vantile);
  if (!isInside) {
    viewport.activeSide = PaneSide::left;
  } else if (splitPosition(vantile) == 0) {
    viewport.position.rightX = x + splitBarWidth();
  }
  viewport.split = isInside ? x : 0;

  // The ranges of both panes have changed, so the positions are limited again at their next use.
  viewport.positionLayout.reset();
  refresh(vantile, Effects::bands);
}

void paintSplitBar(const VnInstance& vantile, Dc& dc, int x) {
  const Rect content = contentArea(vantile);
  dc.fillRect(Rect{x, content.top, x + splitBarWidth(), content.bottom}.intersectRect(content), getSysColor(COLOR_BTNSHADOW));
}

}  // namespace vn
