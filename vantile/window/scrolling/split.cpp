#include "vantile/window/scrolling/split.h"

#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/windowviewport.h"

namespace vn {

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

void activatePane(VnInstance& vantile, PaneSide side) {
  if (viewportOf(vantile).activeSide == side) return;

  viewportOf(vantile).activeSide = side;
  refresh(vantile, Effects::paint);
}

}  // namespace vn
