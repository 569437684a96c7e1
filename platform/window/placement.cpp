// The position and size of windows and of their frames, and whether windows are visible and enabled.
#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/draw/device.h"
#include "platform/window/display.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

constexpr int borderThickness = 1;

// The window manager draws the frame of a top-level window with a caption, outside the window's bounds.
int borderWidth(const WindowState& state) {
  const bool hasSystemFrame = state.isTopLevel && (state.frameStyle & WS_CAPTION) == WS_CAPTION;
  return state.frameStyle & WS_BORDER && !hasSystemFrame ? borderThickness : 0;
}

// Returns the top left corner of the client area, in the same coordinates as the window's bounds.
Point clientOrigin(const WindowState& state) {
  const Rect client = clientArea(state);
  return {state.bounds.left + client.left, state.bounds.top + client.top};
}

bool haveSameOrigin(const Rect& a, const Rect& b) { return a.left == b.left && a.top == b.top; }
bool haveSameSize(const Rect& a, const Rect& b) { return a.width() == b.width() && a.height() == b.height(); }

// Invalidates what a change of bounds or frame has uncovered, in the window and in its parent.
void invalidateAfterBoundsChange(Window window, const WindowState& state, const Rect& oldBounds, const Rect& oldClient) {
  if (!state.isTopLevel) {
    Region vacated(oldBounds);
    vacated -= state.bounds;
    expose(state.parent, vacated);
  }

  // Pixels are never moved, so a client area that now lies elsewhere on the surface is painted anew.
  const Rect client = clientArea(state);
  const bool movedInParent = !state.isTopLevel && !haveSameOrigin(oldBounds, state.bounds);
  if (movedInParent || client.left != oldClient.left) return exposeAll(window);

  const unsigned classStyle = state.windowClass->style;
  const bool redrawsForWidth = classStyle & CS_HREDRAW && client.width() != oldClient.width();
  const bool redrawsForHeight = classStyle & CS_VREDRAW && client.height() != oldClient.height();
  if (redrawsForWidth || redrawsForHeight) window.invalidateRect();

  Region added(window.getClientRect());
  added -= Rect{0, 0, oldClient.width(), oldClient.height()};
  expose(window, added);
  drawFrame(window);
}

// Sends WM_SHOWWINDOW and then shows or hides the window. Returns false if the handler did that itself or destroyed the window.
bool changeVisibility(Window window, bool show) {
  window.sendMessage(WM_SHOWWINDOW, show);
  WindowState* state = findState(window);
  if (!state || bool(state->style & WS_VISIBLE) == show) return false;

  if (show) {
    state->style |= WS_VISIBLE;
    if (state->isTopLevel) bringToFront(window);
    exposeAll(window);
  } else {
    state->style &= ~WS_VISIBLE;
    state->surface.reset();
    if (!state->isTopLevel) expose(state->parent, state->bounds);
  }

  if (state->isTopLevel) notifyDisplay(window);
  if (!show) yieldFocus(window);
  return true;
}

}  // namespace

Rect clientArea(const WindowState& state) {
  const int border = borderWidth(state);
  Rect area = Rect{0, 0, state.bounds.width(), state.bounds.height()}.inflateRect(-border, -border);
  if (state.frameStyle & WS_HSCROLL) area.bottom -= scrollBarThickness;
  if (state.frameStyle & WS_VSCROLL) {
    if (state.exStyle & WS_EX_LEFTSCROLLBAR) {
      area.left += scrollBarThickness;
    } else {
      area.right -= scrollBarThickness;
    }
  }
  return {area.left, area.top, std::max(area.left, area.right), std::max(area.top, area.bottom)};
}

Rect scrollBarArea(const WindowState& state, int bar) {
  const Rect client = clientArea(state);
  if (bar == SB_CTL) return client;
  if (!(state.frameStyle & (bar == SB_VERT ? WS_VSCROLL : WS_HSCROLL))) return {};
  if (bar == SB_HORZ) return {client.left, client.bottom, client.right, client.bottom + scrollBarThickness};

  const int left = state.exStyle & WS_EX_LEFTSCROLLBAR ? client.left - scrollBarThickness : client.right;
  return {left, client.top, left + scrollBarThickness, client.bottom};
}

Point screenToWindow(Window window, Point screen) {
  const Rect onScreen = window.getWindowRect();
  return {screen.x - onScreen.left, screen.y - onScreen.top};
}

void notifyMoved(Window window) {
  const WindowState* state = findState(window);
  if (!state) return;
  const Point origin = clientOrigin(*state);
  window.sendMessage(WM_MOVE, 0, makeParam(origin.x, origin.y));
}

void notifyResized(Window window) {
  const Rect client = window.getClientRect();
  window.sendMessage(WM_SIZE, SIZE_RESTORED, makeParam(client.width(), client.height()));
}

