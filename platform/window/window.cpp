#include "platform/window/window.h"

#include <strings.h>

#include "platform/window/windowstate.h"

namespace platform {
namespace {

struct NoCase {
  bool operator()(const std::string& a, const std::string& b) const { return strcasecmp(a.c_str(), b.c_str()) < 0; }
};

// Libraries register their classes while they are loaded, before any other static of this file need exist.
std::map<std::string, WindowClass, NoCase>& classes() {
  static std::map<std::string, WindowClass, NoCase> all;
  return all;
}
std::unordered_map<Param, WindowState>& windows() {
  static std::unordered_map<Param, WindowState> all;
  return all;
}

void link(Window window, const WindowState& state) {
  if (state.isTopLevel) topLevelWindows().insert(window.id());
  WindowState* parent = findState(state.parent);
  if (!parent) return;
  if (!state.isChild) {
    parent->popups.insert(window.id());
    return;
  }
  parent->children.insert(window.id());
  parent->childrenById.insert({state.id, window.id()});
}

void unlink(Window window, const WindowState& state) {
  topLevelWindows().erase(window.id());
  if (WindowState* parent = findState(state.parent)) {
    parent->popups.erase(window.id());
    parent->children.erase(window.id());
    parent->childrenById.erase({state.id, window.id()});
  }
}

void destroyPopups(Window owner) {
  const WindowState* state = findState(owner);
  const std::set<Param> popups = state ? state->popups : std::set<Param>();
  for (const Param popup : popups) Window(popup).destroyWindow();
}

void tellDestroy(Window window) {
  destroyPopups(window);
  WindowState* state = findState(window);
  if (!state || state->lifecycle >= Lifecycle::destroySent) return;
  state->lifecycle = Lifecycle::destroySent;
  window.sendMessage(WM_DESTROY);
  for (const Window child : window.children()) tellDestroy(child);
}

void finish(Window window) {
  destroyPopups(window);
  for (const Window child : window.children()) finish(child);
  WindowState* state = findState(window);
  if (!state || state->lifecycle == Lifecycle::ncDestroySent) return;
  state->lifecycle = Lifecycle::ncDestroySent;
  window.sendMessage(WM_NCDESTROY);
  destroyPopups(window);
  if (!(state = findState(window))) return;

  const bool topLevel = state->isTopLevel;
  unlink(window, *state);
  windows().erase(window.id());
  forgetFocus(window);
  forgetCapture(window);
  forgetCaret(window);
  killTimers(window);
  cancelScrollBar(window);
  if (topLevel) notifyDisplay(window);
}

// Where the caller leaves it to us: most of the screen, or all of the parent.
void choosePlace(CreateStruct& wanted, bool topLevel) {
  const Rect around = topLevel ? Rect{0, 0, getSystemMetrics(SM_CXSCREEN), getSystemMetrics(SM_CYSCREEN)} : wanted.parent.getClientRect();
  if (wanted.width == CW_USEDEFAULT || wanted.height == CW_USEDEFAULT) {
    wanted.width = topLevel ? around.width() * 3 / 4 : around.width();
    wanted.height = topLevel ? around.height() * 3 / 4 : around.height();
    wanted.x = CW_USEDEFAULT;
  }
  if (wanted.x == CW_USEDEFAULT || wanted.y == CW_USEDEFAULT) {
    wanted.x = std::max(0, (around.width() - wanted.width) / 2);
    wanted.y = std::max(0, (around.height() - wanted.height) / 2);
  }
}

Param* wordAt(WindowState& state, int index) {
  if (index == GWL_USERDATA) return &state.userData;
  if (index == GWL_HINSTANCE) return &state.instance;
  return index >= 0 && index < 4 ? &state.extraWords[index] : nullptr;
}

}  // namespace

WindowState* findState(Window window) {
  const auto found = windows().find(window.id());
  return found == windows().end() ? nullptr : &found->second;
}

std::set<Param>& topLevelWindows() {
  static std::set<Param> all;
  return all;
}

Window topLevelOf(Window window) {
  const WindowState* state = findState(window);
  while (state && !state->isTopLevel) state = findState(window = state->parent);
  return state ? window : Window();
}

bool isInside(Window inner, Window outer) {
  for (const WindowState* state = findState(inner); state && inner != outer; state = findState(inner)) {
    if (state->isTopLevel) return false;
    inner = state->parent;
  }
  return inner && inner == outer;
}

void registerClass(const WindowClass& windowClass) { classes().emplace(windowClass.name, windowClass); }

const WindowClass* getClassInfo(const std::string& name) {
  const auto found = classes().find(name);
  return found == classes().end() ? nullptr : &found->second;
}

Window createWindow(const CreateStruct& asked) {
  static Param lastId = 0;
  const auto windowClass = classes().find(asked.className);
  if (windowClass == classes().end()) return {};
  CreateStruct wanted = asked;
  const WindowState* parent = findState(wanted.parent);
  const bool child = wanted.style & WS_CHILD, topLevel = !child || wanted.style & WS_POPUP;
  if (child && (!parent || parent->lifecycle != Lifecycle::alive)) return {};
  if (!parent) wanted.parent = {};
  choosePlace(wanted, topLevel);

  const Window window(++lastId);
  WindowState& state = windows()[window.id()];
  state.windowClass = &windowClass->second;
  state.proc = windowClass->second.proc;
  state.parent = wanted.parent;
  state.isChild = child;
  state.isTopLevel = topLevel;
  state.style = wanted.style & ~(WS_VISIBLE | WS_HSCROLL | WS_VSCROLL);  // a bar comes with its range
  state.exStyle = wanted.exStyle;
  state.frameStyle = state.style;
  state.bounds = {wanted.x, wanted.y, wanted.x + std::max(0, wanted.width), wanted.y + std::max(0, wanted.height)};
  state.text = wanted.text;
  state.id = wanted.id;
  state.instance = wanted.instance;
  link(window, state);
  if (topLevel) bringToFront(window);

  if (window.sendMessage(WM_CREATE, 0, param(&wanted)) == -1) window.destroyWindow();
  notifyBounds(window, true, true);
  if (wanted.style & WS_VISIBLE) window.showWindow(SW_SHOW);
  return window.isWindow() ? window : Window();
}

bool Window::isWindow() const { return findState(*this) != nullptr; }

void Window::destroyWindow() const {
  WindowState* state = findState(*this);
  if (!state || state->lifecycle != Lifecycle::alive) return;
  state->lifecycle = Lifecycle::destroying;
  showWindow(SW_HIDE);
  yieldFocus(*this);
  tellDestroy(*this);
  finish(*this);
}

Window Window::getParent() const {
  const WindowState* state = findState(*this);
  return state ? state->parent : Window();
}

std::vector<Window> Window::children() const {
  const WindowState* state = findState(*this);
  if (id_ && !state) return {};
  const std::set<Param>& ids = state ? state->children : topLevelWindows();
  std::vector<Window> all;
  all.reserve(ids.size());
  for (const Param id : ids) all.emplace_back(id);
  return all;
}

Window Window::getDlgItem(int id) const {
  const WindowState* state = findState(*this);
  if (!state) return {};
  const auto found = state->childrenById.lower_bound({id, 0});
  return found != state->childrenById.end() && found->first == id ? Window(found->second) : Window();
}

const WindowClass& Window::getClass() const {
  static const WindowClass none{.proc = defWindowProc};
  const WindowState* state = findState(*this);
  return state ? *state->windowClass : none;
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
  const Param* word = wordAt(*state, index);
  return word ? *word : 0;
}

Param Window::setWindowLong(int index, Param value) const {
  const Param before = getWindowLong(index);
  WindowState* state = findState(*this);
  if (!state) return 0;
  if (index == GWL_STYLE) {
    state->style = unsigned(value);
  } else if (index == GWL_EXSTYLE) {
    state->exStyle = unsigned(value);
  } else if (index == GWL_ID) {
    unlink(*this, *state);
    state->id = int(value);
    link(*this, *state);
  } else if (Param* word = wordAt(*state, index)) {
    *word = value;
  }
  return before;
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
    state->props.insert_or_assign(std::string(name), value);
  } else if (const auto found = state->props.find(name); found != state->props.end()) {
    state->props.erase(found);
  }
}

Param Window::sendMessage(unsigned message, Param wParam, Param lParam) const {
  const WindowState* state = findState(*this);
  return state ? state->proc(*this, message, wParam, lParam) : 0;
}

std::string Window::getWindowText() const {
  std::string text(std::size_t(std::max<Param>(0, sendMessage(WM_GETTEXTLENGTH))), '\0');
  text.resize(std::size_t(std::clamp<Param>(sendMessage(WM_GETTEXT, Param(text.size()) + 1, param(text.data())), 0, Param(text.size()))));
  return text;
}

void Window::setWindowText(std::string_view text) const { sendMessage(WM_SETTEXT, 0, param(std::string(text).c_str())); }

}  // namespace platform
