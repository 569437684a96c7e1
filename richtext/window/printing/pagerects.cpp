#include "richtext/window/printing/pagerects.h"

#include <memory>
#include <optional>

namespace richtext {
namespace {

// Returns the rectangle of a pane at the top of the area, or nullopt if the pane is missing or does not fit. A pane has a left margin and
// a width of its own.
std::optional<Rect> paneRect(const PageSetup& page, const Rect& area, Window window) {
  const std::shared_ptr<Engine> pane = engineOf(window);
  if (!pane) return std::nullopt;

  const int height = send(window, msg::printedHeight);
  if (height < 0 || height >= area.height()) return std::nullopt;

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
    rects.header = *header;
    rects.body.top = header->bottom;
  }
  if (const std::optional<Rect> footer = paneRect(page, area, panes.footer)) {
    rects.footer = footer->offsetRect(0, area.height() - footer->height());
    rects.body.bottom = rects.footer.top;
  }
  return rects;
}

}  // namespace richtext
