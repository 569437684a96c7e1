// The one caret. It lies over the picture of its window, never in it.
#include "platform/window/input.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

struct Caret {
  Window window;
  Size size;
  Point at;
  int hidden = 0;  // hiding it twice takes showing it twice
} caret;

}  // namespace

void notifyDisplayOfCaret() {
  if (!display()) return;
  const bool seen = caret.window && !caret.hidden;
  display()->caretChanged(caret.window,
                          seen ? Rect{caret.at.x, caret.at.y, caret.at.x + caret.size.cx, caret.at.y + caret.size.cy} : Rect());
}

void Window::createCaret(int width, int height) const {
  destroyCaret();
  if (!isWindow()) return;
  caret = {*this, {std::max(1, width), std::max(1, height)}, {}, 1};
}

void Window::showCaret() const {
  if (caret.window != *this || !caret.hidden) return;
  caret.hidden--;
  notifyDisplayOfCaret();
}

void Window::hideCaret() const {
  if (caret.window != *this) return;
  caret.hidden++;
  notifyDisplayOfCaret();
}

void setCaretPos(Point client) {
  caret.at = client;
  notifyDisplayOfCaret();
}

Point getCaretPos() { return caret.at; }

void destroyCaret() {
  if (!caret.window) return;
  caret.hidden = 1;
  notifyDisplayOfCaret();
  caret = {};
}

void forgetCaret(Window window) {
  if (caret.window == window) destroyCaret();
}

}  // namespace platform
