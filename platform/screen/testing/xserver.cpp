#include "platform/screen/testing/xserver.h"

#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/Xrandr.h>
#include <X11/keysym.h>
#include <signal.h>
#include <stdio.h>
#include <stdlib.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <iterator>
#include <span>

namespace platform {
namespace {

// Replaces the forked process by Xvfb, which writes its display number to the pipe once it accepts connections.
[[noreturn]] void execXvfb(int pipeDescriptor) {
  // The server must not outlive a test that crashes or is killed.
  prctl(PR_SET_PDEATHSIG, SIGTERM);

  const std::string descriptor = std::to_string(pipeDescriptor);
  const std::string geometry = std::to_string(XServer::screenSize.cx) + "x" + std::to_string(XServer::screenSize.cy) + "x24";
  execlp("Xvfb", "Xvfb", "-displayfd", descriptor.c_str(), "-screen", "0", geometry.c_str(), "-nolisten", "tcp", nullptr);
  _exit(1);
}

// Reads up to the first line break or the end of the input.
std::string readLine(int descriptor) {
  std::string line;
  char byte = 0;
  while (read(descriptor, &byte, 1) == 1 && byte != '\n') line += byte;
  return line;
}

bool isViewable(::Display* display, ::Window window) {
  XWindowAttributes attributes;
  return XGetWindowAttributes(display, window, &attributes) && attributes.map_state == IsViewable;
}

}  // namespace

struct XServer::Connection {
  pid_t serverProcess = 0;
  ::Display* display = nullptr;
  ::Window window = 0;

  template <class Event>
  Event makeEvent(int type) const {
    Event event{};
    event.type = type;
    event.display = display;
    event.window = window;
    return event;
  }

  template <class Event>
  void send(const Event& event, long eventMask) const {
    XEvent anyEvent{};
    std::memcpy(&anyEvent, &event, sizeof event);
    XSendEvent(display, window, /*propagate=*/False, eventMask, &anyEvent);
    sync();
  }

  // Waits until the server has processed all requests.
  void sync() const { XSync(display, /*discard=*/False); }

  Atom atom(const char* name) const { return XInternAtom(display, name, /*only_if_exists=*/False); }

  void sendKey(int eventType, KeyCode key) const {
    auto event = makeEvent<XKeyEvent>(eventType);
    event.keycode = key;

    // The server names the layout that the user has switched to.
    XkbStateRec state{};
    XkbGetState(display, XkbUseCoreKbd, &state);
    event.state = XkbBuildCoreState(0, state.group);
    send(event, eventType == KeyPress ? KeyPressMask : KeyReleaseMask);
  }

  void pressKey(KeySym symbol) const {
    for (const int eventType : {KeyPress, KeyRelease}) sendKey(eventType, XKeysymToKeycode(display, symbol));
  }

  // A key with a second symbol gives the keyboard a second layout.
  void changeKey(int key, KeySym symbol, KeySym symbolInSecondLayout = NoSymbol) const {
    KeySym symbols[] = {symbol, NoSymbol, symbolInSecondLayout, NoSymbol};
    XChangeKeyboardMapping(display, key, int(std::size(symbols)), symbols, /*num_codes=*/1);
    sync();
  }

