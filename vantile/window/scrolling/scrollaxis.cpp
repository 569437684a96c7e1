#include "vantile/window/scrolling/scrollaxis.h"

#include <algorithm>

#include "platform/window/messages.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

// Every bar has this range, whatever the size of the content, because a scroll message carries the thumb position in 16 bits.
constexpr int barRange = 10000;

long verticalPageSize(VnInstance& vantile) {
  if (isInPreview(vantile)) return std::min(contentArea(vantile).height(), Preview(vantile).frame().size.cy);
  return isRowTallerThanWindow(vantile) ? screenTargetOf(vantile).page.cy : screenLayout(vantile)->pageHeight();
}

}  // namespace

platform::ScrollInfo ScrollAxis::scrollInfo() const {
  return maximum > 0 ? ScrollInfo{0, barRange, thumbSize(), thumbPosition()} : ScrollInfo{};
}

long ScrollAxis::positionAfter(int code, int thumb) const {
  switch (code) {
    case SB_LINEUP:
      return position - lineSize;
    case SB_LINEDOWN:
      return position + lineSize;
    case SB_PAGEUP:
      return position - pageSize;
    case SB_PAGEDOWN:
      return position + pageSize;
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK:
      return positionOfThumb(thumb);
    case SB_TOP:
      return 0;
    case SB_BOTTOM:
      return maximum;
    case scrollToPixelCode:
      return thumb;
    default:
      return position;
  }
}

int ScrollAxis::thumbSize() const { return int(pageSize * barRange / std::max(pageSize + maximum, 1L)); }

long ScrollAxis::thumbTravel() const { return barRange - thumbSize(); }

int ScrollAxis::thumbPosition() const { return maximum > 0 ? int(thumbTravel() * position / maximum) : 0; }

// This rounds up because thumbPosition rounds down.
long ScrollAxis::positionOfThumb(int thumb) const {
  return thumbTravel() > 0 ? std::min((thumb * maximum + thumbTravel() - 1) / thumbTravel(), maximum) : 0;
}

ScrollAxis verticalAxis(VnInstance& vantile) {
  const long pageSize = verticalPageSize(vantile);
  return {.position = verticalScrollPosition(vantile),
          .maximum = maxVerticalScroll(vantile),
          .pageSize = pageSize,
          .lineSize = stepWithinRow(pageSize)};
}

ScrollAxis horizontalAxis(VnInstance& vantile, PaneSide side) {
  constexpr int linesPerPage = 8;
  constexpr int minLineSize = 10;
  const int width = paneArea(vantile, side).width();
  return {.position = scrollPositionOf(vantile).xOf(side),
          .maximum = maxHorizontalScroll(vantile, side),
          .pageSize = width,
          .lineSize = std::max(contentArea(vantile).width() / linesPerPage, minLineSize)};
}

long stepWithinRow(long pageHeight) { return std::max(pageHeight / 5, 1L); }

}  // namespace vn
