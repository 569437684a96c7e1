// A scroll bar that stands alone.
#include "platform/window/scrollbar.h"

#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/window/input.h"

namespace platform {
namespace {

class ScrollBar : public Control {
 public:
  ScrollBar(Window window, const CreateStruct&) : Control(window) {}

  Param handle(unsigned message, Param wParam, Param lParam) override {
    switch (message) {
      case WM_PAINT: {
        Paint paint = window.beginPaint();
        const Rect area = window.getClientRect();
        drawScrollBar(paint.dc, area, window, SB_CTL);
        if (getFocus() == window) paint.dc.drawFocusRect(area);
        return 0;
      }
      case WM_LBUTTONDOWN:
      case WM_LBUTTONDBLCLK:
        if (style() & WS_TABSTOP) window.setFocus();
        pressScrollBar(window, SB_CTL, window.clientToScreen(pointOf(lParam)));
        return 0;
      case WM_GETDLGCODE:
        return DLGC_WANTARROWS;
      case WM_KEYDOWN:
        for (const auto& [key, code] : codes) {
          if (wParam == key) step(code);
        }
        return 0;
    }
    return Control::handle(message, wParam, lParam);
  }

 private:
  static constexpr std::pair<int, int> codes[] = {{VK_UP, SB_LINEUP},      {VK_LEFT, SB_LINEUP},  {VK_DOWN, SB_LINEDOWN},
                                                  {VK_RIGHT, SB_LINEDOWN}, {VK_PRIOR, SB_PAGEUP}, {VK_NEXT, SB_PAGEDOWN},
                                                  {VK_HOME, SB_TOP},       {VK_END, SB_BOTTOM}};

  void step(int code) {
    const unsigned message = style() & 1 ? WM_VSCROLL : WM_HSCROLL;  // SBS_VERT
    window.getParent().sendMessage(message, code, window.id());
    window.getParent().sendMessage(message, SB_ENDSCROLL, window.id());
  }
};

}  // namespace

void registerScrollBar() { registerClass({.name = "scrollbar", .style = CS_HREDRAW | CS_VREDRAW, .proc = controlProc<ScrollBar>}); }

}  // namespace platform
