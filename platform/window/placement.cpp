// Where windows stand, whether they are seen and whether they listen.
#include "platform/draw/device.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

constexpr int barWidth = 16;

// A captioned window on the screen gets its frame from there.
int borderWidth(const WindowState& state) {
  if (!(state.frameStyle & WS_BORDER)) return 0;
  return state.isTopLevel && (state.frameStyle & WS_CAPTION) == WS_CAPTION ? 0 : 1;
}

// From the corner of the client area to that of the surroundings.
Point clientOrigin(const WindowState& state) {
  const Rect client = clientArea(state);
  return {state.bounds.left + client.left, state.bounds.top + client.top};
}

bool sameSize(const Rect& a, const Rect& b) { return a.width() == b.width() && a.height() == b.height(); }

// After a change of place or size: what has to be painted again, as far as the window had been painted.
void repaintPlaced(Window window, const WindowState& state, const Rect& placeBefore, const Rect& clientBefore) {
  const bool moved = placeBefore.left != state.bounds.left || placeBefore.top != state.bounds.top;
  const Rect client = clientArea(state);
  if (!state.isTopLevel) {
    Region left(placeBefore);
    left -= state.bounds;
    expose(state.parent, left);
  }
  if ((moved && !state.isTopLevel) || client.left != clientBefore.left) return exposeAll(window);

  const unsigned redraws = state.windowClass->style;
  if ((redraws & CS_HREDRAW && client.width() != clientBefore.width()) ||
      (redraws & CS_VREDRAW && client.height() != clientBefore.height())) {
    window.invalidateRect();
  }
  Region fresh(window.getClientRect());
  fresh -= Rect{0, 0, clientBefore.width(), clientBefore.height()};
  expose(window, fresh);
  drawFrame(window);
}

}  // namespace

Rect clientArea(const WindowState& state) {
  const int border = borderWidth(state);
  Rect area = Rect{0, 0, state.bounds.width(), state.bounds.height()}.inflateRect(-border, -border);
  if (state.frameStyle & WS_VSCROLL) (state.exStyle& WS_EX_LEFTSCROLLBAR ? area.left += barWidth : area.right -= barWidth);
  if (state.frameStyle & WS_HSCROLL) area.bottom -= barWidth;
  return {area.left, area.top, std::max(area.left, area.right), std::max(area.top, area.bottom)};
}

Rect scrollBarArea(const WindowState& state, int bar) {
  const Rect client = clientArea(state);
  if (bar == SB_CTL) return client;
  if (!(state.frameStyle & (bar == SB_VERT ? WS_VSCROLL : WS_HSCROLL))) return {};
  if (bar == SB_HORZ) return {client.left, client.bottom, client.right, client.bottom + barWidth};
  const int left = state.exStyle & WS_EX_LEFTSCROLLBAR ? client.left - barWidth : client.right;
  return {left, client.top, left + barWidth, client.bottom};
}

void notifyBounds(Window window, bool moved, bool sized) {
  if (const WindowState* state = findState(window); state && moved) {
    const Point origin = clientOrigin(*state);
    window.sendMessage(WM_MOVE, 0, makeParam(origin.x, origin.y));
  }
  if (findState(window) && sized) {
    const Rect client = window.getClientRect();
    window.sendMessage(WM_SIZE, SIZE_RESTORED, makeParam(client.right, client.bottom));
  }
}

void setBounds(Window window, const Rect& place, unsigned frame, bool repaint) {
  WindowState* state = findState(window);
  if (!state) return;
  const Rect placeBefore = state->bounds, clientBefore = clientArea(*state);
  const bool reframed = state->frameStyle != frame;
  state->bounds = place;
  state->frameStyle = frame;
  const Rect client = clientArea(*state);
  const bool moved = placeBefore.left != place.left || placeBefore.top != place.top;
  const bool resized = !sameSize(placeBefore, place);
  const bool clientResized = !sameSize(clientBefore, client);
  if (!moved && !resized && !reframed) return;

  if (resized) resizeSurface(*state);
  if (repaint && window.isWindowVisible()) repaintPlaced(window, *state, placeBefore, clientBefore);
  if (state->isTopLevel) notifyDisplay(window);
  if (moved && !state->isTopLevel) notifyDisplayOfCaret();  // it may stand in there
  notifyBounds(window, moved, clientResized);
}

Rect Window::getClientRect() const {
  const WindowState* state = findState(*this);
  if (!state) return {};
  const Rect client = clientArea(*state);
  return {0, 0, client.width(), client.height()};
}

