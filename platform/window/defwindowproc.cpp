// What a window does with messages that its class leaves to us.
#include "platform/window/input.h"
#include "platform/window/scrollbar.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

Param eraseBackground(Window window, Dc& dc) {
  const std::optional<Brush>& background = window.getClass().background;
  if (background) dc.fillRect(window.getClientRect(), *background);
  return background.has_value();
}

Param copyText(const WindowState& state, std::size_t size, char* into) {
  if (!size) return 0;
  const std::size_t count = state.text.copy(into, size - 1);
  into[count] = '\0';
  return Param(count);
}

void setText(Window window, WindowState& state, Param text) {
  state.text = text ? &object<const char>(text) : "";
  if (state.isTopLevel) notifyDisplay(window);
}

Param hitCode(Window window, const WindowState& state, Point screen) {
  const Point inClient = window.screenToClient(screen);
  const Rect client = clientArea(state);
  const Point point{inClient.x + client.left, inClient.y + client.top};
  if (client.ptInRect(point)) return HTCLIENT;
  if (scrollBarArea(state, SB_HORZ).ptInRect(point)) return HTHSCROLL;
  return scrollBarArea(state, SB_VERT).ptInRect(point) ? HTVSCROLL : HTBORDER;
}

Param setPointer(Window window, Window over, Window parent, int hit, Param lParam) {
  if (parent && parent.sendMessage(WM_SETCURSOR, over.id(), lParam)) return 1;
  if (over != window) return 0;  // asked for a child, which knows its own pointer
  const Cursor& cursor = window.getClass().cursor;
  if (hit != HTCLIENT) {
    setCursor(IDC_ARROW);
  } else if (cursor) {
    setCursor(cursor);
  }
  return 0;
}

Param controlColors(unsigned message, Dc& dc) {
  const bool field = message == WM_CTLCOLOREDIT || message == WM_CTLCOLORLISTBOX;
  const Color background = getSysColor(field ? COLOR_WINDOW : COLOR_BTNFACE);
  dc.setTextColor(getSysColor(COLOR_WINDOWTEXT));
  dc.setBkColor(background);
  return Brush(background).handle();
}

void setRedraw(Window window, WindowState& state, bool on) {
  state.redrawEnabled = on;
  if (on) drawFrame(window);
}

}  // namespace

Param defWindowProc(Window window, unsigned message, Param wParam, Param lParam) {
  WindowState* state = findState(window);
  if (!state) return 0;
  const Window parent = state->isTopLevel ? Window() : state->parent;
  switch (message) {
    case WM_ERASEBKGND:
      return eraseBackground(window, object<Dc>(wParam));
    case WM_PAINT:
      window.beginPaint();
      return 0;
    case WM_SETTEXT:
      setText(window, *state, lParam);
      return 1;
    case WM_GETTEXT:
      return copyText(*state, std::size_t(wParam), &object<char>(lParam));
    case WM_GETTEXTLENGTH:
      return Param(state->text.size());
    case WM_SETREDRAW:
      setRedraw(window, *state, wParam);
      return 0;
    case WM_SETCURSOR:
      return setPointer(window, Window(wParam), parent, std::int16_t(loWord(lParam)), lParam);
    case WM_MOUSEACTIVATE:
      if (const Param answer = parent.sendMessage(message, wParam, lParam)) return answer;
      return MA_ACTIVATE;
    case WM_NCHITTEST:
      return hitCode(window, *state, pointOf(lParam));
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONDBLCLK:
      if (wParam == HTHSCROLL || wParam == HTVSCROLL) pressScrollBar(window, wParam == HTVSCROLL ? SB_VERT : SB_HORZ, pointOf(lParam));
      return 0;
    case WM_MOUSEWHEEL:
      return parent.sendMessage(message, wParam, lParam);
    case WM_CANCELMODE:
      releaseCapture();
      cancelScrollBar(window);
      return 0;
    case WM_CLOSE:
      window.destroyWindow();
      return 0;
    case WM_SYSCOMMAND:
      if ((wParam & 0xFFF0) == SC_CLOSE) window.sendMessage(WM_CLOSE);
      return 0;
    case WM_SYSCHAR:
      window.sendMessage(WM_SYSCOMMAND, SC_KEYMENU, wParam);
      return 0;
    case WM_SYSKEYDOWN:
      if (wParam == VK_F4) topLevelOf(window).sendMessage(WM_SYSCOMMAND, SC_CLOSE);
      return 0;
    case WM_CTLCOLORMSGBOX:
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSCROLLBAR:
    case WM_CTLCOLORSTATIC:
      return controlColors(message, object<Dc>(wParam));
    case WM_QUERYENDSESSION:
      return 1;
    default:
      return 0;
  }
}

}  // namespace platform
