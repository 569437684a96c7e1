#include "richtext/window/printing/pagerects.h"

#include <algorithm>
#include <memory>
#include <optional>

namespace richtext {
namespace {

// No pane can begin or end where the printer does not print, whatever margins the page has now.
int headerRoomOf(const PageSetup& page) {
  return std::clamp(page.headerRoom.device, 0, std::max(page.top.device - page.printer.device.physicalOffsetY, 0));
}

int footerRoomOf(const PageSetup& page) {
  const int end = page.printer.device.physicalOffsetY + page.printer.device.vertRes;
  return std::clamp(page.footerRoom.device, 0, std::max(end - page.top.device - page.height.device, 0));
}

// Returns the rectangle of a pane at the top of the area, or nullopt if the pane is missing. A pane has a left margin and a width of its
// own.
std::optional<Rect> paneRect(const PageSetup& page, const Rect& area, Window window) {
  const std::shared_ptr<Engine> pane = engineOf(window);
  if (!pane) return std::nullopt;

  const int height = std::max(send(window, msg::printedHeight), 0);

  const PageSetup& panePage = pane->editor.document.tables.page;
  const int left = area.left + panePage.left.device - page.left.device;
  return Rect{left, area.top, left + panePage.width.device, area.top + height};
}

}  // namespace

Rect textAreaOnSheet(const PageSetup& page) {
  return Rect{0, 0, page.width.device, page.height.device}.offsetRect(page.left.device, page.top.device);
}

Rect textAreaOnPrinter(const PageSetup& page) {
  return textAreaOnSheet(page).offsetRect(-page.printer.device.physicalOffsetX, -page.printer.device.physicalOffsetY);
}

Panes panesOrOwn(const Engine& engine, Panes given) {
  return {given.header ? given.header : engine.panes.header, given.footer ? given.footer : engine.panes.footer};
}

PageRects dividePage(const PageSetup& page, const Rect& area, Panes panes) {
  PageRects rects{area, area, area};
  if (const std::optional<Rect> header = paneRect(page, area, panes.header)) {
    rects.header = header->offsetRect(0, -headerRoomOf(page));
    if (header->height() >= area.height()) rects.header.bottom = area.top;
    rects.body.top = std::max(area.top, rects.header.bottom);
  }
  if (const std::optional<Rect> footer = paneRect(page, area, panes.footer)) {
    rects.footer = footer->offsetRect(0, area.height() - footer->height() + footerRoomOf(page));
    if (footer->height() >= area.height()) rects.footer.top = area.bottom;
    rects.body.bottom = std::min(area.bottom, rects.footer.top);
  }
  return rects;
}

}  // namespace richtext
