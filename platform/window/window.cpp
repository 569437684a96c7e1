// Window classes, the table of all windows, and the creation, destruction and attributes of a window.
// The other members of Window are defined in the source files of their subjects, such as painting.cpp and placement.cpp.
#include "platform/window/window.h"

#include <strings.h>

#include <algorithm>
#include <map>
#include <unordered_map>
#include <utility>

#include "platform/window/input.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

// WM_CREATE returns this to refuse the window.
constexpr Param creationRefused = -1;

struct CaseInsensitiveLess {
  bool operator()(const std::string& a, const std::string& b) const { return strcasecmp(a.c_str(), b.c_str()) < 0; }
};

// The tables are function-local statics because libraries register classes while they are being loaded, which may be before the
// globals of this file are initialized.
std::map<std::string, WindowClass, CaseInsensitiveLess>& registeredClasses() {
  static std::map<std::string, WindowClass, CaseInsensitiveLess> classes;
  return classes;
}

std::unordered_map<Param, WindowState>& windowsById() {
  static std::unordered_map<Param, WindowState> windows;
  return windows;
}

WindowIds& topLevelWindows() {
  static WindowIds windows;
  return windows;
}

void addToHierarchy(Window window, const WindowState& state) {
  if (state.isTopLevel) topLevelWindows().insert(window.id());
  WindowState* parent = findState(state.parent);
  if (!parent) return;

  if (state.isChild) {
    parent->children.insert(window.id());
    parent->childIndex.insert({state.id, window.id()});
    if (!state.isTopLevel) parent->childPlaces.add(window.id(), state.bounds);
  } else {
    parent->popups.insert(window.id());
  }
}

void removeFromHierarchy(Window window, const WindowState& state) {
  topLevelWindows().erase(window.id());
  WindowState* parent = findState(state.parent);
  if (!parent) return;

  parent->children.erase(window.id());
  parent->childIndex.erase({state.id, window.id()});
  if (!state.isTopLevel) parent->childPlaces.remove(window.id(), state.bounds);
  parent->popups.erase(window.id());
}

// Replaces CW_USEDEFAULT. A top-level window takes three quarters of the screen, and a child takes all of its parent.
void resolveDefaultBounds(CreateStruct& create, bool isTopLevel) {
  const Rect available =
      isTopLevel ? Rect{0, 0, getSystemMetrics(SM_CXSCREEN), getSystemMetrics(SM_CYSCREEN)} : create.parent.getClientRect();
  const bool hasDefaultSize = create.width == CW_USEDEFAULT || create.height == CW_USEDEFAULT;
  if (hasDefaultSize) {
    create.width = isTopLevel ? available.width() * 3 / 4 : available.width();
    create.height = isTopLevel ? available.height() * 3 / 4 : available.height();
  }
  if (hasDefaultSize || create.x == CW_USEDEFAULT || create.y == CW_USEDEFAULT) {
    create.x = std::max(0, (available.width() - create.width) / 2);
    create.y = std::max(0, (available.height() - create.height) / 2);
  }
}

// Enters a new window into the tables, without sending any message.
Window allocateWindow(const WindowClass& windowClass, const CreateStruct& create, bool isTopLevel) {
  static Param lastWindowId = 0;
  const Window window(++lastWindowId);
  WindowState& state = windowsById()[window.id()];
  state.windowClass = &windowClass;
  state.proc = windowClass.proc;
  state.parent = create.parent;
  state.isChild = create.style & WS_CHILD;
  state.isTopLevel = isTopLevel;
  state.bounds = {create.x, create.y, create.x + std::max(0, create.width), create.y + std::max(0, create.height)};
  state.text = create.text;
  state.id = create.id;
  state.instance = create.instance;

  // The window is shown after WM_CREATE, and a scroll bar appears only when it is given a range.
  state.style = create.style & ~(WS_VISIBLE | WS_HSCROLL | WS_VSCROLL);
  state.frameStyle = state.style;
  state.exStyle = create.exStyle;

  addToHierarchy(window, state);
  if (isTopLevel) bringToFront(window);
  return window;
}

