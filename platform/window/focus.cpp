// The keyboard focus, the active top-level window, and the stacking order of top-level windows.
#include <utility>

#include "platform/window/input.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

Window focusedWindow;
Window activeWindow;

// A hidden window can have the focus. A window that is disabled or being destroyed cannot, and neither can its descendants.
bool canHaveFocus(Window window) {
  for (const WindowState* state = findState(window); state; state = enclosingState(*state)) {
    if (state->lifecycle != Lifecycle::alive || state->style & WS_DISABLED) return false;
    if (state->isTopLevel) return true;
  }
  return false;
}

void changeFocus(Window newFocus) {
  if (newFocus == focusedWindow) return;
  const Window oldFocus = std::exchange(focusedWindow, newFocus);
  if (WindowState* topLevel = findState(topLevelOf(newFocus))) topLevel->lastFocus = newFocus;

  // The handler of WM_KILLFOCUS may move the focus elsewhere.
  oldFocus.sendMessage(WM_KILLFOCUS, newFocus.id());
  if (focusedWindow == newFocus) newFocus.sendMessage(WM_SETFOCUS, oldFocus.id());
}

// Sends the WM_ACTIVATE messages. Returns false if one of their handlers activated another window instead.
bool changeActiveWindow(Window topLevel, int reason) {
  if (topLevel == activeWindow) return true;
  const Window previous = std::exchange(activeWindow, topLevel);
  bringToFront(topLevel);

  previous.sendMessage(WM_ACTIVATE, WA_INACTIVE, topLevel.id());
  if (activeWindow == topLevel) topLevel.sendMessage(WM_ACTIVATE, reason, previous.id());
  return activeWindow == topLevel;
}

// Chooses the window that is to have the focus after `topLevel` was activated.
Window focusAfterActivation(Window topLevel, Window requested) {
  if (canHaveFocus(requested)) return requested;
  if (isWithin(focusedWindow, topLevel)) return focusedWindow;

  const WindowState* state = findState(topLevel);
  if (state && canHaveFocus(state->lastFocus)) return state->lastFocus;
  return canHaveFocus(topLevel) ? topLevel : Window();
}

}  // namespace

void activateWindow(Window topLevel, int reason, Window focus) {
  // A top-level window is usually disabled because of a modal window, and then the user is led to that window instead.
  if (topLevel && !canHaveFocus(topLevel)) {
    topLevel = innermostModal();
    focus = {};
    if (!canHaveFocus(topLevel)) return;
  }
  if (changeActiveWindow(topLevel, reason)) changeFocus(focusAfterActivation(topLevel, focus));
}

void yieldFocus(Window window) {
  const WindowState* state = findState(window);
  const bool containsFocus = isWithin(focusedWindow, window);
  if (!state || !(containsFocus || window == activeWindow)) return;
  if (!state->isTopLevel) return changeFocus(canHaveFocus(state->parent) ? state->parent : Window());

  // A top-level window that is merely being disabled stays active. The focus may already be in a dialog that is about to be shown.
  const bool staysOnScreen = state->style & WS_VISIBLE && state->lifecycle == Lifecycle::alive;
  if (staysOnScreen) {
    if (containsFocus) changeFocus({});
    return;
  }

  // The owner takes over from an active window that disappears. A hidden window cannot be active, but it can take the focus.
  const Window successor = window == activeWindow ? topLevelOf(state->parent) : activeWindow;
  if (canHaveFocus(successor) && successor.isWindowVisible()) return activateWindow(successor, WA_ACTIVE);
  activateWindow({}, WA_ACTIVE);
  successor.setFocus();
}

void bringToFront(Window topLevel) {
  static unsigned frontZOrder = 0;
  WindowState* state = findState(topLevel);
  if (!state) return;

  state->zOrder = ++frontZOrder;
  for (const Param popup : state->popups) bringToFront(Window(popup));
}

void dropFocus(Window destroyed) {
  if (focusedWindow == destroyed) focusedWindow = {};
  if (activeWindow == destroyed) activeWindow = {};
}

Window getFocus() { return focusedWindow; }

Window getActiveWindow() { return activeWindow; }

void Window::setFocus() const {
  if (*this == focusedWindow || !canHaveFocus(*this)) return;

  const Window topLevel = topLevelOf(*this);
  if (topLevel != activeWindow && topLevel.isWindowVisible()) {
    activateWindow(topLevel, WA_ACTIVE, *this);
    if (currentDisplay() && activeWindow == topLevel) currentDisplay()->keyboardMoved(topLevel);
  } else {
    changeFocus(*this);
  }
}

}  // namespace platform
