// Turns keyboard and mouse events into messages, and tracks the state of keys, buttons and the pointer.
#include "platform/window/input.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "platform/window/doubleclick.h"
#include "platform/window/events.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

struct KeyState {
  bool isDown = false;
  bool isToggled = false;
};

struct ButtonPress {
  Window window{};
  int button = 0;
  PressMoment moment{};

  bool completedDoubleClick = false;

  // The top-level window that the user saw at the pointer, even if another one had captured the mouse.
  Window topLevel{};
};

// Mouse buttons have virtual key codes too, so this array includes them.
std::array<KeyState, 256> keyStates;

// Until the next key of the user, modifiers count as released. See pressPlainKey.
bool hidesModifiers = false;
Point pointerPosition;
Window captureWindow;
ButtonPress previousPress;

// See PressMoment.
unsigned keysAndTurns = 0;

// The button whose press was discarded, so that its release is discarded too, or 0.
int discardedButton = 0;

KeyState& keyState(int key) { return keyStates[std::uint8_t(key)]; }

// Returns the MK_ flags for wParam of a mouse message.
int mouseKeyFlags() {
  constexpr struct {
    int key;
    int flag;
  } keyFlags[] = {
      {VK_LBUTTON, MK_LBUTTON}, {VK_RBUTTON, MK_RBUTTON}, {VK_MBUTTON, MK_MBUTTON}, {VK_SHIFT, MK_SHIFT}, {VK_CONTROL, MK_CONTROL},
  };
  int flags = 0;
  for (const auto& [key, flag] : keyFlags) {
    if (keyState(key).isDown) flags |= flag;
  }
  return flags;
}

// ---- Keyboard

Window keyboardTarget() { return openMenu() ? openMenu() : getFocus(); }

// Alt together with Ctrl is AltGr, which types ordinary characters, so that combination counts as neither.
bool isAltHeld() { return keyState(VK_MENU).isDown && !keyState(VK_CONTROL).isDown; }
bool isControlHeld() { return keyState(VK_CONTROL).isDown && !keyState(VK_MENU).isDown; }

// Returns the character for the keys that a display reports without text: control characters, and letters and digits with Alt.
std::string impliedCharacters(int key) {
  // The codes of these keys equal their ASCII characters.
  if (key == VK_RETURN || key == VK_TAB || key == VK_ESCAPE || key == VK_BACK) return {char(key)};

  const bool isLetter = key >= 'A' && key <= 'Z';
  const bool isDigit = key >= '0' && key <= '9';
  if (isLetter && isControlHeld()) return {char(key - 'A' + 1)};
  if (isLetter && isAltHeld()) return {char(key - 'A' + 'a')};
  if (isDigit && isAltHeld()) return {char(key)};
  return {};
}

// Offers a keyboard message to the key filters of its window and that window's ancestors, innermost first.
bool isConsumedByKeyFilter(const Message& message) {
  for (Window window = message.window; window;) {
    const auto filter = window.getClass().keyFilter;
    if (filter && filter(window, message)) return true;

    const WindowState* state = findState(window);
    window = state && !state->isTopLevel ? state->parent : Window();
  }
  return false;
}

// The characters wait in the queue while the key message is handled, so that its handler can remove them. A key with Ctrl is a command, and
// types nothing, even if the display reports a text for it.
void queueCharacters(const KeyEvent& event) {
  if (!event.down) return;
  const bool isCommand = event.key && isControlHeld();
  const std::string characters = event.characters.empty() || isCommand ? impliedCharacters(event.key) : event.characters;
  for (auto byte = characters.rbegin(); byte != characters.rend(); ++byte) queueAtFront({std::uint8_t(*byte)});
}

// ---- Mouse

// The window under the pointer, and its result for WM_NCHITTEST.
struct Hit {
  Window window{};
  int code = 0;
};