void destroyPopups(Window owner) {
  const WindowState* state = findState(owner);
  if (!state) return;

  // The loop runs over a copy because each pop-up removes itself from the set.
  for (const Param popup : WindowIds(state->popups)) Window(popup).destroyWindow();
}

// The first pass of destruction sends WM_DESTROY to a window and then to its descendants.
void sendDestroyMessages(Window window) {
  destroyPopups(window);
  WindowState* state = findState(window);
  if (!state || state->lifecycle >= Lifecycle::destroySent) return;

  state->lifecycle = Lifecycle::destroySent;
  window.sendMessage(WM_DESTROY);
  for (const Window child : window.children()) sendDestroyMessages(child);
}

// Removes a window from the tables and from everything else that refers to it.
void freeWindow(Window window) {
  const WindowState* state = findState(window);
  if (!state) return;

  const bool wasTopLevel = state->isTopLevel;
  removeFromHierarchy(window, *state);
  windowsById().erase(window.id());

  dropFocus(window);
  dropCapture(window);
  dropCaret(window);
  dropTimers(window);
  cancelScrollBar(window);
  if (wasTopLevel) notifyDisplay(window);
}

// The second pass of destruction sends WM_NCDESTROY to the descendants and then to the window, and frees each of them.
// Every handler may have created further pop-ups, so they are destroyed again at each step.
void finishDestruction(Window window) {
  destroyPopups(window);
  for (const Window child : window.children()) finishDestruction(child);
  WindowState* state = findState(window);
  if (!state || state->lifecycle == Lifecycle::ncDestroySent) return;

  state->lifecycle = Lifecycle::ncDestroySent;
  window.sendMessage(WM_NCDESTROY);
  destroyPopups(window);
  freeWindow(window);
}

// Returns where a value of getWindowLong is stored if this layer does not interpret it, and otherwise null.
Param* findOpaqueValue(WindowState& state, int index) {
  if (index == GWL_USERDATA) return &state.userData;
  if (index == GWL_HINSTANCE) return &state.instance;
  return index >= 0 && index < int(state.extraWords.size()) ? &state.extraWords[index] : nullptr;
}

bool isInput(unsigned message) {
  return (message >= WM_KEYDOWN && message <= WM_SYSCHAR) || (message >= WM_MOUSEMOVE && message <= WM_MOUSEWHEEL);
}

}  // namespace

WindowState* findState(Window window) {
  const auto found = windowsById().find(window.id());
  return found == windowsById().end() ? nullptr : &found->second;
}

WindowState* enclosingState(const WindowState& state) { return state.isTopLevel ? nullptr : findState(state.parent); }

Window topLevelOf(Window window) {
  for (const WindowState* state = findState(window); state; state = enclosingState(*state)) {
    if (state->isTopLevel) return window;
    window = state->parent;
  }
  return {};
}

bool isWithin(Window window, Window ancestor) {
  for (const WindowState* state = findState(window); state; state = enclosingState(*state)) {
    if (window == ancestor) return true;
    window = state->parent;
  }
  return false;
}

void registerClass(const WindowClass& windowClass) { registeredClasses().emplace(windowClass.name, windowClass); }

const WindowClass* getClassInfo(const std::string& name) {
  const auto found = registeredClasses().find(name);
  return found == registeredClasses().end() ? nullptr : &found->second;
}

Window createWindow(const CreateStruct& create) {
  const WindowClass* windowClass = getClassInfo(create.className);
  if (!windowClass) return {};

  const WindowState* parent = findState(create.parent);
  const bool isChild = create.style & WS_CHILD;
  if (isChild && (!parent || parent->lifecycle != Lifecycle::alive)) return {};

  const bool isTopLevel = !isChild || create.style & WS_POPUP;
  CreateStruct resolved = create;
  if (!parent) resolved.parent = {};
  resolveDefaultBounds(resolved, isTopLevel);
  const Window window = allocateWindow(*windowClass, resolved, isTopLevel);

  if (window.sendMessage(WM_CREATE, 0, param(&resolved)) == creationRefused) window.destroyWindow();
  notifyMoved(window);
  notifyResized(window);
  if (resolved.style & WS_VISIBLE) window.showWindow(SW_SHOW);
  return window.isWindow() ? window : Window();
}

