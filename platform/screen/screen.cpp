#include "platform/screen/screen.h"

#include <SDL.h>

#include "platform/draw/device.h"
#include "platform/screen/keymap.h"
#include "platform/text/codepage.h"
#include "platform/window/clipboard.h"
#include "platform/window/display.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"

namespace platform {
namespace {

constexpr unsigned blink = 530;  // milliseconds that the caret is seen, and then is not

template <class T, void (*end)(T*)>
struct Ends {
  void operator()(T* what) const { end(what); }
};
using WindowOnScreen = std::unique_ptr<SDL_Window, Ends<SDL_Window, SDL_DestroyWindow>>;
using Surface = std::unique_ptr<SDL_Surface, Ends<SDL_Surface, SDL_FreeSurface>>;
using Pointer = std::unique_ptr<SDL_Cursor, Ends<SDL_Cursor, SDL_FreeCursor>>;

constexpr std::pair<CursorShape, SDL_SystemCursor> pointers[] = {
    {IDC_ARROW, SDL_SYSTEM_CURSOR_ARROW},     {IDC_IBEAM, SDL_SYSTEM_CURSOR_IBEAM},       {IDC_WAIT, SDL_SYSTEM_CURSOR_WAIT},
    {IDC_CROSS, SDL_SYSTEM_CURSOR_CROSSHAIR}, {IDC_SIZENWSE, SDL_SYSTEM_CURSOR_SIZENWSE}, {IDC_SIZENESW, SDL_SYSTEM_CURSOR_SIZENESW},
    {IDC_SIZEWE, SDL_SYSTEM_CURSOR_SIZEWE},   {IDC_SIZENS, SDL_SYSTEM_CURSOR_SIZENS},     {IDC_SIZEALL, SDL_SYSTEM_CURSOR_SIZEALL},
    {IDC_NO, SDL_SYSTEM_CURSOR_NO},           {IDC_HAND, SDL_SYSTEM_CURSOR_HAND},         {IDC_APPSTARTING, SDL_SYSTEM_CURSOR_WAITARROW},
};

constexpr std::pair<int, int> buttons[] = {{SDL_BUTTON_LEFT, VK_LBUTTON}, {SDL_BUTTON_RIGHT, VK_RBUTTON}, {SDL_BUTTON_MIDDLE, VK_MBUTTON}};

// A pop-up without a caption is a list or a hint: it stands bare and leaves the focus where it is.
bool isBare(Window window) {
  const auto style = unsigned(window.getWindowLong(GWL_STYLE));
  return style & WS_POPUP && (style & WS_CAPTION) != WS_CAPTION;
}

class Screen : public Display {
 public:
  Screen() {
    SDL_Rect area{};
    SDL_GetDisplayBounds(0, &area);
    Device device = screenDevice();
    device.horzRes = device.physicalWidth = area.w;
    device.vertRes = device.physicalHeight = area.h;
    setScreenDevice(device);
    takeClipboard();
  }

  void windowChanged(Window) override;
  void windowPainted(Window, const Rect& part) override;
  void cursorChanged(const Cursor&) override;
  void caretChanged(Window, const Rect& client) override;
  void clipboard(const std::string* text) override;
  void poll(int milliseconds) override;

 private:
  struct Shown {
    WindowOnScreen window;
    Rect place;  // as both sides know it
    std::string title;
    Rect due;
  };

  void open(Window, Shown&);
  Window find(std::uint32_t screenId) const;
  void copy(Window, Shown&);
  void blinkCaret();
  void take(const SDL_Event&);
  void take(const SDL_WindowEvent&);
  void takePlace(Window);
  void takeClipboard();