  // The American keyboard has no such key, so one that is not needed becomes it.
  void addKey(KeySym symbol) const {
    int firstKeycode = 0;
    int lastKeycode = 0;
    XDisplayKeycodes(display, &firstKeycode, &lastKeycode);
    changeKey(lastKeycode, symbol, XK_Cyrillic_io);
  }
};

XServer::XServer() : connection_(std::make_unique<Connection>()) {
  int pipeEnds[2];
  if (pipe(pipeEnds) != 0) return;
  const auto [readEnd, writeEnd] = pipeEnds;

  connection_->serverProcess = fork();
  if (connection_->serverProcess == 0) execXvfb(writeEnd);
  close(writeEnd);
  const std::string displayNumber = readLine(readEnd);
  close(readEnd);
  if (displayNumber.empty()) return;

  setenv("DISPLAY", (":" + displayNumber).c_str(), /*overwrite=*/1);
  connection_->display = XOpenDisplay(nullptr);
  if (connection_->display) connection_->addKey(XK_dead_caron);
}

XServer::~XServer() {
  if (connection_->display) XCloseDisplay(connection_->display);
  if (connection_->serverProcess <= 0) return;
  kill(connection_->serverProcess, SIGTERM);
  waitpid(connection_->serverProcess, nullptr, 0);
}

XServer::operator bool() const { return connection_->display != nullptr; }

bool XServer::focusWindow(std::string_view title) {
  ::Display* const display = connection_->display;

  // A window that vanished between two of these requests would be a fatal error, so other connections have to wait.
  XGrabServer(display);
  ::Window root = 0;
  ::Window parent = 0;
  ::Window* windows = nullptr;
  unsigned windowCount = 0;
  XQueryTree(display, DefaultRootWindow(display), &root, &parent, &windows, &windowCount);

  connection_->window = 0;
  for (const ::Window window : std::span(windows, windowCount)) {
    char* name = nullptr;
    if (!XFetchName(display, window, &name)) continue;
    if (name == title && isViewable(display, window)) connection_->window = window;
    XFree(name);
  }
  if (windows) XFree(windows);

  if (connection_->window) XSetInputFocus(display, connection_->window, RevertToParent, CurrentTime);
  XUngrabServer(display);
  connection_->sync();
  return connection_->window != 0;
}

std::string XServer::focusedTitle() const {
  ::Window window = 0;
  int revertTo = 0;
  XGetInputFocus(connection_->display, &window, &revertTo);
  char* name = nullptr;
  if (window <= PointerRoot || !XFetchName(connection_->display, window, &name)) return {};
  std::string title = name;
  XFree(name);
  return title;
}

void XServer::type(std::string_view characters) {
  for (const char character : characters) connection_->pressKey(KeySym(character));
}

void XServer::typeWithCaron(char letter) {
  connection_->pressKey(XK_dead_caron);
  connection_->pressKey(KeySym(letter));
}

void XServer::typeWithAltGr(std::string_view characters) {
  const KeyCode key = XKeysymToKeycode(connection_->display, XK_ISO_Level3_Shift);
  connection_->sendKey(KeyPress, key);
  type(characters);
  connection_->sendKey(KeyRelease, key);
}

void XServer::pressRightAlt() {
  XkbLockGroup(connection_->display, XkbUseCoreKbd, /*group=*/1);
  connection_->sendKey(KeyPress, XKeysymToKeycode(connection_->display, XK_Alt_R));
}

void XServer::releaseRightAltAsAltGr() {
  const KeyCode key = XKeysymToKeycode(connection_->display, XK_Alt_R);
  connection_->changeKey(key, XK_ISO_Level3_Shift);
  connection_->sendKey(KeyRelease, key);
}

void XServer::addMonitor(const Rect& area) {
  XRRMonitorInfo* const monitor = XRRAllocateMonitor(connection_->display, /*noutput=*/0);
  monitor->name = connection_->atom("Monitor");
  monitor->x = area.left;
  monitor->y = area.top;
  monitor->width = area.width();
  monitor->height = area.height();
  XRRSetMonitor(connection_->display, DefaultRootWindow(connection_->display), monitor);
  XRRFreeMonitors(monitor);
  connection_->sync();
}

void XServer::setDpi(int dpi) {
  const std::string resources = "Xft.dpi:\t" + std::to_string(dpi) + "\n";
  constexpr int bitsPerCharacter = 8;
  XChangeProperty(connection_->display, DefaultRootWindow(connection_->display), XA_RESOURCE_MANAGER, XA_STRING, bitsPerCharacter,
                  PropModeReplace, reinterpret_cast<const unsigned char*>(resources.data()), int(resources.size()));
  connection_->sync();
}

void XServer::click(Point point, Button button) {
  XWarpPointer(connection_->display, None, connection_->window, 0, 0, 0, 0, point.x, point.y);
  for (const int eventType : {ButtonPress, ButtonRelease}) {
    auto event = connection_->makeEvent<XButtonEvent>(eventType);
    event.x = point.x;
    event.y = point.y;
    event.button = button;
    connection_->send(event, eventType == ButtonPress ? ButtonPressMask : ButtonReleaseMask);
  }
}

void XServer::resize(int width, int height) {
  XResizeWindow(connection_->display, connection_->window, unsigned(width), unsigned(height));
  connection_->sync();
}

Size XServer::windowSize() const {
  XWindowAttributes attributes{};
  XGetWindowAttributes(connection_->display, connection_->window, &attributes);
  return {attributes.width, attributes.height};
}

void XServer::requestClose() {
  auto event = connection_->makeEvent<XClientMessageEvent>(ClientMessage);
  event.message_type = connection_->atom("WM_PROTOCOLS");
  event.format = 32;  // The data consists of 32-bit values.
  event.data.l[0] = long(connection_->atom("WM_DELETE_WINDOW"));
  connection_->send(event, NoEventMask);
}

bool XServer::turnsEffectsOff() const {
  Atom type = None;
  int bitsPerItem = 0;
  unsigned long itemCount = 0;
  unsigned long bytesLeft = 0;
  unsigned char* items = nullptr;
  XGetWindowProperty(connection_->display, connection_->window, connection_->atom("_NET_WM_BYPASS_COMPOSITOR"), 0, 1, /*delete=*/False,
                     XA_CARDINAL, &type, &bitsPerItem, &itemCount, &bytesLeft, &items);
  const bool isOff = itemCount == 1 && items[0] == 1;
  if (items) XFree(items);
  return isOff;
}

unsigned long XServer::colormap() const {
  XWindowAttributes attributes{};
  XGetWindowAttributes(connection_->display, connection_->window, &attributes);
  return attributes.colormap;
}

// The color gets its flags only if the server finds the colormap.
bool XServer::hasColormap(unsigned long colormap) const {
  XColor color{};
  XQueryColor(connection_->display, colormap, &color);
  return color.flags != 0;
}

int XServer::countDifferentPixels(const Bitmap& picture) {
  constexpr unsigned long colorBits = 0xFFFFFF;
  const Size size = picture.size();
  XImage* const image =
      XGetImage(connection_->display, connection_->window, 0, 0, unsigned(size.cx), unsigned(size.cy), AllPlanes, ZPixmap);
  if (!image) return -1;

  int count = 0;
  for (int y = 0; y < size.cy; y++) {
    for (int x = 0; x < size.cx; x++) {
      if ((XGetPixel(image, x, y) & colorBits) != (picture.pixels()[y * size.cx + x] & colorBits)) count++;
    }
  }
  XDestroyImage(image);
  return count;
}

// xclip stays in the background until it loses the clipboard or the server ends.
bool XServer::copyInOtherProgram(std::string_view text) {
  FILE* const xclip = popen("xclip -selection clipboard -in >/dev/null 2>&1", "w");
  if (!xclip) return false;
  const bool written = fwrite(text.data(), 1, text.size(), xclip) == text.size();
  return pclose(xclip) == 0 && written;
}

std::string XServer::pasteInOtherProgram() const {
  std::string text;
  FILE* const xclip = popen("timeout 10 xclip -selection clipboard -out", "r");
  if (!xclip) return text;
  for (int byte = fgetc(xclip); byte != EOF; byte = fgetc(xclip)) text += char(byte);
  pclose(xclip);
  return text;
}

}  // namespace platform
