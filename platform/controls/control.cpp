#include "platform/controls/control.h"

namespace platform {

Param Control::handle(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_SETFONT:
      font = Font::fromHandle(wParam);
      if (lParam) window.invalidateRect();
      return 0;
    case WM_GETFONT:
      return font.handle();
    case WM_SETTEXT: {
      const Param answer = defWindowProc(window, message, wParam, lParam);
      window.invalidateRect();
      return answer;
    }
    case WM_ENABLE:
      window.invalidateRect();
      return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      window.invalidateRect();
      redrawAround();
      return 0;
    case WM_SHOWWINDOW:
    case WM_MOVE:
    case WM_SIZE:
      redrawAround();
      break;
  }
  return defWindowProc(window, message, wParam, lParam);
}

void Control::report(int code) const {
  window.getParent().sendMessage(WM_COMMAND, makeParam(int(window.getWindowLong(GWL_ID)), code), window.id());
}

Brush Control::askColors(Dc& dc, unsigned message) const {
  const Window parent = window.getParent();
  Param brush = parent.sendMessage(message, param(&dc), window.id());
  if (!brush) brush = defWindowProc(parent, message, param(&dc), window.id());
  return brush ? Brush::fromHandle(brush) : Brush::null();
}

Param Control::erase(Dc& dc, unsigned message) const {
  const Brush brush = askColors(dc, message);
  dc.fillRect(window.getClientRect(), brush);
  return 1;
}

int Control::barTarget(int bar, Param wParam, int line) const {
  const ScrollInfo now = window.getScrollInfo(bar);
  const int code = loWord(wParam), position = hiWord(wParam);
  const std::pair<int, int> targets[] = {{SB_LINEUP, now.pos - line},
                                         {SB_LINEDOWN, now.pos + line},
                                         {SB_PAGEUP, now.pos - now.page},
                                         {SB_PAGEDOWN, now.pos + now.page},
                                         {SB_THUMBTRACK, position},
                                         {SB_THUMBPOSITION, position},
                                         {SB_TOP, now.min},
                                         {SB_BOTTOM, now.max}};
  for (const auto& [of, target] : targets) {
    if (code == of) return std::max(0, target);
  }
  return now.pos;
}

void Control::redrawAround() {
  if (!(style() & roomyStyle)) return;
  const Window parent = window.getParent();
  const Point corner = parent.screenToClient({});
  const Rect now = window.getWindowRect().offsetRect(corner.x, corner.y).inflateRect(2, 2);
  parent.invalidateRect(around_);
  if (now != around_) parent.invalidateRect(now);
  around_ = now;
}

}  // namespace platform
