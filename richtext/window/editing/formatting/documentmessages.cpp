// The messages for the settings of the whole document: its margins and text area, its unit, its default tab stops and its information.
#include <algorithm>
#include <cstdint>
#include <functional>

#include "richtext/edit/formatting/paragraphs.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/printing/paperlayout.h"
#include "richtext/window/printing/printer.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/panes.h"

namespace richtext {
namespace {

PageSetup& pageOf(Engine& engine) { return engine.editor.document.tables.page; }

// Files store the lengths of a page in 16 bits.
int asPageLength(int length) { return std::clamp(length, 0, 0xFFFF); }

// Calls `change`, which gives the document another width, and leaves all right indents as far from the right margin as they were.
void changeWidth(Engine& engine, const std::function<void(PageSetup&)>& change) {
  PageSetup& page = pageOf(engine);
  const Length formerEdge = page.rightIndentEdge();
  change(page);
  moveRightIndents(engine.editor, page.documentWidth() - formerEdge);
}

// A width of 0 makes the lines as wide as the view, and leaves the document its own width.
void setTextWidth(Engine& engine, Length width) {
  PageSetup& page = pageOf(engine);
  if (width.units > 0) {
    changeWidth(engine, [&](PageSetup& changed) { changed.setDocumentWidth(width); });
  } else {
    const Length windowWidth = page.xFromDevice(page.printer.toPrinterX(visibleWidth(engine)));
    if (followWindowLater(engine, windowWidth)) return;
    page.followWindow(windowWidth);
  }
  requestNotification(engine, Notification::tabsChanged);
  repaintView(engine);
  if (engine.editor.options.wraps) send(engine.window, msg::reformat);
}

void setTextWidthInUnits(Engine& engine, int width) { setTextWidth(engine, pageOf(engine).xFromUnits(asPageLength(width))); }

void setTextWidthInPixels(Engine& engine, int width) {
  const PageSetup& page = pageOf(engine);
  setTextWidth(engine, page.xFromDevice(page.printer.toPrinterX(asPageLength(width))));
}

void setTextHeight(Engine& engine, int height) { pageOf(engine).height = pageOf(engine).yFromUnits(asPageLength(height)); }
void setLeftMargin(Engine& engine, int margin) { pageOf(engine).left = pageOf(engine).xFromUnits(asPageLength(margin)); }
void setTopMargin(Engine& engine, int margin) { pageOf(engine).top = pageOf(engine).yFromUnits(asPageLength(margin)); }

// A height of 0 leaves the height as it is.
void setTextArea(Engine& engine, int width, int height) {
  if (height > 0) setTextHeight(engine, height);
  engine.editor.modified = true;
  setTextWidthInUnits(engine, width);
}

void setLeftTopMargins(Engine& engine, Pair margins) {
  setLeftMargin(engine, margins.x);
  setTopMargin(engine, margins.y);
  engine.editor.modified = true;
}

// A text area that reaches beyond the sheet has a negative margin, which travels in 16 bits like any other.
int extentWithin(int room, int margin) { return room - (margin > room ? std::int16_t(margin) : margin); }

// Lines that are as wide as the window stay so.
void setRightBottomMargins(Engine& engine, Pair margins) {
  PageSetup& page = pageOf(engine);
  const Pair paper = paperSizeOf(page);
  const int width = asPageLength(extentWithin(paper.x - page.left.units, margins.x));
  const int height = extentWithin(paper.y - page.top.units, margins.y);
  if (!page.ownWidth || width == 0) return setTextArea(engine, width, height);

  if (height > 0) setTextHeight(engine, height);
  changeWidth(engine, [&](PageSetup& changed) { changed.changeDocumentWidth(changed.xFromUnits(width)); });
  engine.editor.modified = true;
  engine.editor.refit();
  requestNotification(engine, Notification::tabsChanged);
}

void setUnits(Engine& engine, int unitsPerInch) {
  if (unitsPerInch != asPageLength(unitsPerInch) || unitsPerInch == 0 || unitsPerInch == pageOf(engine).unitsPerInch) return;

  setDocumentUnits(engine.editor, unitsPerInch);
  requestNotification(engine, Notification::tabsChanged);
}

void setDefaultTab(Engine& engine, int distance) {
  PageSetup& page = pageOf(engine);
  page.defaultTab = page.xFromUnits(distance > 0 ? asPageLength(distance) : standardTabDistance);
  page.defaultTab.device = std::max(page.defaultTab.device, 1);
  engine.editor.refit();
  notify(engine, Notification::documentLoaded);
}

bool copyInfo(Engine& engine, DocumentInfo* info) {
  if (info) *info = engine.editor.document.tables.info;
  return info != nullptr;
}

bool setInfo(Engine& engine, const DocumentInfo* info) {
  if (info) std::copy_n(info->items.begin(), DocumentInfo::created, engine.editor.document.tables.info.items.begin());
  return info != nullptr;
}

const MessageTable documentMessages{
    on(msg::leftTopMargins, Guard::none, Reach::own,
       [](Engine& engine) {
         return Pair{pageOf(engine).left.units, pageOf(engine).top.units};
       }),
    on(msg::textArea, Guard::none, Reach::own,
       [](Engine& engine) {
         return Pair{pageOf(engine).width.units, pageOf(engine).height.units};
       }),
    on(msg::textWidth, Guard::none, Reach::own, [](Engine& engine) { return pageOf(engine).width.units; }),
    on(msg::setLeftTopMargins, Guard::notEditingField, Reach::allPanes, setLeftTopMargins),
    on(msg::setRightBottomMargins, Guard::notEditingField, Reach::allPanes, setRightBottomMargins),
    on(msg::setLeftMargin, Guard::notEditingField, Reach::allPanes, setLeftMargin),
    on(msg::setTopMargin, Guard::notEditingField, Reach::allPanes, setTopMargin),
    on(msg::setTextWidth, Guard::notEditingField, Reach::allPanes, setTextWidthInUnits),
    on(msg::setTextWidthInPixels, Guard::notEditingField, Reach::allPanes, setTextWidthInPixels),
    on(msg::setTextHeight, Guard::notEditingField, Reach::allPanes, setTextHeight),
    on(msg::setTextArea, Guard::notEditingField, Reach::allPanes,
       [](Engine& engine, SignedPair size) { setTextArea(engine, std::uint16_t(size.x), std::uint16_t(size.y)); }),

    on(msg::units, Guard::none, Reach::own, [](Engine& engine) { return pageOf(engine).unitsPerInch; }),
    on(msg::setUnits, Guard::none, Reach::allPanes, setUnits),
    on(msg::defaultTab, Guard::none, Reach::own, [](Engine& engine) { return pageOf(engine).defaultTab.units; }),
    on(msg::setDefaultTab, Guard::notEditingField, Reach::allPanes, setDefaultTab),
    on(msg::info, Guard::none, Reach::own, copyInfo),
    on(msg::setInfo, Guard::none, Reach::own, setInfo),
};

}  // namespace
}  // namespace richtext
