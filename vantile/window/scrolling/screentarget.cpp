#include "vantile/window/scrolling/screentarget.h"

#include "vantile/rows/owner.h"

namespace vn {

using namespace platform;

Target screenTargetOf(const VnInstance& vantile) {
  const Device& device = screenDevice();
  Target screen{.mode = Target::screen, .device = device};
  screen.scale = {.units = vantile.units,
                  .screenDpiX = device.logPixelsX,
                  .screenDpiY = device.logPixelsY,
                  .deviceDpiX = device.logPixelsX,
                  .deviceDpiY = device.logPixelsY,
                  .zoom = vantile.zoom};
  const Rect client = windowOf(vantile).getClientRect();
  const int headers = headersHeight(vantile, screen.scale), footer = screen.scale.toPixelsY(vantile.footer.height);
  int room = client.height();  // a band that leaves nothing takes nothing
  if (room > headers) room -= headers;
  if (room > footer) room -= footer;
  screen.page = {client.width(), room};
  return screen;
}

std::shared_ptr<const Layout> screenLayout(VnInstance& vantile) { return layoutOf(vantile, screenTargetOf(vantile)); }

Rect detailArea(VnInstance& vantile) {
  const Target screen = screenTargetOf(vantile);
  const int top = headersHeight(vantile, screen.scale);
  return {0, top, screen.page.cx, top + layoutOf(vantile, screen)->pageHeight()};
}

}  // namespace vn