bool Window::isWindow() const { return findState(*this) != nullptr; }

void Window::destroyWindow() const {
  WindowState* state = findState(*this);
  if (!state || state->lifecycle != Lifecycle::alive) return;
  state->lifecycle = Lifecycle::destroying;

  // Hiding a window moves the focus away, but a window that is already hidden may have the focus too.
  showWindow(SW_HIDE);
  yieldFocus(*this);

  sendDestroyMessages(*this);
  finishDestruction(*this);
}

Window Window::getParent() const {
  const WindowState* state = findState(*this);
  return state ? state->parent : Window();
}

std::vector<Window> Window::children() const {
  const WindowState* state = findState(*this);
  if (id_ && !state) return {};

  const WindowIds& ids = state ? state->children : topLevelWindows();
  return std::vector<Window>(ids.begin(), ids.end());
}

Window Window::getDlgItem(int id) const {
  const WindowState* state = findState(*this);
  if (!state) return {};

  const auto found = state->childIndex.lower_bound({.controlId = id, .windowId = 0});
  return found != state->childIndex.end() && found->controlId == id ? Window(found->windowId) : Window();
}

const WindowClass& Window::getClass() const {
  static const WindowClass classOfNoWindow{.proc = defWindowProc};
  const WindowState* state = findState(*this);
  return state ? *state->windowClass : classOfNoWindow;
}

Param Window::getWindowLong(int index) const {
  WindowState* state = findState(*this);
  if (!state) return 0;

  switch (index) {
    case GWL_STYLE:
      return state->style;
    case GWL_EXSTYLE:
      return state->exStyle;
    case GWL_ID:
      return state->id;
    case GWL_HWNDPARENT:
      return state->parent.id();
  }
  const Param* stored = findOpaqueValue(*state, index);
  return stored ? *stored : 0;
}

Param Window::setWindowLong(int index, Param value) const {
  WindowState* state = findState(*this);
  if (!state) return 0;

  const Param previous = getWindowLong(index);
  if (index == GWL_STYLE) {
    state->style = unsigned(value);
  } else if (index == GWL_EXSTYLE) {
    state->exStyle = unsigned(value);
  } else if (index == GWL_ID) {
    // The parent indexes its children by id.
    removeFromHierarchy(*this, *state);
    state->id = int(value);
    addToHierarchy(*this, *state);
  } else if (Param* stored = findOpaqueValue(*state, index)) {
    *stored = value;
  }
  return previous;
}

WindowProc Window::setWindowProc(WindowProc proc) const {
  WindowState* state = findState(*this);
  return state ? std::exchange(state->proc, proc) : defWindowProc;
}

Param Window::getProp(std::string_view name) const {
  const WindowState* state = findState(*this);
  if (!state) return 0;

  const auto found = state->props.find(name);
  return found == state->props.end() ? 0 : found->second;
}

void Window::setProp(std::string_view name, Param value) const {
  WindowState* state = findState(*this);
  if (!state) return;

  if (value) {
    state->props[std::string(name)] = value;
  } else {
    state->props.erase(std::string(name));
  }
}

Param Window::sendMessage(unsigned message, Param wParam, Param lParam) const {
  const WindowState* state = findState(*this);
  if (!state) return 0;

  const AnsweringInput scope(isInput(message) || isAnsweringInput());
  return state->proc(*this, message, wParam, lParam);
}

std::string Window::getWindowText() const {
  const Param length = std::max<Param>(0, sendMessage(WM_GETTEXTLENGTH));

  // The buffer size counts the terminating zero, for which a std::string always has space.
  std::string text(std::size_t(length), '\0');
  const Param copied = sendMessage(WM_GETTEXT, length + 1, param(text.data()));
  text.resize(std::size_t(std::clamp<Param>(copied, 0, length)));

  // The length may have been an upper bound only, and some classes count the terminating zero in their result.
  if (text.ends_with('\0')) text.pop_back();
  return text;
}

void Window::setWindowText(std::string_view text) const {
  const std::string zeroTerminated(text);
  sendMessage(WM_SETTEXT, 0, param(zeroTerminated.c_str()));
}

}  // namespace platform