// Returns the visible and enabled children that contain the point, topmost first.
std::vector<Window> childrenAt(Window parent, Point screen) {
  std::vector<Window> found;
  const WindowState* state = findState(parent);
  const Point point = parent.screenToClient(screen);
  if (!state || !parent.getClientRect().ptInRect(point)) return found;

  for (auto id = state->children.rbegin(); id != state->children.rend(); ++id) {
    const WindowState& child = *findState(Window(*id));
    const bool takesInput = child.style & WS_VISIBLE && !(child.style & WS_DISABLED);
    if (takesInput && !child.isTopLevel && child.bounds.ptInRect(point)) found.emplace_back(*id);
  }
  return found;
}

// Returns the visible top-level windows that contain the point, frontmost first.
std::vector<Window> topLevelWindowsAt(Point screen) {
  std::vector<Window> found = Window().children();
  std::erase_if(found, [&](Window window) { return !window.isWindowVisible() || !window.getWindowRect().ptInRect(screen); });
  std::ranges::sort(found, std::greater(), [](Window window) { return findState(window)->zOrder; });
  return found;
}

// Finds the innermost window at the point that is not transparent to the mouse, among `window` and its descendants.
Hit hitTestTree(Window window, Point screen) {
  for (const Window child : childrenAt(window, screen)) {
    if (const Hit hit = hitTestTree(child, screen); hit.window) return hit;
  }
  const int code = int(window.sendMessage(WM_NCHITTEST, 0, makeParam(screen.x, screen.y)));
  return code == HTTRANSPARENT || !window.isWindow() ? Hit() : Hit{window, code};
}

Hit hitTest(Point screen) {
  for (const Window topLevel : topLevelWindowsAt(screen)) {
    // Unlike a disabled child, a disabled top-level window swallows the mouse input.
    if (topLevel.isWindow() && !topLevel.isWindowEnabled()) return {};
    if (const Hit hit = hitTestTree(topLevel, screen); hit.window) return hit;
  }
  return {};
}

Window topLevelWindowAt(Point screen) {
  const std::vector<Window> windows = topLevelWindowsAt(screen);
  return windows.empty() ? Window() : windows.front();
}

// Records a button press and returns whether it completes a double click. A third press starts anew.
bool registerPress(Window target, const MouseEvent& event) {
  const PressMoment moment = currentPress();
  const bool isSameTarget = target == previousPress.window && event.button == previousPress.button;
  const bool completesDoubleClick = target.getClass().style & CS_DBLCLKS && isSameTarget && !previousPress.completedDoubleClick &&
                                    isDoubleClick(previousPress.moment, moment);
  previousPress = {.window = target,
                   .button = event.button,
                   .moment = moment,
                   .completedDoubleClick = completesDoubleClick,
                   .topLevel = topLevelWindowAt(event.screen)};
  return completesDoubleClick;
}

// The second press of a double click is discarded if another top-level window is there than at the first, for example because the first has
// closed a list or opened a question. Returns whether the event is such a press or its release.
bool isOfDiscardedPress(const MouseEvent& event) {
  if (!event.button) return false;
  if (!event.down) return event.button == discardedButton && std::exchange(discardedButton, 0);

  const bool isSecondPress = event.button == previousPress.button && isDoubleClick(previousPress.moment, currentPress());
  if (!isSecondPress || topLevelWindowAt(event.screen) == previousPress.topLevel) return false;

  discardedButton = event.button;
  return true;
}

struct ButtonMessages {
  int button;
  unsigned down;
  unsigned up;
  unsigned doubleClick;
};

// Returns null for a movement.
const ButtonMessages* buttonMessagesOf(const MouseEvent& event) {
  static constexpr ButtonMessages buttons[] = {
      {VK_LBUTTON, WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK},
      {VK_RBUTTON, WM_RBUTTONDOWN, WM_RBUTTONUP, WM_RBUTTONDBLCLK},
      {VK_MBUTTON, WM_MBUTTONDOWN, WM_MBUTTONUP, WM_MBUTTONDBLCLK},
  };
  const auto found = std::ranges::find(buttons, event.button, &ButtonMessages::button);
  return found == std::end(buttons) ? nullptr : found;
}

