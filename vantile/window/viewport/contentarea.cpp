#include "vantile/window/viewport/contentarea.h"

#include <algorithm>

#include "platform/window/messages.h"
#include "vantile/rows/owner.h"
#include "vantile/window/viewport/windowviewport.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

Rect contentArea(const VnInstance& vantile) {
  Rect area = windowOf(vantile).getClientRect();
  if (hasSpaceForChildBar(vantile, SB_HORZ)) area.bottom = std::max(area.bottom - getSystemMetrics(SM_CYHSCROLL), 0);
  if (hasSpaceForChildBar(vantile, SB_VERT)) area.right = std::max(area.right - getSystemMetrics(SM_CXVSCROLL), 0);
  return area;
}

bool isScrollBarShown(const VnInstance& vantile, int direction) {
  return hasSpaceForChildBar(vantile, direction) || windowOf(vantile).getScrollInfo(direction).max > 0;
}

Size sizeWithoutScrollBars(const VnInstance& vantile) {
  const Rect area = contentArea(vantile);
  return {area.width() + (isScrollBarShown(vantile, SB_VERT) ? getSystemMetrics(SM_CXVSCROLL) : 0),
          area.height() + (isScrollBarShown(vantile, SB_HORZ) ? getSystemMetrics(SM_CYHSCROLL) : 0)};
}

// The strips below the content and to its right are empty unless their space is reserved.
Rect childBarRect(const VnInstance& vantile, ChildBar bar) {
  const Rect client = windowOf(vantile).getClientRect();
  const Rect content = contentArea(vantile);
  const int split = splitPosition(vantile);
  const int afterBox = split + splitBarWidth();
  const auto below = [&](int left, int right) { return Rect{left, content.bottom, std::min(right, content.right), client.bottom}; };

  switch (bar) {
    case ChildBar::left:
      return split > 0 ? below(0, split) : below(afterBox, content.right);
    case ChildBar::right:
      return split > 0 ? below(afterBox, content.right) : Rect{};
    case ChildBar::splitBox:
      return below(split, afterBox);
    case ChildBar::vertical:
      return {content.right, 0, client.right, content.bottom};
    case ChildBar::cornerBox:
      return {content.right, content.bottom, client.right, client.bottom};
  }
  return {};
}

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

int splitBarWidth() { return getSystemMetrics(SM_CXFRAME) * 5 / 4; }

int splitPosition(const VnInstance& vantile) {
  if (isInPreview(vantile)) return 0;

  const auto* const viewport = vantile.state.find<WindowViewport>();
  return viewport && viewport->split > 0 && viewport->split < windowOf(vantile).getClientRect().right ? viewport->split : 0;
}

void paintSplitBar(const VnInstance& vantile, Dc& dc, int x) {
  const Rect content = contentArea(vantile);
  dc.fillRect(Rect{x, content.top, x + splitBarWidth(), content.bottom}.intersectRect(content), getSysColor(COLOR_BTNSHADOW));
}

}  // namespace vn
