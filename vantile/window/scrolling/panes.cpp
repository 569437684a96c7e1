#include "vantile/window/scrolling/panes.h"

#include <vector>

#include "vantile/rows/owner.h"
#include "vantile/window/scrolling/scroll.h"

namespace vn {

std::vector<Pane> panesOf(VnInstance& vantile) {
  return {{.area = windowOf(vantile).getClientRect(), .scrollX = scrollPositionOf(vantile).x}};
}

Pane paneAt(VnInstance& vantile, Point point) {
  const std::vector<Pane> panes = panesOf(vantile);
  return point.x < panes.back().area.left ? panes.front() : panes.back();
}

Pane activePane(VnInstance& vantile) { return panesOf(vantile).front(); }

}  // namespace vn
