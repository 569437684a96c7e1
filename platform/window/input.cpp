#include "platform/window/input.h"

#include "platform/window/windowstate.h"

namespace platform {
namespace {

constexpr int doubleClickReach = 2;

struct Key {
  bool down = false, on = false;
};
std::array<Key, 256> keys;
Point pointerPlace;
Window capture;

struct Press {
  Window window;
  int button = 0;
  Point at;
  unsigned time = 0;
} lastPress;

Key& keyOf(int key) { return keys[std::size_t(key) & 0xFF]; }

int heldKeys() {
  constexpr std::pair<int, int> flags[] = {
      {VK_LBUTTON, MK_LBUTTON}, {VK_RBUTTON, MK_RBUTTON}, {VK_MBUTTON, MK_MBUTTON}, {VK_SHIFT, MK_SHIFT}, {VK_CONTROL, MK_CONTROL}};
  int held = 0;
  for (const auto& [key, flag] : flags) held |= keyOf(key).down ? flag : 0;
  return held;
}

bool altHeld() { return keyOf(VK_MENU).down && !keyOf(VK_CONTROL).down; }  // both: the right Alt key, which writes characters

// What a key writes that no keyboard layout changes.
std::string charactersOf(int key) {
  constexpr std::pair<int, char> fixed[] = {{VK_RETURN, 13}, {VK_TAB, 9}, {VK_ESCAPE, 27}, {VK_BACK, 8}};
  for (const auto& [of, character] : fixed) {
    if (key == of) return {character};
  }
  const bool letter = key >= 'A' && key <= 'Z', digit = key >= '0' && key <= '9';
  if (letter && keyOf(VK_CONTROL).down && !keyOf(VK_MENU).down) return {char(key - 'A' + 1)};
  if ((letter || digit) && altHeld()) return {char(letter ? key - 'A' + 'a' : key)};
  return {};
}

// Dialogs lead by keys: whoever stands around the window may deal with a key first.
bool isFiltered(const Message& message) {
  for (Window around = message.window; around;) {
    const auto filter = around.getClass().keyFilter;
    if (filter && filter(around, message)) return true;
    const WindowState* state = findState(around);
    around = state && !state->isTopLevel ? state->parent : Window();
  }
  return false;
}

struct Hit {
  Window window;
  int code = 0;
};

Hit hitIn(Window window, Point screen) {
  std::vector<Window> candidates;
  if (const WindowState* state = findState(window)) {
    const Point point = window.screenToClient(screen);
    if (window.getClientRect().ptInRect(point)) {
      for (auto id = state->children.rbegin(); id != state->children.rend(); ++id) {
        const WindowState& child = *findState(Window(*id));
        if (!child.isTopLevel && (child.style & (WS_VISIBLE | WS_DISABLED)) == WS_VISIBLE && child.bounds.ptInRect(point))
          candidates.emplace_back(*id);
      }
    }
  }
  for (const Window child : candidates) {
    if (const Hit hit = hitIn(child, screen); hit.window) return hit;
  }
  const int code = int(window.sendMessage(WM_NCHITTEST, 0, makeParam(screen.x, screen.y)));
  return code == HTTRANSPARENT || !window.isWindow() ? Hit() : Hit{window, code};
}

Hit hitTest(Point screen) {
  std::map<unsigned, Window, std::greater<>> under;
  for (const Param id : topLevelWindows()) {
    const WindowState& state = *findState(Window(id));
    if (state.style & WS_VISIBLE && state.bounds.ptInRect(screen)) under[state.zOrder] = Window(id);
  }
  for (const auto& [raised, window] : under) {
    if (window.isWindow() && !window.isWindowEnabled()) return {};
    if (const Hit hit = hitIn(window, screen); hit.window) return hit;
  }
  return {};
}

unsigned mouseMessage(const MouseEvent& event, bool twice) {
  if (!event.button) return WM_MOUSEMOVE;
  const unsigned down = event.button == VK_LBUTTON ? WM_LBUTTONDOWN : event.button == VK_RBUTTON ? WM_RBUTTONDOWN : WM_MBUTTONDOWN;
  return !event.down ? down + 1 : twice ? down + 2 : down;
}

bool isSecondPress(const MouseEvent& event, Window window) {
  if (!event.down) return false;
  const Press press{window, event.button, event.screen, getMessageTime()};
  const bool twice = window.getClass().style & CS_DBLCLKS && window == lastPress.window && event.button == lastPress.button &&
                     press.time - lastPress.time <= doubleClickTime && std::abs(press.at.x - lastPress.at.x) <= doubleClickReach &&
                     std::abs(press.at.y - lastPress.at.y) <= doubleClickReach;
  lastPress = twice ? Press() : press;
  return twice;
}

// Whether the press still goes to the window.
bool activateByPress(const Hit& hit, unsigned message) {
  const Window topLevel = topLevelOf(hit.window);
  const Param answer = hit.window.sendMessage(WM_MOUSEACTIVATE, topLevel.id(), makeParam(hit.code, int(message)));
  if (answer != MA_NOACTIVATE && answer != MA_NOACTIVATEANDEAT && topLevel != getActiveWindow()) activateWindow(topLevel, WA_CLICKACTIVE);
  return answer != MA_ACTIVATEANDEAT && answer != MA_NOACTIVATEANDEAT;
}

void sendMouse(Window window, unsigned message, Point screen) {
  const Point point = window.screenToClient(screen);
  window.sendMessage(message, heldKeys(), makeParam(point.x, point.y));
}

}  // namespace

void dispatch(const KeyEvent& event) {
  const bool alt = altHeld();
  const bool before = keyOf(event.key).down;
  if (event.key) keyOf(event.key) = {event.down, keyOf(event.key).on != (event.down && !before)};
  const bool system = alt || altHeld();

  const Window focus = getFocus();
  const unsigned message = (system ? WM_SYSKEYDOWN : WM_KEYDOWN) + (event.down ? 0 : 1);
  const Param state = (before ? Param(1) << 30 : 0) | (event.down ? 0 : Param(1) << 31);
  if (event.key && isFiltered({focus, message, event.key, state, getMessageTime()})) return;
  if (event.down) {
    const std::string characters = event.characters.empty() ? charactersOf(event.key) : event.characters;
    for (auto at = characters.rbegin(); at != characters.rend(); ++at) queueFirst({std::uint8_t(*at)});
  }
  if (event.key) focus.sendMessage(message, event.key, state);
}

void dispatch(const CharEvent& event) {
  const Message message{getFocus(), altHeld() ? WM_SYSCHAR : WM_CHAR, event.character, 0, getMessageTime()};
  if (!isFiltered(message)) message.window.sendMessage(message.message, message.wParam);
}

void dispatch(const MouseEvent& event) {
  pointerPlace = event.screen;
  if (event.button) keyOf(event.button).down = event.down;
  if (trackScrollBar(event.screen, event.button == VK_LBUTTON && !event.down)) return;
  if (capture) return sendMouse(capture, mouseMessage(event, isSecondPress(event, capture)), event.screen);

  const Hit hit = hitTest(event.screen);
  if (!hit.window) return;
  const bool inClient = hit.code == HTCLIENT;
  const unsigned message = mouseMessage(event, isSecondPress(event, hit.window)) - (inClient ? 0 : WM_MOUSEMOVE - WM_NCMOUSEMOVE);
  if (event.button && event.down && !activateByPress(hit, message)) return;
  hit.window.sendMessage(WM_SETCURSOR, hit.window.id(), makeParam(hit.code, int(message)));
  if (inClient) return sendMouse(hit.window, message, event.screen);
  hit.window.sendMessage(message, hit.code, makeParam(event.screen.x, event.screen.y));
}

void dispatch(const WheelEvent& event) {
  getFocus().sendMessage(WM_MOUSEWHEEL, makeParam(heldKeys(), event.notches * 120), makeParam(pointerPlace.x, pointerPlace.y));
}

void dispatch(const ActivateEvent& event) {
  if (!event.topLevel) releaseKeys();  // their way up will be told to the other program
  if (event.topLevel.isWindow() || !event.topLevel) activateWindow(event.topLevel, WA_ACTIVE);
}

void forgetCapture(Window window) {
  if (capture == window) capture = {};
}

void forgetLastPress() { lastPress = {}; }
void releaseKeys() {
  for (Key& key : keys) key.down = false;
}

int getKeyState(int key) { return (keyOf(key).down ? -128 : 0) | int(keyOf(key).on); }
Point getCursorPos() { return pointerPlace; }
Window getCapture() { return capture; }
void releaseCapture() { capture = {}; }

void Window::setCapture() const {
  if (isWindow()) capture = *this;
}

}  // namespace platform
