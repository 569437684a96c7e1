#include "vantile/window/scrolling/scrollnotifications.h"

#include "vantile/rows/notifications.h"
#include "vantile/window/viewport/screentarget.h"

namespace vn {

void notifyHorizontalScroll(VnInstance& vantile, int position, PaneSide side) {
  const int paneNumber = side == PaneSide::right ? 2 : 1;
  notify(vantile, scrolledHorizontally, clientScaleOf(vantile).toUnitsX(position), paneNumber);
}

void notifyVerticalScroll(VnInstance& vantile, long position) {
  notify(vantile, scrolledVertically, clientScaleOf(vantile).toUnitsY(position));
}

}  // namespace vn