// Returns the client-area message that reports the event to `target`. A press is recorded for the detection of double clicks.
unsigned translateMouseEvent(const MouseEvent& event, Window target) {
  const ButtonMessages* messages = buttonMessagesOf(event);
  if (!messages) return WM_MOUSEMOVE;
  if (!event.down) return messages->up;
  return registerPress(target, event) ? messages->doubleClick : messages->down;
}

// Returns the innermost window at the point, without asking it whether it takes the mouse.
Window innermostWindowAt(Point screen) {
  Window found;
  for (std::vector<Window> windows = topLevelWindowsAt(screen); !windows.empty(); windows = childrenAt(found, screen)) {
    found = windows.front();
  }
  return found;
}

// The wheel scrolls the window with the focus, unless the pointer is on a neighbor: in another child of the top-level window.
Window wheelTarget() {
  const Window focus = keyboardTarget();
  const Window topLevel = topLevelOf(focus);
  const Window pointed = captureWindow ? captureWindow : innermostWindowAt(pointerPosition);
  if (pointed == topLevel || topLevelOf(pointed) != topLevel || !pointed.isWindowEnabled()) return focus;

  Window child = pointed;
  while (child.getParent() != topLevel) child = child.getParent();
  return isWithin(focus, child) ? focus : pointed;
}

// The WM_NC mouse messages are numbered in the same order as those for the client area.
unsigned toNonClientMessage(unsigned clientMessage) { return clientMessage - WM_MOUSEMOVE + WM_NCMOUSEMOVE; }

// Sends WM_MOUSEACTIVATE and activates the top-level window if the result allows it. Returns false if the press is to be discarded.
bool activateOnPress(const Hit& hit, unsigned message) {
  const Window topLevel = topLevelOf(hit.window);
  const Param result = hit.window.sendMessage(WM_MOUSEACTIVATE, topLevel.id(), makeParam(hit.code, int(message)));
  const bool activates = result != MA_NOACTIVATE && result != MA_NOACTIVATEANDEAT;
  if (activates && topLevel != getActiveWindow()) activateWindow(topLevel, WA_CLICKACTIVE);
  return result != MA_ACTIVATEANDEAT && result != MA_NOACTIVATEANDEAT;
}

void sendClientMouseMessage(Window window, unsigned message, Point screen) {
  const Point point = window.screenToClient(screen);
  window.sendMessage(message, mouseKeyFlags(), makeParam(point.x, point.y));
}

}  // namespace

Message preview(const KeyEvent& event) {
  if (!event.key) return preview(CharEvent{event.characters.empty() ? 0 : std::uint8_t(event.characters.front())});

  // Both the press and the release of Alt itself are system keys.
  const bool altIsDown = event.key == VK_MENU ? event.down : keyState(VK_MENU).isDown;
  const bool controlIsDown = event.key == VK_CONTROL ? event.down : keyState(VK_CONTROL).isDown;
  const bool isSystemKey = isAltHeld() || (altIsDown && !controlIsDown);
  const unsigned downMessage = isSystemKey ? WM_SYSKEYDOWN : WM_KEYDOWN;
  const unsigned upMessage = isSystemKey ? WM_SYSKEYUP : WM_KEYUP;
  const Param flags = (keyState(event.key).isDown ? keyWasDownFlag : 0) | (event.down ? 0 : keyReleasedFlag);
  return {keyboardTarget(), event.down ? downMessage : upMessage, event.key, flags, getMessageTime()};
}

Message preview(const CharEvent& event) {
  return {keyboardTarget(), isAltHeld() ? WM_SYSCHAR : WM_CHAR, event.character, 0, getMessageTime()};
}

Message preview(const MouseEvent& event) {
  const Window target = captureWindow ? captureWindow : innermostWindowAt(event.screen);
  const Point point = target.screenToClient(event.screen);
  const ButtonMessages* messages = buttonMessagesOf(event);
  const unsigned message = !messages ? WM_MOUSEMOVE : event.down ? messages->down : messages->up;
  return {target, message, mouseKeyFlags(), makeParam(point.x, point.y), getMessageTime()};
}