void setBounds(Window window, const Rect& bounds, unsigned frameStyle, Repaint repaint) {
  WindowState* state = findState(window);
  if (!state || (bounds == state->bounds && frameStyle == state->frameStyle)) return;

  const Rect oldBounds = state->bounds;
  const Rect oldClient = clientArea(*state);
  state->bounds = bounds;
  state->frameStyle = frameStyle;
  if (WindowState* parent = enclosingState(*state)) {
    parent->childPlaces.remove(window.id(), oldBounds);
    parent->childPlaces.add(window.id(), bounds);
  }
  const bool moved = !haveSameOrigin(oldBounds, state->bounds);
  const bool clientResized = !haveSameSize(oldClient, clientArea(*state));

  if (!haveSameSize(oldBounds, state->bounds)) resizeSurface(*state);
  if (repaint == Repaint::yes && window.isWindowVisible()) invalidateAfterBoundsChange(window, *state, oldBounds, oldClient);

  if (state->isTopLevel) {
    notifyDisplay(window);
  } else if (moved) {
    // If the caret is in this window, it has moved along.
    notifyDisplayOfCaret();
  }

  if (moved) notifyMoved(window);
  if (clientResized) notifyResized(window);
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
  const Point parentOrigin = state->isTopLevel ? Point() : state->parent.clientToScreen({});
  return state->bounds.offsetRect(parentOrigin.x, parentOrigin.y);
}

Point Window::clientToScreen(Point point) const {
  for (const WindowState* state = findState(*this); state; state = enclosingState(*state)) {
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

  const Point origin = flags & SWP_NOMOVE ? Point{state->bounds.left, state->bounds.top} : Point{x, y};
  const Size size =
      flags & SWP_NOSIZE ? Size{state->bounds.width(), state->bounds.height()} : Size{std::max(0, width), std::max(0, height)};
  const Rect bounds{origin.x, origin.y, origin.x + size.cx, origin.y + size.cy};
  const unsigned frameStyle = flags & SWP_FRAMECHANGED ? state->style : state->frameStyle;
  setBounds(*this, bounds, frameStyle, flags & SWP_NOREDRAW ? Repaint::no : Repaint::yes);

  if (flags & SWP_SHOWWINDOW) showWindow(flags & SWP_NOACTIVATE ? SW_SHOWNOACTIVATE : SW_SHOW);
}

bool Window::showWindow(int command) const {
  WindowState* state = findState(*this);
  if (!state) return false;

  const bool wasVisible = state->style & WS_VISIBLE;
  const bool show = command != SW_HIDE;
  if (show && state->lifecycle != Lifecycle::alive) return wasVisible;

  // Showing a window also ends a suspension by WM_SETREDRAW.
  if (show) state->redrawEnabled = true;
  if (show != wasVisible && !changeVisibility(*this, show)) return wasVisible;

  if (show && command != SW_SHOWNOACTIVATE && topLevelOf(*this) == *this) activateWindow(*this, WA_ACTIVE);
  return wasVisible;
}

bool Window::isWindowVisible() const {
  for (const WindowState* state = findState(*this); state && state->style & WS_VISIBLE; state = enclosingState(*state)) {
    if (state->isTopLevel) return true;
  }
  return false;
}

bool Window::enableWindow(bool enable) const {
  if (!isWindow()) return false;
  const bool wasDisabled = !isWindowEnabled();
  if (enable == isWindowEnabled()) return wasDisabled;

  if (!enable) {
    sendMessage(WM_CANCELMODE);
    yieldFocus(*this);
  }
  if (WindowState* state = findState(*this)) state->style = enable ? state->style & ~WS_DISABLED : state->style | WS_DISABLED;

  // The scroll bars of a disabled window are gray.
  drawFrame(*this);
  sendMessage(WM_ENABLE, enable);
  return wasDisabled;
}

bool Window::isWindowEnabled() const {
  const WindowState* state = findState(*this);
  return state && !(state->style & WS_DISABLED);
}

int getSystemMetrics(int index) {
  constexpr int captionButtonSize = 18;
  constexpr int sizingFrameThickness = 4;
  switch (index) {
    case SM_CXSCREEN:
      return screenDevice().horzRes;
    case SM_CYSCREEN:
      return screenDevice().vertRes;
    case SM_CXVSCROLL:
    case SM_CYVSCROLL:
    case SM_CXHSCROLL:
    case SM_CYHSCROLL:
    case SM_CXHTHUMB:
    case SM_CYVTHUMB:
      return scrollBarThickness;
    case SM_CXBORDER:
    case SM_CYBORDER:
      return borderThickness;
    case SM_CXSIZE:
    case SM_CYSIZE:
      return captionButtonSize;
    case SM_CXFRAME:
    case SM_CYFRAME:
      return sizingFrameThickness;
    default:
      return 0;
  }
}

Rect monitorAt(const Rect& area) {
  const std::vector<Rect> monitors = currentDisplay() ? currentDisplay()->monitors() : std::vector<Rect>();
  if (monitors.empty()) return {0, 0, getSystemMetrics(SM_CXSCREEN), getSystemMetrics(SM_CYSCREEN)};

  const Point middle{(area.left + area.right) / 2, (area.top + area.bottom) / 2};
  const auto distance = [&](const Rect& monitor) {
    return std::hypot(middle.x - std::clamp(middle.x, monitor.left, monitor.right),
                      middle.y - std::clamp(middle.y, monitor.top, monitor.bottom));
  };
  return std::ranges::min(monitors, {}, distance);
}

}  // namespace platform
