#include "vantile/window/viewport/panes.h"

#include <algorithm>
#include <vector>

#include "vantile/rows/owner.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/viewport/windowviewport.h"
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

Rect clipToActivePane(VnInstance& vantile, Rect rect) {
  const Rect client = windowOf(vantile).getClientRect();
  const Rect area = activePane(vantile).area;
  if (area.left > client.left) rect.left = std::max(rect.left, area.left);
  if (area.width() < client.width()) rect.right = std::min(rect.right, area.right);
  return rect;
}

}  // namespace vn