Message preview(const WheelEvent& event) {
  const Param keysAndRotation = makeParam(mouseKeyFlags(), event.notches * WHEEL_DELTA);
  return {wheelTarget(), WM_MOUSEWHEEL, keysAndRotation, makeParam(pointerPosition.x, pointerPosition.y), getMessageTime()};
}

void recordState(const KeyEvent& event) {
  hidesModifiers = false;
  if (event.down && !isModifierKey(event.key)) keysAndTurns++;
  if (!event.key) return;

  KeyState& state = keyState(event.key);
  if (event.down && !state.isDown) state.isToggled = !state.isToggled;
  state.isDown = event.down;
}

void recordState(const MouseEvent& event) {
  pointerPosition = event.screen;
  if (event.button) keyState(event.button).isDown = event.down;
}

void dispatch(const KeyEvent& event) {
  const Message message = preview(event);
  recordState(event);
  if (!event.key) return queueCharacters(event);

  // A key that a filter consumes produces no characters either.
  if (isConsumedByKeyFilter(message)) return;
  queueCharacters(event);
  message.window.sendMessage(message.message, message.wParam, message.lParam);
}

void dispatch(const CharEvent& event) {
  const Message message = preview(event);
  if (!isConsumedByKeyFilter(message)) message.window.sendMessage(message.message, message.wParam);
}

void dispatch(const MouseEvent& event) {
  recordState(event);
  if (isOfDiscardedPress(event)) return;

  // A held scroll bar or a capturing window takes the event wherever the pointer is.
  const bool leftButtonReleased = event.button == VK_LBUTTON && !event.down;
  if (trackScrollBar(event.screen, leftButtonReleased)) return;
  if (captureWindow) return sendClientMouseMessage(captureWindow, translateMouseEvent(event, captureWindow), event.screen);

  const Hit hit = hitTest(event.screen);
  if (!hit.window) return;
  const unsigned clientMessage = translateMouseEvent(event, hit.window);
  const unsigned message = hit.code == HTCLIENT ? clientMessage : toNonClientMessage(clientMessage);
  if (event.button && event.down && !activateOnPress(hit, message)) return;

  hit.window.sendMessage(WM_SETCURSOR, hit.window.id(), makeParam(hit.code, int(message)));
  if (hit.code == HTCLIENT) {
    sendClientMouseMessage(hit.window, message, event.screen);
  } else {
    hit.window.sendMessage(message, hit.code, makeParam(event.screen.x, event.screen.y));
  }
}

void dispatch(const WheelEvent& event) {
  keysAndTurns++;
  const Message message = preview(event);
  message.window.sendMessage(message.message, message.wParam, message.lParam);
}

void dispatch(const ActivateEvent& event) {
  if (event.topLevel != getActiveWindow()) openMenu().sendMessage(WM_CANCELMODE);
  if (event.topLevel.isWindow()) {
    activateWindow(event.topLevel, WA_ACTIVE);
  } else if (!event.topLevel) {
    // The keys that are down now will be released in the other program, where we cannot see it.
    releaseKeys();
    activateWindow({}, WA_ACTIVE);
  }
}

void dropCapture(Window destroyed) {
  if (captureWindow == destroyed) releaseCapture();
}

void resetDoubleClick() { previousPress = {}; }

PressMoment currentPress() { return {pointerPosition, getMessageTime(), keysAndTurns}; }

void releaseKeys() {
  for (KeyState& state : keyStates) state.isDown = false;
}

Param pressPlainKey(Window window, int key) {
  hidesModifiers = true;
  const Param result = window.sendMessage(WM_KEYDOWN, key);
  hidesModifiers = false;
  return result;
}

int getKeyState(int key) {
  constexpr int downBits = -128;
  constexpr int toggledBit = 1;
  const bool isHidden = hidesModifiers && isModifierKey(key);
  return (keyState(key).isDown && !isHidden ? downBits : 0) | (keyState(key).isToggled ? toggledBit : 0);
}

Point getCursorPos() { return pointerPosition; }

Window getCapture() { return captureWindow; }

void releaseCapture() { captureWindow = {}; }

void Window::setCapture() const {
  if (isWindow()) captureWindow = *this;
}

}  // namespace platform
