#include "vantile/window/hit.h"

#include "vantile/rows/owner.h"
#include "vantile/window/screen.h"
#include "vantile/window/scroll.h"

namespace vn {

std::optional<Rect> rowRect(VnInstance& vantile, long row) {
  const auto layout = screenLayout(vantile);
  if (row < 0 || row >= layout->rowCount()) return {};
  const ScrollState& scrolled = scrollState(vantile);
  const Rect area = detailArea(vantile);
  const long top = area.top + layout->top(row) - scrolled.down - scrolled.inRow;
  if (top >= area.bottom || top + layout->rowHeight(row) <= area.top) return {};
  return Rect{area.left, int(top), area.right, int(top) + layout->rowHeight(row)};
}

}  // namespace vn
