#include "vantile/window/scrolling/scrollto.h"

#include "vantile/rows/owner.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/scrollnotifications.h"
#include "vantile/window/viewport/scroll.h"

namespace vn {

void scrollTo(VnInstance& vantile, ScrollPosition wanted) {
  const ScrollPosition before = scrollPositionOf(vantile);
  storeScrollPosition(vantile, wanted);
  const ScrollPosition after = scrollPositionOf(vantile);
  if (after == before) {
    // A change of the layout may already have taken the window to a new current row, whose range can differ from that of the old one.
    if (isRowTallerThanWindow(vantile)) updateScrollBars(vantile);
    return;
  }

  // After a move to another row the owner learns the position of that row, after a move within a tall row the offset in it.
  const long verticalPosition = after.y != before.y ? after.y : after.offsetInRow;
  const bool hasMovedVertically = after.y != before.y || after.offsetInRow != before.offsetInRow;

  updateScrollBars(vantile);
  refresh(vantile, Effects::paint);
  callForeign(vantile, [&] { windowOf(vantile).updateWindow(); });

  if (after.x != before.x) notifyHorizontalScroll(vantile, after.x, PaneSide::left);
  if (after.rightX != before.rightX) notifyHorizontalScroll(vantile, after.rightX, PaneSide::right);
  if (hasMovedVertically) notifyVerticalScroll(vantile, verticalPosition);
}

}  // namespace vn