Rect Window::getWindowRect() const {
  const WindowState* state = findState(*this);
  if (!state) return {};
  const Point around = state->isTopLevel ? Point() : state->parent.clientToScreen({});
  return state->bounds.offsetRect(around.x, around.y);
}

Point Window::clientToScreen(Point point) const {
  for (const WindowState* state = findState(*this); state; state = state->isTopLevel ? nullptr : findState(state->parent)) {
    const Point origin = clientOrigin(*state);
    point = {point.x + origin.x, point.y + origin.y};
  }
  return point;
}

Point Window::screenToClient(Point point) const {
  const Point origin = clientToScreen({});
  return {point.x - origin.x, point.y - origin.y};
}

void Window::moveWindow(int x, int y, int width, int height, bool repaint) const {
  setWindowPos(x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE | (repaint ? 0 : SWP_NOREDRAW));
}

void Window::setWindowPos(int x, int y, int width, int height, unsigned flags) const {
  const WindowState* state = findState(*this);
  if (!state) return;
  Rect place = state->bounds;
  if (!(flags & SWP_NOSIZE)) place = {place.left, place.top, place.left + std::max(0, width), place.top + std::max(0, height)};
  if (!(flags & SWP_NOMOVE)) place = place.offsetRect(x - place.left, y - place.top);
  setBounds(*this, place, flags & SWP_FRAMECHANGED ? state->style : state->frameStyle, !(flags & SWP_NOREDRAW));
  if (flags & SWP_SHOWWINDOW) showWindow(flags & SWP_NOACTIVATE ? SW_SHOWNOACTIVATE : SW_SHOW);
}

bool Window::showWindow(int how) const {
  WindowState* state = findState(*this);
  if (!state) return false;
  const bool before = state->style & WS_VISIBLE, show = how != SW_HIDE;
  if (show && state->lifecycle != Lifecycle::alive) return before;
  state->redrawEnabled |= show;
  if (before != show) {
    sendMessage(WM_SHOWWINDOW, show);
    if (!(state = findState(*this)) || bool(state->style & WS_VISIBLE) == show) return before;
    state->style ^= WS_VISIBLE;
    if (show) {
      if (state->isTopLevel) bringToFront(*this);
      exposeAll(*this);
    } else {
      state->surface.reset();
      if (!state->isTopLevel) expose(state->parent, state->bounds);
    }
    if (state->isTopLevel) notifyDisplay(*this);
    if (!show) yieldFocus(*this);
  }
  if (show && how != SW_SHOWNOACTIVATE && topLevelOf(*this) == *this) activateWindow(*this, WA_ACTIVE);
  return before;
}

bool Window::isWindowVisible() const {
  const WindowState* state = findState(*this);
  while (state && state->style & WS_VISIBLE && !state->isTopLevel) state = findState(state->parent);
  return state && state->style & WS_VISIBLE;
}

bool Window::enableWindow(bool on) const {
  const WindowState* state = findState(*this);
  if (!state) return false;
  const bool before = state->style & WS_DISABLED;
  if (before != on) return before;
  if (!on) {
    sendMessage(WM_CANCELMODE);
    yieldFocus(*this);
  }
  if (WindowState* still = findState(*this)) still->style = on ? still->style & ~WS_DISABLED : still->style | WS_DISABLED;
  sendMessage(WM_ENABLE, on);
  return before;
}

bool Window::isWindowEnabled() const {
  const WindowState* state = findState(*this);
  return state && !(state->style & WS_DISABLED);
}

int getSystemMetrics(int index) {
  static const std::map<int, int> metrics = {
      {SM_CXVSCROLL, barWidth}, {SM_CYHSCROLL, barWidth}, {SM_CXBORDER, 1},         {SM_CYBORDER, 1},
      {SM_CYVTHUMB, barWidth},  {SM_CXHTHUMB, barWidth},  {SM_CYVSCROLL, barWidth}, {SM_CXHSCROLL, barWidth},
      {SM_CXSIZE, 18},          {SM_CYSIZE, 18},          {SM_CXFRAME, 4},          {SM_CYFRAME, 4},
  };
  if (index == SM_CXSCREEN) return screenDevice().horzRes;
  if (index == SM_CYSCREEN) return screenDevice().vertRes;
  const auto found = metrics.find(index);
  return found == metrics.end() ? 0 : found->second;
}

}  // namespace platform
