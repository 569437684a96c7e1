#include "platform/screen/testing/xserver.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <signal.h>
#include <stdlib.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace platform {

struct XServer::Connection {
  pid_t process = 0;
  Display* display = nullptr;
  ::Window window = 0;

  template <class Event>
  Event begin(int type) const {
    Event event{};
    event.type = type;
    event.display = display;
    event.window = window;
    return event;
  }
  template <class Event>
  void send(const Event& part, long mask) const {
    XEvent event{};
    std::memcpy(&event, &part, sizeof part);
    XSendEvent(display, window, false, mask, &event);
    XSync(display, false);
  }
};

XServer::XServer() : to_(std::make_unique<Connection>()) {
  int ends[2];
  if (pipe(ends)) return;
  to_->process = fork();
  if (!to_->process) {
    prctl(PR_SET_PDEATHSIG, SIGTERM);  // a test that is broken off leaves no server behind
    const std::string end = std::to_string(ends[1]);
    execlp("Xvfb", "Xvfb", "-displayfd", end.c_str(), "-screen", "0", "900x700x24", "-nolisten", "tcp", nullptr);
    _exit(1);
  }
  close(ends[1]);
  char number[16] = {};
  if (read(ends[0], number, sizeof number - 1) > 0) {
    setenv("DISPLAY", (":" + std::to_string(atoi(number))).c_str(), 1);
    to_->display = XOpenDisplay(nullptr);
  }
  close(ends[0]);
}

XServer::~XServer() {
  if (to_->display) XCloseDisplay(to_->display);
  if (to_->process <= 0) return;
  kill(to_->process, SIGTERM);
  waitpid(to_->process, nullptr, 0);
}

XServer::operator bool() const { return to_->display; }

bool XServer::focusWindow(std::string_view title) {
  ::Window root, parent, *windows = nullptr;
  unsigned count = 0;
  XQueryTree(to_->display, DefaultRootWindow(to_->display), &root, &parent, &windows, &count);
  to_->window = 0;
  for (unsigned at = 0; at < count; at++) {
    char* name = nullptr;
    if (!XFetchName(to_->display, windows[at], &name)) continue;
    if (name == title) to_->window = windows[at];
    XFree(name);
  }
  if (windows) XFree(windows);
  if (!to_->window) return false;
  XSetInputFocus(to_->display, to_->window, RevertToParent, CurrentTime);
  XSync(to_->display, false);
  return true;
}

void XServer::type(std::string_view letters) {
  for (const char letter : letters) {
    for (const int type : {KeyPress, KeyRelease}) {
      auto key = to_->begin<XKeyEvent>(type);
      key.keycode = XKeysymToKeycode(to_->display, KeySym(letter));
      to_->send(key, type == KeyPress ? KeyPressMask : KeyReleaseMask);
    }
  }
}

void XServer::click(Point at, unsigned button) {
  XWarpPointer(to_->display, 0, to_->window, 0, 0, 0, 0, at.x, at.y);
  for (const int type : {ButtonPress, ButtonRelease}) {
    auto press = to_->begin<XButtonEvent>(type);
    press.x = at.x;
    press.y = at.y;
    press.button = button;
    to_->send(press, type == ButtonPress ? ButtonPressMask : ButtonReleaseMask);
  }
}

void XServer::resize(int width, int height) {
  XResizeWindow(to_->display, to_->window, unsigned(width), unsigned(height));
  XSync(to_->display, false);
}

void XServer::requestClose() {
  auto message = to_->begin<XClientMessageEvent>(ClientMessage);
  message.message_type = XInternAtom(to_->display, "WM_PROTOCOLS", false);
  message.format = 32;
  message.data.l[0] = long(XInternAtom(to_->display, "WM_DELETE_WINDOW", false));
  to_->send(message, 0);
}

int XServer::countDifferentPixels(const Bitmap& picture) {
  const Size size = picture.size();
  XImage* const image = XGetImage(to_->display, to_->window, 0, 0, unsigned(size.cx), unsigned(size.cy), AllPlanes, ZPixmap);
  if (!image) return -1;
  int different = 0;
  for (int y = 0; y < size.cy; y++) {
    for (int x = 0; x < size.cx; x++) {
      different += (XGetPixel(image, x, y) & 0xFFFFFF) != (picture.pixels()[y * size.cx + x] & 0xFFFFFF);
    }
  }
  XDestroyImage(image);
  return different;
}

}  // namespace platform
