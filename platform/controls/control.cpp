#include "platform/controls/control.h"

#include <algorithm>
#include <cstdint>
#include <utility>

#include "platform/controls/controls.h"
#include "platform/window/input.h"

namespace platform {

Param Control::handleMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_SETFONT:
      font = Font::fromHandle(wParam);
      if (lParam) window.invalidateRect();
      return 0;
    case WM_GETFONT:
      return font.handle();
    case WM_SETTEXT:
      window.invalidateRect();
      break;
    case EM_SETTEXTAREA: {
      const TextArea area{.top = int(wParam), .height = int(lParam)};
      if (std::exchange(textArea_, area) != area) window.invalidateRect();
      return 0;
    }
    case WM_ENABLE:
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      window.invalidateRect();
      invalidateFieldFrame();
      return 0;
    case WM_SHOWWINDOW:
    case WM_MOVE:
    case WM_SIZE:
      invalidateFieldFrame();
      break;
  }
  return defWindowProc(window, message, wParam, lParam);
}

bool Control::hasFocus() const { return getFocus() == window; }

void Control::notifyParent(int code) const { window.getParent().sendMessage(WM_COMMAND, makeParam(controlId(), code), window.id()); }

void Control::requestItemDrawing(Dc& dc, const Rect& area, int item, unsigned state, Param data) const {
  const Dc::SavedState saved = dc.saveDC();
  dc.intersectClipRect(area);
  if (!window.isWindowEnabled()) state |= ODS_DISABLED;
  const DrawItem request{.control = window, .controlId = controlId(), .item = item, .state = state, .dc = dc, .rect = area, .data = data};
  window.getParent().sendMessage(WM_DRAWITEM, controlId(), param(&request));
}

Brush Control::requestColors(Dc& dc, unsigned colorMessage) const {
  const Window parent = window.getParent();
  Param brush = parent.sendMessage(colorMessage, param(&dc), window.id());
  if (!brush) brush = defWindowProc(parent, colorMessage, param(&dc), window.id());
  return brush ? Brush::fromHandle(brush) : Brush::null();
}

Param Control::eraseBackground(Dc& dc, unsigned colorMessage) const {
  const Brush brush = requestColors(dc, colorMessage);
  dc.fillRect(window.getClientRect(), brush);
  return 1;
}

Rect Control::textFrame() const {
  Rect frame = window.getClientRect();
  if (!textArea_) return frame;

  frame.top = textArea_->top;
  frame.bottom = frame.top + textArea_->height;
  return frame;
}

void Control::prepareText(Dc& dc, unsigned colorMessage) const {
  requestColors(dc, colorMessage);
  if (!window.isWindowEnabled()) dc.setTextColor(getSysColor(COLOR_GRAYTEXT));
  dc.selectObject(font);
  dc.setBkMode(TRANSPARENT);
}

int Control::requestedScrollPos(int bar, Param wParam, int lineStep) const {
  const ScrollInfo info = window.getScrollInfo(bar);
  const struct {
    int request;
    int position;
  } targets[] = {
      {SB_LINEUP, info.pos - lineStep},
      {SB_LINEDOWN, info.pos + lineStep},
      {SB_PAGEUP, info.pos - info.page},
      {SB_PAGEDOWN, info.pos + info.page},
      {SB_THUMBTRACK, hiWord(wParam)},
      {SB_THUMBPOSITION, hiWord(wParam)},
      {SB_TOP, info.min},
      {SB_BOTTOM, info.max},
  };
  for (const auto& target : targets) {
    if (target.request == loWord(wParam)) return std::max(0, target.position);
  }
  return info.pos;
}

// The frame shows whether the field is focused and enabled, and it lies outside the field, so the dialog has to repaint it.
void Control::invalidateFieldFrame() {
  if (!(style() & dialogFieldStyle)) return;

  const Window dialog = window.getParent();
  const Rect frame = boundsInParent(window).inflateRect(fieldFrameWidth, fieldFrameWidth);
  dialog.invalidateRect(fieldFrame_);
  if (frame != fieldFrame_) dialog.invalidateRect(frame);
  fieldFrame_ = frame;
}

std::string_view stringParam(Param address) { return address ? &object<const char>(address) : ""; }

int wheelScrollLines(Param wParam) {
  constexpr int linesPerNotch = 3;
  return std::int16_t(hiWord(wParam)) * linesPerNotch / WHEEL_DELTA;
}

Rect boundsInParent(Window child) {
  const Point offset = child.getParent().screenToClient({});
  return child.getWindowRect().offsetRect(offset.x, offset.y);
}

std::vector<Window> groupContaining(Window control) {
  std::vector<Window> group;
  bool containsControl = false;
  for (const Window sibling : control.getParent().children()) {
    if (sibling.getWindowLong(GWL_STYLE) & WS_GROUP) {
      if (containsControl) break;
      group.clear();
    }
    group.push_back(sibling);
    if (sibling == control) containsControl = true;
  }
  return group;
}

}  // namespace platform
