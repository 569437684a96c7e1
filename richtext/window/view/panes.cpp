#include "richtext/window/view/panes.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

#include "richtext/widgets/splitbox.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"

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

}  // namespace

bool isPaneId(Param id) { return id == headerPaneId || id == footerPaneId; }

void createPanes(Engine& host) {
  const unsigned inherited = host.style & (frameStyles | notifiesInput | keepsUndo | startsBlack);
  const auto createPane = [&](ChildId id) {
    return createWindow({.className = engineClass, .style = WS_CHILD | WS_CLIPSIBLINGS | inherited, .parent = host.window, .id = id});
  };
  host.panes.header = createPane(headerPaneId);
  host.panes.footer = createPane(footerPaneId);
  createWindow({.className = splitBoxClass, .style = WS_CHILD | WS_BORDER, .parent = host.window, .id = splitterId});
}

void beginSplit(Engine& host) {
  if (!std::exchange(host.isSplit, true)) {
    updateWindowFrame(host);
    arrangePanes(host);
    showOrHidePanes(host);
  }
  if (host.isSplit) lastActivePane(host).setFocus();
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
    requestNotification(host, changed);
}

void resetSplit(Engine& host) {
  endSplit(host);
  host.route = Pane::body;
  splitStateOf(host).headerHeight.reset();
  splitStateOf(host).footerWasActive = false;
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

void followSplitBox(Engine& host, Window splitBox) {
  const int lowest = std::max(host.window.getClientRect().height() - minFooterHeight, 1);
  splitStateOf(host).headerHeight = std::clamp(int(splitBox.sendMessage(SPM_GETPOSITION)), 1, lowest);
  arrangePanes(host);
}

void activatePane(Engine& host, Pane pane, Window window) {
  if (host.route != pane) reportOtherScrollX(host, activeScrollX(host), send(window, msg::scrollX));
  if (!host.isSplit) return;

  host.route = pane;
  splitStateOf(host).footerWasActive = pane == Pane::footer;
  send(window, msg::notifyTabs);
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
