#include "platform/window/display.h"

#include "platform/window/clipboard.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

Display* current = nullptr;
Cursor pointerShape = IDC_ARROW;
std::map<unsigned, std::string> clipboard;

}  // namespace

Display* display() { return current; }

void notifyDisplay(Window topLevel) {
  if (current) current->windowChanged(topLevel);
}

void setDisplay(Display* display) {
  current = display;
  for (const Window window : Window().children()) notifyDisplay(window);
  if (current) current->cursorChanged(pointerShape);
}

const Bitmap* windowSurface(Window topLevel) {
  const WindowState* state = findState(topLevel);
  return state && state->surface ? &*state->surface : nullptr;
}

Cursor setCursor(const Cursor& cursor) {
  const bool same = cursor == pointerShape;
  const Cursor before = std::exchange(pointerShape, cursor);
  if (current && !same) current->cursorChanged(cursor);
  return before;
}

std::optional<std::string> getClipboardData(unsigned format) {
  auto found = clipboard.find(format);
  if (found == clipboard.end() && (format == CF_DIB || format == CF_BITMAP)) found = clipboard.find(format == CF_DIB ? CF_BITMAP : CF_DIB);
  return found == clipboard.end() ? std::nullopt : std::optional(found->second);
}

void setClipboardData(std::map<unsigned, std::string> formats) {
  clipboard = std::move(formats);
  const auto text = clipboard.find(CF_TEXT);
  if (current) current->clipboard(text == clipboard.end() ? nullptr : &text->second);
}

}  // namespace platform
