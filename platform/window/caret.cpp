// The text caret. The display draws it on top of the window's pixels, so painting never has to hide it.
#include <algorithm>

#include "platform/window/input.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

struct Caret {
  Window owner{};
  Size size{};
  Point position{};

  // The number of showCaret calls that it takes to make the caret visible.
  int hideCount = 1;
};

Caret caret;

}  // namespace

void notifyDisplayOfCaret() {
  if (!currentDisplay()) return;
  const bool isVisible = caret.owner && caret.hideCount == 0;
  const Rect area = Rect{0, 0, caret.size.cx, caret.size.cy}.offsetRect(caret.position.x, caret.position.y);
  currentDisplay()->caretChanged(caret.owner, isVisible ? area : Rect());
}

void Window::createCaret(int width, int height) const {
  if (!isWindow()) return;
  destroyCaret();
  caret = {.owner = *this, .size = {std::max(1, width), std::max(1, height)}};
}

void Window::showCaret() const {
  if (caret.owner != *this || caret.hideCount == 0) return;
  caret.hideCount--;
  notifyDisplayOfCaret();
}

void Window::hideCaret() const {
  if (caret.owner != *this) return;
  caret.hideCount++;
  notifyDisplayOfCaret();
}

void setCaretPos(Point client) {
  caret.position = client;
  notifyDisplayOfCaret();
}

Point getCaretPos() { return caret.position; }

void destroyCaret() {
  if (!caret.owner) return;
  caret.owner.hideCaret();
  caret = {};
}

void setCompositionWindow(Window window, Point client, const Font& font) {
  if (!currentDisplay() || !window.isWindow()) return;
  const TextMetrics& metrics = font.getTextMetrics();
  currentDisplay()->compositionAreaChanged(window, Rect{0, 0, metrics.aveCharWidth, metrics.height}.offsetRect(client.x, client.y));
}

void dropCaret(Window destroyed) {
  if (caret.owner == destroyed) destroyCaret();
}

}  // namespace platform
