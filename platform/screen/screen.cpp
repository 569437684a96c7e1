#include "platform/screen/screen.h"

#include <SDL.h>
#include <dlfcn.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/draw/device.h"
#include "platform/screen/keymap.h"
#include "platform/screen/x11/clipboard.h"
#include "platform/screen/x11/deadkeys.h"
#include "platform/screen/x11/enlargement.h"
#include "platform/screen/x11/monitors.h"
#include "platform/screen/x11/rightalt.h"
#include "platform/screen/x11/windows.h"
#include "platform/text/codepage.h"
#include "platform/window/display.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"

namespace platform {
namespace {

// The caret is alternately visible and invisible for this many milliseconds.
constexpr int caretBlinkTime = 530;

bool usesDriver(std::string_view name) { return SDL_GetCurrentVideoDriver() == name; }
bool usesX11() { return usesDriver("x11"); }

template <auto release>
struct SdlDeleter {
  void operator()(auto* object) const { release(object); }
};

using SdlWindow = std::unique_ptr<SDL_Window, SdlDeleter<destroySdlWindow>>;
using SdlSurface = std::unique_ptr<SDL_Surface, SdlDeleter<SDL_FreeSurface>>;
using SdlCursor = std::unique_ptr<SDL_Cursor, SdlDeleter<SDL_FreeCursor>>;
using SdlString = std::unique_ptr<char, SdlDeleter<SDL_free>>;

// The shapes that SDL lacks appear as the arrow.
SDL_SystemCursor systemCursorFor(const Cursor& cursor) {
  constexpr struct {
    CursorShape shape;
    SDL_SystemCursor systemCursor;
  } mappings[] = {
      {IDC_IBEAM, SDL_SYSTEM_CURSOR_IBEAM},
      {IDC_WAIT, SDL_SYSTEM_CURSOR_WAIT},
      {IDC_CROSS, SDL_SYSTEM_CURSOR_CROSSHAIR},
      {IDC_SIZENWSE, SDL_SYSTEM_CURSOR_SIZENWSE},
      {IDC_SIZENESW, SDL_SYSTEM_CURSOR_SIZENESW},
      {IDC_SIZEWE, SDL_SYSTEM_CURSOR_SIZEWE},
      {IDC_SIZENS, SDL_SYSTEM_CURSOR_SIZENS},
      {IDC_SIZEALL, SDL_SYSTEM_CURSOR_SIZEALL},
      {IDC_NO, SDL_SYSTEM_CURSOR_NO},
      {IDC_HAND, SDL_SYSTEM_CURSOR_HAND},
      {IDC_APPSTARTING, SDL_SYSTEM_CURSOR_WAITARROW},
  };
  for (const auto& mapping : mappings) {
    if (cursor == mapping.shape) return mapping.systemCursor;
  }
  return SDL_SYSTEM_CURSOR_ARROW;
}

SdlCursor createSdlCursor(const Cursor& cursor, Enlargement enlargement) {
  // The desktop enlarges those of the system itself.
  const Bitmap* const ownPicture = cursor.picture();
  if (!ownPicture) return SdlCursor(SDL_CreateSystemCursor(systemCursorFor(cursor)));

  const Bitmap picture = ownPicture->resize(enlargement.enlarge(ownPicture->size()));
  const Point hotSpot = enlargement.enlarge(cursor.hotSpot());

  // SDL only reads the pixels.
  const auto [width, height] = picture.size();
  const SdlSurface surface(SDL_CreateRGBSurfaceWithFormatFrom(const_cast<std::uint32_t*>(picture.pixels()), width, height, /*depth=*/32,
                                                              width * int(sizeof(std::uint32_t)), SDL_PIXELFORMAT_ARGB8888));
  return SdlCursor(SDL_CreateColorCursor(surface.get(), hotSpot.x, hotSpot.y));
}

// Converts a rectangle in the client area of a window to the pixels of its top-level window's surface.
Rect clientToSurface(Window window, const Rect& rect) {
  const Point clientOrigin = window.clientToScreen({});
  const Rect topLevelBounds = topLevelOf(window).getWindowRect();
  return rect.offsetRect(clientOrigin.x - topLevelBounds.left, clientOrigin.y - topLevelBounds.top);
}

// Returns 0 for a button that the window system does not know.
int virtualKeyForButton(int sdlButton) {
  switch (sdlButton) {
    case SDL_BUTTON_LEFT:
      return VK_LBUTTON;
    case SDL_BUTTON_RIGHT:
      return VK_RBUTTON;
    case SDL_BUTTON_MIDDLE:
      return VK_MBUTTON;
    default:
      return 0;
  }
}

SDL_Rect toSdlRect(const Rect& rect) { return {rect.left, rect.top, rect.width(), rect.height()}; }

Rect boundingBox(const Rect& a, const Rect& b) {
  if (a.isRectEmpty()) return b;
  if (b.isRectEmpty()) return a;
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

// SDL reports a key and the text that it produces as two consecutive events. This removes the second of them, if it is there.
std::string takeTextOfKey() {
  SDL_Event next;
  const bool hasText = SDL_PeepEvents(&next, 1, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) == 1 && next.type == SDL_TEXTINPUT;
  if (!hasText) return {};

  SDL_PollEvent(&next);
  return encodeTypedText(next.text.text);
}

// Ends the program after it has lost the connection to the screen.
[[noreturn]] void endWithoutScreen();

class SdlDisplay : public Display {
 public:
  explicit SdlDisplay(Enlargement enlargement) : enlargement_(enlargement) {}

  Enlargement enlargement() const override { return enlargement_; }
  void windowChanged(Window topLevel) override;
  void keyboardMoved(Window topLevel) override;
  void windowPainted(Window topLevel, const Rect& area) override;
  void cursorChanged(const Cursor& cursor) override;
  void caretChanged(Window window, const Rect& caret) override;
  void compositionAreaChanged(Window window, const Rect& area) override;
  std::vector<Rect> monitors() const override;
  void writeClipboard(const std::string& text) override;
  std::optional<std::string> readChangedClipboard() override;
  void poll(int milliseconds) override;

 private:
  // The counterpart of a visible top-level window on the desktop.
  struct DesktopWindow {
    SdlWindow handle;

    // These are the values that SDL has, but the bounds are not enlarged. They are compared with the window's so that only changes are
    // passed on, in either direction.
    Rect bounds;
    std::string title;

    // The part of the window's surface that has not been copied to the screen yet.
    Rect dirty;

    void invalidateAll() { dirty = {0, 0, bounds.width(), bounds.height()}; }
  };

  // Output.
  int desktopLength(int length) const { return std::max(1, enlargement_.enlarge(length)); }
  void createDesktopWindow(Window topLevel, DesktopWindow& desktop);
  void returnKeyboardToOwner(Window topLevel);
  void present(Window topLevel, DesktopWindow& desktop) const;
  void invalidateCaret() { windowPainted(caretTopLevel_, caretArea_); }
  void blinkCaret();

  bool isClipboardOwn();

  // Input.
  void waitForEvent(int milliseconds) const;
  void handleEvent(const SDL_Event& event);
  int virtualKeyOf(const SDL_KeyboardEvent& event);
  void handleMouseButton(const SDL_MouseButtonEvent& event) const;
  void handleWindowEvent(const SDL_WindowEvent& event);
  void adoptDesktopBounds(Window topLevel);
  Window findWindow(std::uint32_t sdlWindowId) const;
  Point toScreen(std::uint32_t sdlWindowId, Point point) const;

  // SDL counts the pixels of the screen, and the windows count their own.
  const Enlargement enlargement_;

  std::map<Param, DesktopWindow> desktopWindows_;
  SdlCursor cursor_;

  // The caret is in client pixels of its window, and empty if there is none. The area is the same in pixels of the surface.
  Window caretWindow_;
  Rect caret_;
  Window caretTopLevel_;
  Rect caretArea_;
  bool caretBlinkedOn_ = false;
  unsigned lastBlinkTime_ = 0;

  // The system's clipboard text as it was last read or written, in UTF-8.
  std::string knownClipboardText_;

  // Whether the clipboard of X11 has been ours when this was last checked.
  bool ownsX11Clipboard_ = false;

  // The next key event is the press of the right Alt key, and not of AltGr.
  bool pressesRightAlt_ = false;

  // One of our windows has lost the keyboard focus during the current poll.
  bool lostFocus_ = false;

  // The window that had the keyboard has been closed since the last poll, so SDL does not know yet that it is still ours.
  bool closedFocusedWindow_ = false;
};

// ---- Output

// A pop-up without a caption, such as a drop-down list, has no frame and does not take the focus.
bool isFramelessPopup(Window topLevel) {
  const auto style = unsigned(topLevel.getWindowLong(GWL_STYLE));
  return style & WS_POPUP && (style & WS_CAPTION) != WS_CAPTION;
}

// Without a window manager SDL gives the keyboard to every new window, and nobody would have it after such a pop-up has gone.
void SdlDisplay::returnKeyboardToOwner(Window topLevel) {
  const auto popup = desktopWindows_.find(topLevel.id());
  const auto owner = desktopWindows_.find(topLevelOf(topLevel.getParent()).id());
  if (!isFramelessPopup(topLevel) || popup == desktopWindows_.end() || owner == desktopWindows_.end()) return;
  if (SDL_GetKeyboardFocus() == popup->second.handle.get()) SDL_SetWindowInputFocus(owner->second.handle.get());
}

void SdlDisplay::windowChanged(Window topLevel) {
  if (!topLevel.isWindowVisible()) {
    returnKeyboardToOwner(topLevel);
    const bool hadKeyboard = SDL_GetKeyboardFocus();
    desktopWindows_.erase(topLevel.id());
    if (hadKeyboard && !SDL_GetKeyboardFocus()) closedFocusedWindow_ = true;
    return;
  }
  DesktopWindow& desktop = desktopWindows_[topLevel.id()];
  if (!desktop.handle) createDesktopWindow(topLevel, desktop);

  const Rect bounds = topLevel.getWindowRect();
  const Rect oldBounds = std::exchange(desktop.bounds, bounds);
  const Point position = enlargement_.enlarge(Point{bounds.left, bounds.top});
  if (bounds.left != oldBounds.left || bounds.top != oldBounds.top) SDL_SetWindowPosition(desktop.handle.get(), position.x, position.y);
  if (bounds.width() != oldBounds.width() || bounds.height() != oldBounds.height()) {
    SDL_SetWindowSize(desktop.handle.get(), desktopLength(bounds.width()), desktopLength(bounds.height()));
    desktop.invalidateAll();
  }

  std::string title = CodePage::active().toUtf8(topLevel.getWindowText());
  if (title != desktop.title) SDL_SetWindowTitle(desktop.handle.get(), title.c_str());
  desktop.title = std::move(title);
}

// The user must see where the typed text goes. The keyboard is never taken away from another program.
void SdlDisplay::keyboardMoved(Window topLevel) {
  const auto found = desktopWindows_.find(topLevel.id());
  if (found == desktopWindows_.end() || isFramelessPopup(topLevel)) return;

  SDL_Window* const desktopWindow = found->second.handle.get();
  SDL_Window* const previous = SDL_GetKeyboardFocus();
  if ((!previous && !closedFocusedWindow_) || previous == desktopWindow) return;
  SDL_RaiseWindow(desktopWindow);
  SDL_SetWindowInputFocus(desktopWindow);
}

void SdlDisplay::createDesktopWindow(Window topLevel, DesktopWindow& desktop) {
  const auto style = unsigned(topLevel.getWindowLong(GWL_STYLE));
  unsigned flags = 0;
  if (isFramelessPopup(topLevel)) {
    // SDL's own pop-ups break the connection to a Wayland compositor.
    flags = SDL_WINDOW_BORDERLESS | SDL_WINDOW_SKIP_TASKBAR;
    if (usesX11()) flags |= SDL_WINDOW_POPUP_MENU;
  } else if (style & WS_THICKFRAME) {
    flags = SDL_WINDOW_RESIZABLE;
  }

  const Rect bounds = topLevel.getWindowRect();
  const Point position = enlargement_.enlarge(Point{bounds.left, bounds.top});
  desktop.handle.reset(SDL_CreateWindow("", position.x, position.y, desktopLength(bounds.width()), desktopLength(bounds.height()), flags));
  desktop.bounds = bounds;
  desktop.invalidateAll();

  // This makes the window manager keep a dialog above its owner.
  const auto owner = desktopWindows_.find(topLevelOf(topLevel.getParent()).id());
  if (!isFramelessPopup(topLevel) && owner != desktopWindows_.end())
    SDL_SetWindowModalFor(desktop.handle.get(), owner->second.handle.get());
}

void SdlDisplay::windowPainted(Window topLevel, const Rect& area) {
  const auto found = desktopWindows_.find(topLevel.id());
  if (found != desktopWindows_.end()) found->second.dirty = boundingBox(found->second.dirty, area);
}

void SdlDisplay::cursorChanged(const Cursor& cursor) {
  // The previous cursor is freed only after SDL has stopped using it.
  SdlCursor newCursor = createSdlCursor(cursor, enlargement_);
  SDL_SetCursor(newCursor.get());
  SDL_ShowCursor(cursor ? SDL_ENABLE : SDL_DISABLE);
  cursor_ = std::move(newCursor);
}

void SdlDisplay::caretChanged(Window window, const Rect& caret) {
  invalidateCaret();

  caretWindow_ = window;
  caret_ = caret;
  caretTopLevel_ = topLevelOf(window);
  caretArea_ = clientToSurface(window, caret);

  // Blinking starts anew, so that the caret is visible while the user types.
  caretBlinkedOn_ = true;
  lastBlinkTime_ = SDL_GetTicks();
  invalidateCaret();

  // An input method takes the keys to itself while text is being composed, so it must know the place before the first of them.
  if (!caret.isRectEmpty()) compositionAreaChanged(window, caret);
}

void SdlDisplay::compositionAreaChanged(Window window, const Rect& area) {
  SDL_Rect onSurface = toSdlRect(enlargement_.enlarge(clientToSurface(window, area)));
  SDL_SetTextInputRect(&onSurface);
}

void SdlDisplay::blinkCaret() {
  if (caretArea_.isRectEmpty() || SDL_GetTicks() - lastBlinkTime_ < unsigned(caretBlinkTime)) return;
  lastBlinkTime_ = SDL_GetTicks();
  caretBlinkedOn_ = !caretBlinkedOn_;
  invalidateCaret();
}

// A caret may be as wide as a field, whose text has to stay readable. `source` has 32 bits for each pixel, and no padding.
void drawInverted(const SDL_Surface& source, const Rect& area, SDL_Surface& target) {
  if (area.isRectEmpty()) return;

  std::vector<std::uint32_t> inverted;
  for (int y = area.top; y < area.bottom; y++) {
    const std::uint32_t* const row = static_cast<const std::uint32_t*>(source.pixels) + std::size_t(y) * std::size_t(source.w);
    for (int x = area.left; x < area.right; x++) inverted.push_back(~row[x]);
  }

  const int bytesPerRow = area.width() * source.format->BytesPerPixel;
  const SdlSurface patch(SDL_CreateRGBSurfaceWithFormatFrom(inverted.data(), area.width(), area.height(), source.format->BitsPerPixel,
                                                            bytesPerRow, source.format->format));
  SDL_Rect targetArea = toSdlRect(area);
  SDL_BlitSurface(patch.get(), nullptr, &target, &targetArea);
}

// Copies the dirty part of the window's surface to the screen, and draws the caret on top.
void SdlDisplay::present(Window topLevel, DesktopWindow& desktop) const {
  const Bitmap* const surface = windowSurface(topLevel);
  if (!surface || desktop.dirty.isRectEmpty()) return;

  const Size size = surface->size();
  const Rect dirty = enlargement_.enlarge(std::exchange(desktop.dirty, {})).intersectRect({0, 0, size.cx, size.cy});
  SDL_Surface* const target = SDL_GetWindowSurface(desktop.handle.get());
  if (!target || dirty.isRectEmpty()) return;

  // The source surface only refers to the bitmap's pixels, and SDL does not write to it.
  constexpr int bitsPerPixel = 32;
  const int bytesPerRow = size.cx * bitsPerPixel / 8;
  void* const pixels = const_cast<std::uint32_t*>(surface->pixels());
  const SdlSurface source(SDL_CreateRGBSurfaceWithFormatFrom(pixels, size.cx, size.cy, bitsPerPixel, bytesPerRow, SDL_PIXELFORMAT_RGB888));
  const SDL_Rect area = toSdlRect(dirty);
  SDL_Rect targetArea = area;
  SDL_BlitSurface(source.get(), &area, target, &targetArea);

  if (caretBlinkedOn_ && caretTopLevel_ == topLevel) {
    for (const Rect& part : visibleOnSurface(caretWindow_, caret_).rects())
      drawInverted(*source, enlargement_.enlarge(part).intersectRect(dirty), *target);
  }
  SDL_UpdateWindowSurfaceRects(desktop.handle.get(), &area, 1);
}

std::vector<Rect> SdlDisplay::monitors() const {
  if (desktopWindows_.empty()) return {};
  std::vector<Rect> areas = readX11Monitors(desktopWindows_.begin()->second.handle.get());
  for (Rect& area : areas) area = enlargement_.reduce(area);
  return areas;
}

// ---- Clipboard

void SdlDisplay::writeClipboard(const std::string& text) {
  knownClipboardText_ = text;
  SDL_FlushEvent(SDL_CLIPBOARDUPDATE);
  ownsX11Clipboard_ = SDL_SetClipboardText(knownClipboardText_.c_str()) == 0 && usesX11();
}

std::optional<std::string> SdlDisplay::readChangedClipboard() {
  if (isClipboardOwn()) return std::nullopt;

  std::string text = usesX11() ? readX11Clipboard() : SdlString(SDL_GetClipboardText()).get();
  if (text == knownClipboardText_) return std::nullopt;

  knownClipboardText_ = std::move(text);
  return knownClipboardText_;
}

// Under X11, SDL's clipboard event comes only when another program takes the clipboard over from us.
bool SdlDisplay::isClipboardOwn() {
  if (!ownsX11Clipboard_) return false;
  SDL_PumpEvents();
  ownsX11Clipboard_ = !SDL_HasEvent(SDL_CLIPBOARDUPDATE);
  return ownsX11Clipboard_;
}

// ---- Input

void SdlDisplay::poll(int milliseconds) {
  blinkCaret();
  for (auto& [id, desktop] : desktopWindows_) present(Window(id), desktop);

  waitForEvent(milliseconds);
  closedFocusedWindow_ = false;
  SDL_Event event;
  while (SDL_PollEvent(&event)) handleEvent(event);

  // Only now is it clear whether the focus went to another of our windows or to another program.
  if (std::exchange(lostFocus_, false) && !SDL_GetKeyboardFocus()) activationInput({});
}

// The wait is short because a signal handler cannot wake SDL, and because a visible caret has to blink.
void SdlDisplay::waitForEvent(int milliseconds) const {
  int longestWait = 500;
  if (!caretArea_.isRectEmpty()) longestWait = std::clamp(caretBlinkTime - int(SDL_GetTicks() - lastBlinkTime_), 1, longestWait);
  if (milliseconds < 0 || milliseconds > longestWait) milliseconds = longestWait;
  if (milliseconds > 0) SDL_WaitEventTimeout(nullptr, milliseconds);
}

// Every release counts as that of Alt, because the layout may have changed since the press. After AltGr, this does no harm.
int SdlDisplay::virtualKeyOf(const SDL_KeyboardEvent& event) {
  const bool isAlt = std::exchange(pressesRightAlt_, false) || event.type == SDL_KEYUP;
  return isAlt && event.keysym.sym == SDLK_RALT ? VK_MENU : virtualKeyFor(event.keysym);
}

void SdlDisplay::handleEvent(const SDL_Event& event) {
  switch (event.type) {
    case SDL_SYSWMEVENT:
      // Only one event of X11 passes isNeededEvent.
      pressesRightAlt_ = true;
      return;
    case SDL_WINDOWEVENT:
      return handleWindowEvent(event.window);
    case SDL_KEYDOWN:
      return keyInput(virtualKeyOf(event.key), /*down=*/true, takeTextOfKey());
    case SDL_KEYUP:
      return keyInput(virtualKeyOf(event.key), /*down=*/false);
    case SDL_TEXTINPUT:
      // This text has no key of its own; it comes from an input method, for example.
      return keyInput(0, /*down=*/true, encodeTypedText(event.text.text));
    case SDL_MOUSEMOTION:
      return mouseInput(toScreen(event.motion.windowID, {event.motion.x, event.motion.y}));
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      return handleMouseButton(event.button);
    case SDL_MOUSEWHEEL:
      if (event.wheel.y) wheelInput(event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -event.wheel.y : event.wheel.y);
      return;
    case SDL_CLIPBOARDUPDATE:
      ownsX11Clipboard_ = false;
      return;
    case SDL_QUIT:
      // With the hints of setSdlHints, this means only that the connection to a Wayland compositor is lost.
      return endWithoutScreen();
  }
}

void SdlDisplay::handleMouseButton(const SDL_MouseButtonEvent& event) const {
  const int button = virtualKeyForButton(event.button);
  if (!button) return;

  // Capturing the mouse lets a drag continue outside the window.
  const bool down = event.type == SDL_MOUSEBUTTONDOWN;
  SDL_CaptureMouse(SDL_bool(down));
  mouseInput(toScreen(event.windowID, {event.x, event.y}), button, down);
}

void SdlDisplay::handleWindowEvent(const SDL_WindowEvent& event) {
  const Window topLevel = findWindow(event.windowID);
  if (!topLevel) return;

  switch (event.event) {
    case SDL_WINDOWEVENT_CLOSE:
      // A window that a modal dialog has disabled cannot be closed.
      if (!topLevel.isWindowEnabled()) return messageBeep();
      return topLevel.postMessage(WM_CLOSE);
    case SDL_WINDOWEVENT_MOVED:
    case SDL_WINDOWEVENT_SIZE_CHANGED:
      return adoptDesktopBounds(topLevel);
    case SDL_WINDOWEVENT_EXPOSED:
      return desktopWindows_.at(topLevel.id()).invalidateAll();
    case SDL_WINDOWEVENT_FOCUS_GAINED:
      return activationInput(isFramelessPopup(topLevel) && topLevel.getParent() ? topLevelOf(topLevel.getParent()) : topLevel);
    case SDL_WINDOWEVENT_FOCUS_LOST:
      lostFocus_ = true;
      return;
  }
}

// Moves and resizes the window after the user or the window manager has done so on the desktop.
void SdlDisplay::adoptDesktopBounds(Window topLevel) {
  DesktopWindow& desktop = desktopWindows_.at(topLevel.id());
  Point origin;
  Size size;
  SDL_GetWindowPosition(desktop.handle.get(), &origin.x, &origin.y);
  SDL_GetWindowSize(desktop.handle.get(), &size.cx, &size.cy);
  origin = enlargement_.reduce(origin);
  const Rect client = enlargement_.reduce(Rect{0, 0, size.cx, size.cy});
  const Rect bounds = client.offsetRect(origin.x, origin.y);
  if (bounds == desktop.bounds) return;

  // The bounds are recorded first, so that windowChanged does not send them back to SDL.
  desktop.bounds = bounds;
  desktop.invalidateAll();
  topLevel.moveWindow(origin.x, origin.y, client.right, client.bottom);
}

Window SdlDisplay::findWindow(std::uint32_t sdlWindowId) const {
  for (const auto& [id, desktop] : desktopWindows_) {
    if (SDL_GetWindowID(desktop.handle.get()) == sdlWindowId) return Window(id);
  }
  return {};
}

Point SdlDisplay::toScreen(std::uint32_t sdlWindowId, Point point) const {
  const Rect bounds = findWindow(sdlWindowId).getWindowRect();
  const auto [x, y] = enlargement_.reduce(point);
  return {bounds.left + x, bounds.top + y};
}

std::unique_ptr<SdlDisplay> sdlDisplay;

// SDL would wait forever for the lost server to close a window, so nothing that is destroyed at the end of the program may reach it.
void endWithoutScreen() {
  setDisplay(nullptr);
  static_cast<void>(sdlDisplay.release());
  std::fputs("The connection to the screen has been lost.\n", stderr);
  std::exit(EXIT_FAILURE);
}

// Without one of these variables SDL would fall back to a driver that shows nothing.
bool isDisplayConfigured() { return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY") || std::getenv("SDL_VIDEODRIVER"); }

// If the display of these variables does not answer, SDL also falls back, unless the user has named the driver.
bool isDisplayConnected() { return usesX11() || usesDriver("wayland") || std::getenv("SDL_VIDEODRIVER"); }

// SDL's defaults are meant for games. These make it behave as a library in a desktop application should.
void setSdlHints() {
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");

  // Otherwise KDE turns off the shadows and effects of the whole desktop while a window is open.
  SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");

  // Input methods are to show the text that is being composed themselves.
  SDL_SetHint(SDL_HINT_IME_INTERNAL_EDITING, "1");
}

// Of the events of X11, only the press of the right Alt key is needed. Others come whenever the mouse moves, even over other programs.
int isNeededEvent(void* /*unused*/, SDL_Event* event) { return event->type != SDL_SYSWMEVENT || isRightAltPress(*event->syswm.msg); }

bool startSdl() {
  const DeadKeyLocale locale;
  return SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
}

using XErrorHandler = int (*)(void* display, void* error);
using XConnectionLossHandler = int (*)(void* display);

int ignoreXError(void* /*display*/, void* /*error*/) { return 0; }
int onXConnectionLoss(void* /*display*/) { endWithoutScreen(); }

// Calls the function of Xlib that sets a handler. Returns the previous handler, or null if SDL does not use X11.
template <class Handler>
Handler setXHandler(const char* function, Handler handler) {
  void* const library = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD);
  if (!library) return nullptr;
  const auto setHandler = reinterpret_cast<Handler (*)(Handler)>(dlsym(library, function));
  const Handler previous = setHandler ? setHandler(handler) : nullptr;
  dlclose(library);
  return previous;
}

// The handlers from before openScreen. Xlib's own one for errors ends the program, and unsaved changes are lost.
XErrorHandler previousXErrorHandler = nullptr;
XConnectionLossHandler previousXConnectionLossHandler = nullptr;

void adoptScreenSize(Enlargement enlargement) {
  SDL_Rect bounds{};
  SDL_GetDisplayBounds(0, &bounds);
  const Rect area = enlargement.reduce(Rect{0, 0, bounds.w, bounds.h});
  Device device = screenDevice();
  device.horzRes = area.right;
  device.vertRes = area.bottom;
  device.physicalWidth = area.right;
  device.physicalHeight = area.bottom;
  setScreenDevice(device);
}

}  // namespace

bool openScreen() {
  if (sdlDisplay) return true;
  if (!isDisplayConfigured()) return false;

  setSdlHints();
  if (!startSdl()) return false;
  if (!isDisplayConnected()) {
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return false;
  }

  // X11 shows the pixels of a window without the help of the graphics card. Wayland cannot, and would show no window at all.
  if (usesX11()) SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");

  // SDL reports Alt and AltGr as the same key, and only the events of X11 tell them apart.
  SDL_SetEventFilter(isNeededEvent, nullptr);
  SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);

  // SDL wakes itself up by a message to the active window, on a connection of its own. When that window closes at the same moment, the
  // server refuses the message, which does no harm.
  previousXErrorHandler = setXHandler("XSetErrorHandler", ignoreXError);
  previousXConnectionLossHandler = setXHandler("XSetIOErrorHandler", onXConnectionLoss);

  // A Wayland compositor enlarges windows itself.
  const Enlargement enlargement = usesX11() ? readX11Enlargement() : Enlargement();
  adoptScreenSize(enlargement);
  sdlDisplay = std::make_unique<SdlDisplay>(enlargement);
  setDisplay(sdlDisplay.get());
  return true;
}

void closeScreen() {
  if (!sdlDisplay) return;
  setDisplay(nullptr);
  sdlDisplay.reset();
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
  setXHandler("XSetErrorHandler", previousXErrorHandler);
  setXHandler("XSetIOErrorHandler", previousXConnectionLossHandler);
}

}  // namespace platform