  std::map<Param, Shown> shown_;
  Pointer pointer_;
  Window caretOf_;  // top-level
  Rect caret_;      // in it
  bool caretSeen_ = false;
  unsigned caretTurned_ = 0;
  std::string clipboard_;  // as the system has it
  bool left_ = false;      // the person has gone from one of our windows
};

void add(Rect& to, const Rect& part) {
  if (to.isRectEmpty()) {
    to = part;
  } else if (!part.isRectEmpty()) {
    to = {std::min(to.left, part.left), std::min(to.top, part.top), std::max(to.right, part.right), std::max(to.bottom, part.bottom)};
  }
}

// ---- out

void Screen::windowChanged(Window window) {
  if (!window.isWindowVisible()) {
    shown_.erase(window.id());
    return;
  }
  Shown& shown = shown_[window.id()];
  if (!shown.window) open(window, shown);
  const Rect place = window.getWindowRect(), before = std::exchange(shown.place, place);
  if (place.left != before.left || place.top != before.top) SDL_SetWindowPosition(shown.window.get(), place.left, place.top);
  if (place.width() != before.width() || place.height() != before.height()) {
    SDL_SetWindowSize(shown.window.get(), std::max(1, place.width()), std::max(1, place.height()));
    shown.due = {0, 0, place.width(), place.height()};
  }
  std::string title = CodePage::active().toUtf8(window.getWindowText());
  if (title != shown.title) SDL_SetWindowTitle(shown.window.get(), title.c_str());
  shown.title = std::move(title);
}

void Screen::open(Window window, Shown& shown) {
  const auto style = unsigned(window.getWindowLong(GWL_STYLE));
  const bool bare = isBare(window);
  const unsigned framed = style & WS_THICKFRAME ? SDL_WINDOW_RESIZABLE : 0;
  const unsigned flags = bare ? SDL_WINDOW_POPUP_MENU | SDL_WINDOW_BORDERLESS | SDL_WINDOW_SKIP_TASKBAR : framed;
  shown.place = window.getWindowRect();
  shown.due = {0, 0, shown.place.width(), shown.place.height()};
  shown.window.reset(
      SDL_CreateWindow("", shown.place.left, shown.place.top, std::max(1, shown.place.width()), std::max(1, shown.place.height()), flags));
  const auto behind = shown_.find(topLevelOf(window.getParent()).id());
  if (!bare && behind != shown_.end()) SDL_SetWindowModalFor(shown.window.get(), behind->second.window.get());
}

void Screen::windowPainted(Window window, const Rect& part) {
  const auto shown = shown_.find(window.id());
  if (shown != shown_.end()) add(shown->second.due, part);
}

void Screen::cursorChanged(const Cursor& cursor) {
  const auto found = std::find_if(std::begin(pointers), std::end(pointers), [&](const auto& pair) { return Cursor(pair.first) == cursor; });
  Pointer next(SDL_CreateSystemCursor(found == std::end(pointers) ? SDL_SYSTEM_CURSOR_ARROW : found->second));
  SDL_SetCursor(next.get());
  SDL_ShowCursor(cursor ? SDL_ENABLE : SDL_DISABLE);
  pointer_ = std::move(next);
}

void Screen::caretChanged(Window window, const Rect& client) {
  windowPainted(caretOf_, caret_);  // the picture has none
  const Window topLevel = topLevelOf(window);
  const Point corner = window.clientToScreen({});
  const Rect place = topLevel.getWindowRect();
  caretOf_ = topLevel;
  caret_ = client.isRectEmpty() ? client : client.offsetRect(corner.x - place.left, corner.y - place.top);
  caretSeen_ = true;
  caretTurned_ = SDL_GetTicks();
  windowPainted(caretOf_, caret_);
}

void Screen::clipboard(const std::string* text) {
  const std::string now = text ? CodePage::active().toUtf8(*text) : "";
  if (now == std::exchange(clipboard_, now)) return;
  SDL_SetClipboardText(now.c_str());
}

void Screen::copy(Window window, Shown& shown) {
  const Bitmap* const picture = windowSurface(window);
  if (!picture || shown.due.isRectEmpty()) return;
  SDL_Surface* const to = SDL_GetWindowSurface(shown.window.get());
  const Size size = picture->size();
  const Rect part = std::exchange(shown.due, {}).intersectRect({0, 0, size.cx, size.cy});
  if (!to || part.isRectEmpty()) return;
  const Surface from(SDL_CreateRGBSurfaceWithFormatFrom(const_cast<std::uint32_t*>(picture->pixels()), size.cx, size.cy, 32, size.cx * 4,
                                                        SDL_PIXELFORMAT_RGB888));
  SDL_Rect area{part.left, part.top, part.width(), part.height()}, target = area;
  SDL_BlitSurface(from.get(), &area, to, &target);
  const Rect caret = caretSeen_ && caretOf_ == window ? caret_.intersectRect(part) : Rect();
  const SDL_Rect line{caret.left, caret.top, caret.width(), caret.height()};
  if (!caret.isRectEmpty()) SDL_FillRect(to, &line, SDL_MapRGB(to->format, 0, 0, 0));
  SDL_UpdateWindowSurfaceRects(shown.window.get(), &area, 1);
}

void Screen::blinkCaret() {
  if (caret_.isRectEmpty() || SDL_GetTicks() - caretTurned_ < blink) return;
  caretTurned_ = SDL_GetTicks();
  caretSeen_ = !caretSeen_;
  windowPainted(caretOf_, caret_);
}

// ---- in

void Screen::poll(int milliseconds) {
  blinkCaret();
  for (auto& [id, shown] : shown_) copy(Window(id), shown);
  const int longest = caret_.isRectEmpty() ? milliseconds : milliseconds < 0 ? int(blink) : std::min(milliseconds, int(blink));
  if (longest > 0) SDL_WaitEventTimeout(nullptr, longest);
  if (longest < 0) SDL_WaitEvent(nullptr);
  for (SDL_Event event; SDL_PollEvent(&event);) take(event);
  if (std::exchange(left_, false) && !SDL_GetKeyboardFocus()) activationInput({});
}

Window Screen::find(std::uint32_t screenId) const {
  for (const auto& [id, shown] : shown_) {
    if (SDL_GetWindowID(shown.window.get()) == screenId) return Window(id);
  }
  return {};
}

void Screen::take(const SDL_Event& event) {
  const auto onScreen = [&](std::uint32_t screenId, int x, int y) {
    const Rect place = find(screenId).getWindowRect();
    return Point{place.left + x, place.top + y};
  };
  switch (event.type) {
    case SDL_WINDOWEVENT:
      return take(event.window);
    case SDL_KEYDOWN: {
      // What the key writes comes right behind it.
      SDL_Event next;
      const bool writes = SDL_PeepEvents(&next, 1, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) == 1 && next.type == SDL_TEXTINPUT;
      if (writes) SDL_PollEvent(&next);
      return keyInput(keyOf(event.key.keysym), true, writes ? charactersOf(next.text.text) : "");
    }
    case SDL_KEYUP:
      return keyInput(keyOf(event.key.keysym), false);
    case SDL_TEXTINPUT:
      return keyInput(0, true, charactersOf(event.text.text));
    case SDL_MOUSEMOTION:
      return mouseInput(onScreen(event.motion.windowID, event.motion.x, event.motion.y));
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      for (const auto& [button, key] : buttons) {
        if (event.button.button != button) continue;
        SDL_CaptureMouse(SDL_bool(event.type == SDL_MOUSEBUTTONDOWN));  // a drag may leave the window
        mouseInput(onScreen(event.button.windowID, event.button.x, event.button.y), key, event.type == SDL_MOUSEBUTTONDOWN);
      }
      return;
    case SDL_MOUSEWHEEL:
      if (event.wheel.y) wheelInput(event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -event.wheel.y : event.wheel.y);
      return;
    case SDL_CLIPBOARDUPDATE:
      return takeClipboard();
  }
}

void Screen::take(const SDL_WindowEvent& event) {
  const Window window = find(event.windowID);
  if (!window) return;
  switch (event.event) {
    case SDL_WINDOWEVENT_CLOSE:
      if (window.isWindowEnabled()) return window.postMessage(WM_CLOSE);
      return messageBeep();
    case SDL_WINDOWEVENT_MOVED:
    case SDL_WINDOWEVENT_SIZE_CHANGED:
      return takePlace(window);
    case SDL_WINDOWEVENT_EXPOSED:
      return windowPainted(window, {0, 0, window.getWindowRect().width(), window.getWindowRect().height()});
    case SDL_WINDOWEVENT_FOCUS_GAINED:
      return activationInput(window);
    case SDL_WINDOWEVENT_FOCUS_LOST:
      left_ = true;
  }
}

void Screen::takePlace(Window window) {
  Shown& shown = shown_.at(window.id());
  int x, y, width, height;
  SDL_GetWindowPosition(shown.window.get(), &x, &y);
  SDL_GetWindowSize(shown.window.get(), &width, &height);
  const Rect place{x, y, x + width, y + height};
  if (place == shown.place) return;
  shown.place = place;  // so that `changed` does not send it back
  add(shown.due, {0, 0, width, height});
  window.moveWindow(x, y, width, height);
}

void Screen::takeClipboard() {
  const std::unique_ptr<char, Ends<void, SDL_free>> text(SDL_GetClipboardText());
  if (!text || !*text || clipboard_ == text.get()) return;
  clipboard_ = text.get();
  setClipboardData({{CF_TEXT, CodePage::active().fromUtf8(clipboard_)}});
}

std::unique_ptr<Screen> screen;

}  // namespace

bool openScreen() {
  if (screen) return true;
  const char* const displays[] = {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"};
  if (std::none_of(std::begin(displays), std::end(displays), [](const char* name) { return getenv(name); })) return false;
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
  SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
  if (SDL_InitSubSystem(SDL_INIT_VIDEO)) return false;
  screen = std::make_unique<Screen>();
  setDisplay(screen.get());
  return true;
}

void closeScreen() {
  if (!screen) return;
  setDisplay(nullptr);
  screen.reset();
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

}  // namespace platform
