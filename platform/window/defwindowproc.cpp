// The default handling of messages that a window procedure does not handle itself.
#include <cstddef>
#include <cstdint>
#include <optional>

#include "platform/window/input.h"
#include "platform/window/scrollbar.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

// The low four bits of a WM_SYSCOMMAND code are reserved.
constexpr Param systemCommandMask = 0xFFF0;

// Returns whether the background was erased.
bool eraseWithClassBrush(Window window, Dc& dc) {
  const std::optional<Brush>& background = window.getClass().background;
  if (background) dc.fillRect(window.getClientRect(), *background);
  return background.has_value();
}

// Copies as much of the text as fits together with a terminating zero, and returns the length copied.
Param copyWindowText(const WindowState& state, Param bufferSize, Param buffer) {
  if (bufferSize <= 0) return 0;
  char* const bytes = &object<char>(buffer);
  const std::size_t length = state.text.copy(bytes, std::size_t(bufferSize) - 1);
  bytes[length] = '\0';
  return Param(length);
}

Param hitTestCode(Window window, const WindowState& state, Point screen) {
  const Point point = screenToWindow(window, screen);
  if (clientArea(state).ptInRect(point)) return HTCLIENT;
  if (scrollBarArea(state, SB_HORZ).ptInRect(point)) return HTHSCROLL;
  if (scrollBarArea(state, SB_VERT).ptInRect(point)) return HTVSCROLL;
  return HTBORDER;
}

// The parent may choose the cursor first. If no ancestor does, the window under the pointer uses the cursor of its class.
Param chooseCursor(Window window, Window parent, Param wParam, Param lParam) {
  if (parent.sendMessage(WM_SETCURSOR, wParam, lParam)) return 1;

  const Window underPointer(wParam);
  if (window != underPointer) return 0;

  const int hitCode = std::int16_t(loWord(lParam));
  const Cursor cursor = hitCode == HTCLIENT ? window.getClass().cursor : Cursor(IDC_ARROW);
  if (cursor) setCursor(cursor);
  return 0;
}

// Sets the standard text colors and returns the handle of the background brush.
Param applyControlColors(Dc& dc, Color background) {
  dc.setTextColor(getSysColor(COLOR_WINDOWTEXT));
  dc.setBkColor(background);
  return Brush(background).handle();
}

}  // namespace

Param defWindowProc(Window window, unsigned message, Param wParam, Param lParam) {
  WindowState* state = findState(window);
  if (!state) return 0;

  // Some messages are passed on to the parent, but never to the owner of a pop-up.
  const Window parent = state->isTopLevel ? Window() : state->parent;

  switch (message) {
    case WM_ERASEBKGND:
      return eraseWithClassBrush(window, object<Dc>(wParam));
    case WM_PAINT:
      window.beginPaint();
      return 0;
    case WM_SETREDRAW:
      state->redrawEnabled = wParam != 0;
      if (state->redrawEnabled) drawFrame(window);
      return 0;
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
      return applyControlColors(object<Dc>(wParam), getSysColor(COLOR_WINDOW));
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSCROLLBAR:
    case WM_CTLCOLORSTATIC:
      return applyControlColors(object<Dc>(wParam), getSysColor(COLOR_BTNFACE));

    case WM_SETTEXT:
      state->text = lParam ? &object<const char>(lParam) : "";
      if (state->isTopLevel) notifyDisplay(window);
      return 1;
    case WM_GETTEXT:
      return copyWindowText(*state, wParam, lParam);
    case WM_GETTEXTLENGTH:
      return Param(state->text.size());

    case WM_NCHITTEST:
      return hitTestCode(window, *state, pointOf(lParam));
    case WM_SETCURSOR:
      return chooseCursor(window, parent, wParam, lParam);
    case WM_MOUSEACTIVATE: {
      const Param parentResult = parent.sendMessage(message, wParam, lParam);
      return parentResult ? parentResult : MA_ACTIVATE;
    }
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONDBLCLK:
      if (wParam == HTHSCROLL) pressScrollBar(window, SB_HORZ, pointOf(lParam));
      if (wParam == HTVSCROLL) pressScrollBar(window, SB_VERT, pointOf(lParam));
      return 0;
    case WM_MOUSEWHEEL:
      return parent.sendMessage(message, wParam, lParam);
    case WM_CANCELMODE:
      releaseCapture();
      cancelScrollBar(window);
      return 0;

    case WM_SYSKEYDOWN:
      if (wParam == VK_F4) topLevelOf(window).sendMessage(WM_SYSCOMMAND, SC_CLOSE);
      return 0;
    case WM_SYSCHAR:
      window.sendMessage(WM_SYSCOMMAND, SC_KEYMENU, wParam);
      return 0;
    case WM_SYSCOMMAND:
      if ((wParam & systemCommandMask) == SC_CLOSE) window.sendMessage(WM_CLOSE);
      return 0;
    case WM_CLOSE:
      window.destroyWindow();
      return 0;
    case WM_QUERYENDSESSION:
      return 1;
    default:
      return 0;
  }
}

}  // namespace platform
