#include "vantile/window/viewport/screentarget.h"

#include "vantile/render/layout/layoutcache.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/windowstyle.h"

namespace vn {

Target screenTargetOf(const VnInstance& vantile) {
  const Device& device = platform::screenDevice();
  Target screen{.mode = Target::screen, .device = device};
  screen.scale = {.units = vantile.units,
                  .screenDpiX = device.logPixelsX,
                  .screenDpiY = device.logPixelsY,
                  .deviceDpiX = device.logPixelsX,
                  .deviceDpiY = device.logPixelsY,
                  .zoom = vantile.zoom};

  // A band that would leave no space for the rows is not subtracted.
  const Rect area = contentArea(vantile);
  screen.page = {area.width(), area.height()};
  for (const int height : {headersHeight(vantile, screen.scale), bandHeight(vantile.footer, screen.scale)}) {
    if (height < screen.page.cy) screen.page.cy -= height;
  }

  // A form that is exactly as high as its window lacks only the gap below the header, and counts as fitting.
  const int rowHeight = bandHeight(vantile.detail, screen.scale);
  if (screen.page.cy + gapBelowHeader == rowHeight) screen.page.cy = rowHeight;
  return screen;
}

Target displayedTargetOf(VnInstance& vantile) {
  return isInPreview(vantile) ? previewSheetsOf(vantile)->target() : screenTargetOf(vantile);
}

Scale clientScaleOf(const VnInstance& vantile) {
  Scale scale = screenTargetOf(vantile).scale;
  if (isInPreview(vantile)) scale.previewZoom = vantile.print.previewZoom;
  return scale;
}

std::shared_ptr<const Layout> screenLayout(VnInstance& vantile) { return layoutOf(vantile, screenTargetOf(vantile)); }

long contentHeight(VnInstance& vantile) {
  // A layout with groups already includes the summary.
  const int summary = vantile.groups.empty() ? summaryHeight(vantile, screenTargetOf(vantile).scale) : 0;
  return screenLayout(vantile)->height() + summary;
}

}  // namespace vn
