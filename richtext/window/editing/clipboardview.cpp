#include "richtext/window/editing/clipboardview.h"

#include <algorithm>

#include "platform/window/clipboard.h"
#include "richtext/window/editing/blocktransfer.h"
#include "richtext/window/messagetable.h"

namespace richtext {
namespace {

using namespace platform;

struct ClipboardView {
  Window viewer{};
};

// The hidden window is a child of the engine window, so that its notifications arrive there and it goes when that window does.
Window hiddenViewOf(const Engine& engine) { return engine.window.getDlgItem(clipboardViewId); }

Window openHiddenView(Engine& engine, Window viewer, const Rect& area) {
  engine.state.get<ClipboardView>().viewer = viewer;
  if (const Window existing = hiddenViewOf(engine)) return existing;

  const Window view = createWindow({.className = engineClass,
                                    .style = WS_CHILD,
                                    .width = area.width(),
                                    .height = area.height(),
                                    .parent = engine.window,
                                    .id = clipboardViewId});
  send(view, msg::scrollsWithoutCaret.set, true);
  send(view, msg::reportsScrollY, true);
  send(view, msg::reportsScrollX, true);
  refreshClipboardView(engine);
  return view;
}

void sizeForViewer(Engine& engine, Window viewer, const Rect* area) {
  if (!area || area->isRectEmpty()) return hiddenViewOf(engine).destroyWindow();
  openHiddenView(engine, viewer, *area).moveWindow(0, 0, area->width(), area->height());
}

void paintForViewer(Engine& engine, Window viewer, Paint* paint) {
  if (!paint) return;

  const Window view = openHiddenView(engine, viewer, viewer.getClientRect());
  send(view, msg::drawInto, &paint->dc);
  send(view, msg::paintFromTop, &paint->rect);
  send(view, msg::drawInto, nullptr);
}

Handler scrollForViewer(unsigned viewerMessage, unsigned scrollMessage) {
  return on(Request<void, Window, Param>{viewerMessage}, Guard::none, Reach::own,
            [scrollMessage](Engine& engine, Window viewer, Param request) {
              const Window view = openHiddenView(engine, viewer, viewer.getClientRect());
              Dc dc = viewer.getDc();
              send(view, msg::drawInto, &dc);
              view.sendMessage(scrollMessage, request);
              send(view, msg::drawInto, nullptr);
            });
}

// The terminating zero is written only if the buffer has room to spare.
void copyFormatName(Engine&, int size, char* buffer) {
  constexpr char name[] = "RichTextEdit";
  if (buffer) std::copy_n(name, std::clamp<int>(size, 0, sizeof name), buffer);
}

void emptyHiddenView(Engine& engine) { send(hiddenViewOf(engine), msg::newDocument); }

const MessageTable viewerMessages{
    on(Request<void, Window, const Rect*>{WM_SIZECLIPBOARD}, Guard::none, Reach::own, sizeForViewer),
    on(Request<void, Window, Paint*>{WM_PAINTCLIPBOARD}, Guard::none, Reach::own, paintForViewer),
    scrollForViewer(WM_VSCROLLCLIPBOARD, WM_VSCROLL),
    scrollForViewer(WM_HSCROLLCLIPBOARD, WM_HSCROLL),
    on(Request<void, int, char*>{WM_ASKCBFORMATNAME}, Guard::none, Reach::own, copyFormatName),
    on(Request<>{WM_DESTROYCLIPBOARD}, Guard::none, Reach::own, emptyHiddenView),
};

}  // namespace

void refreshClipboardView(Engine& engine) {
  emptyHiddenView(engine);
  const std::shared_ptr<Engine> view = engineOf(hiddenViewOf(engine));
  if (!view) return;

  view->editor.document.tables.page = engine.editor.document.tables.page;
  Blocks blocks = blocksOnClipboard();
  if (blocks.native.empty()) blocks.text = getClipboardData(CF_TEXT).value_or("");
  send(view->window, msg::insertBlocks, false, &blocks);
  send(view->window, msg::goToStart);
}

Param relayClipboardViewNotification(Engine& engine, Notification notification) {
  const Window viewer = engine.state.get<ClipboardView>().viewer;
  const Window view = hiddenViewOf(engine);
  switch (notification) {
    case Notification::askScrollX:
      return viewer.getScrollPos(SB_HORZ);
    case Notification::askScrollY:
      return viewer.getScrollPos(SB_VERT);
    case Notification::setScrollX:
      viewer.setScrollPos(SB_HORZ, send(view, msg::notifiedBandX).x);
      break;
    case Notification::setScrollY:
      viewer.setScrollPos(SB_VERT, send(view, msg::notifiedBandY).x);
      break;
    case Notification::rangeX:
      viewer.setScrollInfo(SB_HORZ, {.max = send(view, msg::notifiedRangeX)});
      break;
    case Notification::rangeY:
      viewer.setScrollInfo(SB_VERT, {.max = send(view, msg::notifiedRangeY)});
      break;
    default:
      break;
  }
  return 0;
}

}  // namespace richtext
