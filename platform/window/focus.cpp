// Which window has the focus, and which top-level window is in use.
#include "platform/window/input.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

Window focused, active;

bool canHaveFocus(Window window) {
  for (const WindowState* state = findState(window); state; state = findState(state->parent)) {
    if (state->lifecycle != Lifecycle::alive || state->style & WS_DISABLED) return false;
    if (state->isTopLevel) return true;
  }
  return false;
}

void changeFocus(Window to) {
  if (to == focused) return;
  const Window from = std::exchange(focused, to);
  if (WindowState* topLevel = findState(topLevelOf(to))) topLevel->lastFocus = to;
  from.sendMessage(WM_KILLFOCUS, to.id());
  if (focused == to) to.sendMessage(WM_SETFOCUS, from.id());
}

}  // namespace

void activateWindow(Window topLevel, int how, Window focus) {
  if (topLevel && !canHaveFocus(topLevel)) {  // a modal window stands before it
    topLevel = innermostModal();
    if (!canHaveFocus(topLevel)) return;
    focus = {};
  }
  if (const Window before = active; before != topLevel) {
    active = topLevel;
    bringToFront(topLevel);
    before.sendMessage(WM_ACTIVATE, WA_INACTIVE, topLevel.id());
    if (active == topLevel) topLevel.sendMessage(WM_ACTIVATE, how, before.id());
    if (active != topLevel) return;
  }
  if (canHaveFocus(focus)) return changeFocus(focus);
  if (topLevel && isInside(focused, topLevel)) return;
  const WindowState* state = findState(topLevel);
  if (state && canHaveFocus(state->lastFocus)) return changeFocus(state->lastFocus);
  changeFocus(canHaveFocus(topLevel) ? topLevel : Window());
}

void yieldFocus(Window window) {
  const WindowState* state = findState(window);
  if (!state || !(isInside(focused, window) || active == window)) return;
  if (!state->isTopLevel) {
    const Window parent = state->parent;
    return changeFocus(canHaveFocus(parent) ? parent : Window());
  }
  // A disabled window stays in use until another one is; only a hidden one hands that on.
  if (state->style & WS_VISIBLE && state->lifecycle == Lifecycle::alive) {
    if (isInside(focused, window)) changeFocus({});  // and not a dialog's that is still to be shown
    return;
  }
  const Window next = active == window ? topLevelOf(state->parent) : active;
  if (canHaveFocus(next) && next.isWindowVisible()) return activateWindow(next, WA_ACTIVE);
  activateWindow({}, WA_ACTIVE);
  next.setFocus();
}

void bringToFront(Window topLevel) {
  static unsigned highest = 0;
  WindowState* state = findState(topLevel);
  if (!state) return;
  state->zOrder = ++highest;
  for (const Param popup : state->popups) bringToFront(Window(popup));
}

void forgetFocus(Window window) {
  if (focused == window) focused = {};
  if (active == window) active = {};
}

Window getFocus() { return focused; }
Window getActiveWindow() { return active; }

void Window::setFocus() const {
  if (*this == focused || !canHaveFocus(*this)) return;
  const Window topLevel = topLevelOf(*this);
  if (topLevel != active && topLevel.isWindowVisible()) return activateWindow(topLevel, WA_ACTIVE, *this);
  changeFocus(*this);
}

}  // namespace platform
