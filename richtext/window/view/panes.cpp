#include "richtext/window/view/panes.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

#include "richtext/widgets/splitbox.h"
#include "richtext/window/editing/clipboardview.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/lifecycle.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/overlay.h"
#include "richtext/window/view/settle.h"

namespace richtext {
namespace {

using namespace platform;

constexpr unsigned frameStyles = WS_BORDER | WS_VSCROLL | WS_HSCROLL;

// The split box lies between the panes, which would paint over it if they overlapped.
constexpr int splitBoxHeight = 5;
constexpr int minFooterHeight = 4;

struct SplitState {
  std::optional<int> headerHeight{};
  bool footerWasActive = false;
  Param removedFrame = 0;
};

SplitState& splitStateOf(Engine& host) { return host.state.get<SplitState>(); }

bool isPaneId(Param id) { return id == headerPaneId || id == footerPaneId; }

void copySettings(const Engine& host, Engine& pane) {
  Editor& editor = pane.editor;
  editor.options = host.editor.options;
  editor.document.tables.page = host.editor.document.tables.page;
  editor.document.fields = host.editor.document.fields;
  editor.refit();
  send(pane.window, msg::setOrigin, false, {host.view.origin.x, host.view.origin.y});
}

// The parent's ruler follows the horizontal position of the window in which the user works.
void reportOtherScrollX(Engine& host, int from, int to) {
  if (from == to) return;

  detailsOf(host).horizontal = {.band = {0, host.view.size.cx}, .shift = from - to};
  withoutRoute(host, [&] { notify(host, Notification::scrolledX); });
}

int activeScrollX(const Engine& host) { return routedPane(host) ? send(routedPane(host), msg::scrollX) : host.view.left; }

// Each step may notify the parent, which may begin or end the split in turn, so each looks at the state anew.
void showOrHidePanes(Engine& host) {
  for (const Window child : {host.panes.header, host.panes.footer, host.window.getDlgItem(splitterId)})
    child.showWindow(host.isSplit ? SW_SHOW : SW_HIDE);
}

void beginSplit(Engine& host) {
  if (!std::exchange(host.isSplit, true)) {
    updateWindowFrame(host);
    arrangePanes(host);
    showOrHidePanes(host);
  }
  if (host.isSplit) lastActivePane(host).setFocus();
}

bool setSplit(Engine& host, bool splits) {
  if (!host.hasStyle(hasPanes)) return false;

  closePreview(host);
  if (!endFieldEdit(host) || host.preview) return false;

  splits ? beginSplit(host) : endSplit(host);
  return true;
}

void activatePane(Engine& host, Pane pane, Window window) {
  if (host.route != pane) reportOtherScrollX(host, activeScrollX(host), send(window, msg::scrollX));
  if (!host.isSplit) return;

  host.route = pane;
  splitStateOf(host).footerWasActive = pane == Pane::footer;
  send(window, msg::notifyTabs);
}

// Returns whether the host passes this notification of a pane on to its own parent. Those of printing and of setting up a document stay
// behind.
bool isForwarded(Notification notification) {
  using enum Notification;
  constexpr Notification notForwarded[] = {printingHeader, printingFooter, rangeDeleted,  mayDeleteRange, printLine,
                                           attachedText,   documentSetUp,  headingPage,   timer,          headingBreaks,
                                           caretSettled,   paginated,      objectResized, pageResets,     atEnd};
  return std::ranges::find(notForwarded, notification) == std::end(notForwarded);
}

// `idAndCode` is the wParam of WM_COMMAND.
Param handleChildCommand(Engine& host, Pair idAndCode, Window child) {
  const auto [id, code] = idAndCode;
  if (id == clipboardViewId) return relayClipboardViewNotification(host, Notification(code));
  if (id == converterId) return send(host.window, msg::importReport, code);
  if (!host.isSplit) return 0;

  if (id == splitterId && code == splitBoxMoved) {
    const int lowest = std::max(host.window.getClientRect().height() - minFooterHeight, 1);
    splitStateOf(host).headerHeight = std::clamp(int(child.sendMessage(SPM_GETPOSITION)), 1, lowest);
    arrangePanes(host);
  }
  if (!isPaneId(id) || !isForwarded(Notification(code))) return 0;

  if (Notification(code) == Notification::focusGained) activatePane(host, id == headerPaneId ? Pane::header : Pane::footer, child);
  const int hostId = int(host.window.getWindowLong(GWL_ID));
  return host.window.getParent().sendMessage(WM_COMMAND, makeParam(hostId, code), host.window.id());
}

// The panes have the background that the host's parent chooses for the host. The overlay has that of the fields.
Handler askParentForColors(unsigned message) {
  return on(Request<Param, Param, Window>{message}, Guard::none, Reach::own, [message](Engine& host, Param dc, Window child) -> Param {
    const Param id = child.getWindowLong(GWL_ID);
    if (id == overlayId) return overlayBrush(host, unpack<Dc*>(dc));
    return isPaneId(id) ? host.window.getParent().sendMessage(message, dc, child.id()) : 0;
  });
}

Panes* copyPanes(Engine& host, Panes* panes) {
  if (panes) *panes = host.hasStyle(hasPanes) ? host.panes : Panes{};
  return panes;
}

void repaintPanes(Engine& host) {
  host.panes.header.invalidateRect();
  host.panes.footer.invalidateRect();
}

const MessageTable paneMessages{
    on(msg::split, Guard::none, Reach::own, setSplit),
    on(msg::isSplit, Guard::none, Reach::own,
       [](Engine& host) { return host.isSplit || host.route == Pane::header || host.route == Pane::footer; }),
    on(msg::routeTo, Guard::none, Reach::own, [](Engine& host, Pane pane) { return std::exchange(host.route, Pane(int(pane) & 3)); }),
    on(msg::route, Guard::none, Reach::own, [](Engine& host) { return host.route; }),
    on(msg::panes, Guard::none, Reach::own, copyPanes),
    on(msg::repaintPanes, Guard::none, Reach::own, repaintPanes),
    on(Request<Param, Pair, Window>{WM_COMMAND}, Guard::none, Reach::own, handleChildCommand),
    askParentForColors(WM_CTLCOLOREDIT),
    askParentForColors(WM_CTLCOLORMSGBOX),
};

}  // namespace

void createPanes(Engine& host) {
  const unsigned inherited = host.style & (frameStyles | notifiesInput | keepsUndo | startsBlack);
  const auto createPane = [&](ChildId id) {
    return createWindow({.className = engineClass, .style = WS_CHILD | WS_CLIPSIBLINGS | inherited, .parent = host.window, .id = id});
  };
  host.panes.header = createPane(headerPaneId);
  host.panes.footer = createPane(footerPaneId);
  createWindow({.className = splitBoxClass, .style = WS_CHILD | WS_BORDER, .parent = host.window, .id = splitterId});
}

void createHiddenPanes(Engine& host) {
  if (host.panes.header) return;

  createPanes(host);
  resetPanes(host);
}

void endSplit(Engine& host) {
  if (!std::exchange(host.isSplit, false)) return;

  const int paneScrollX = activeScrollX(host);
  splitStateOf(host).footerWasActive = host.route == Pane::footer;
  host.route = Pane::body;
  showOrHidePanes(host);
  updateWindowFrame(host);
  repaintView(host);
  host.window.setFocus();

  reportOtherScrollX(host, paneScrollX, host.view.left);
  for (const Notification changed : {Notification::tabsChanged, Notification::faceChanged, Notification::formatChanged})
    mention(host, changed);
}

void resetPanes(Engine& host) {
  endSplit(host);
  host.route = Pane::body;
  splitStateOf(host).headerHeight.reset();
  splitStateOf(host).footerWasActive = false;

  for (const Window window : {host.panes.header, host.panes.footer}) {
    const std::shared_ptr<Engine> pane = engineOf(window);
    if (!pane) continue;

    runAndSettle(*pane, [&] {
      if (pane->editsField) send(window, msg::keyDown, VK_ESCAPE);
      pane->editor.reset(newDocument(pane->editor.options, newTables(host.editor.document.tables.page.printer)));
      setUpDocument(*pane);
      copySettings(host, *pane);
      return 0;
    });
  }
}

void arrangePanes(Engine& host) {
  const Rect client = host.window.getClientRect();
  std::optional<int>& chosen = splitStateOf(host).headerHeight;
  if (!chosen || *chosen <= 0 || *chosen > client.height() - minFooterHeight) chosen = client.height() / 2;

  // The split line, which the user drags, is the second row of the box.
  const int headerHeight = *chosen - 1;
  const int footerTop = headerHeight + splitBoxHeight;
  constexpr unsigned flags = SWP_NOZORDER | SWP_NOACTIVATE;
  host.panes.header.setWindowPos(0, 0, client.width(), headerHeight, flags);
  host.window.getDlgItem(splitterId).setWindowPos(0, headerHeight, client.width(), splitBoxHeight, flags);
  host.panes.footer.setWindowPos(0, footerTop, client.width(), client.height() - footerTop, flags);
}

Window routedPane(const Engine& host) {
  if (!host.hasStyle(hasPanes)) return {};
  return host.route == Pane::header ? host.panes.header : host.route == Pane::footer ? host.panes.footer : Window();
}

void withoutRoute(Engine& host, const std::function<void()>& function) {
  const bool wasSplit = host.isSplit;
  const Pane route = std::exchange(host.route, Pane::body);
  function();
  if (host.isSplit == wasSplit) host.route = route;
}

int visibleWidth(const Engine& engine) {
  const std::shared_ptr<Engine> host = engineOf(fieldOwnerOf(engine));
  const std::shared_ptr<Engine> shown = host && host->isSplit ? engineOf(host->panes.header) : host;
  const Viewport& view = shown ? shown->view : engine.view;
  return std::max(view.size.cx - view.origin.x, 0);
}

Window lastActivePane(Engine& host) { return splitStateOf(host).footerWasActive ? host.panes.footer : host.panes.header; }

Window fieldOwnerOf(const Engine& engine) {
  return isPaneId(engine.window.getWindowLong(GWL_ID)) ? engine.window.getParent() : engine.window;
}

void updateWindowFrame(Engine& engine) {
  Param& removed = splitStateOf(engine).removedFrame;
  const Param fullStyle = engine.window.getWindowLong(GWL_STYLE) | removed;
  removed = engine.isSplit || engine.preview ? fullStyle & frameStyles : 0;
  engine.window.setWindowLong(GWL_STYLE, fullStyle & ~removed);
  engine.window.setWindowPos(0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_FRAMECHANGED);
}

}  // namespace richtext
