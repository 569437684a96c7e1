// The "scrollbar" control: a scroll bar that is a window of its own. Painting and mouse handling are shared with the bars at the
// edges of other windows; this class adds the focus and the keyboard.
#include "platform/window/scrollbar.h"

#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"

namespace platform {
namespace {

struct ScrollKey {
  int key;
  int request;
};

constexpr ScrollKey scrollKeys[] = {
    {VK_UP, SB_LINEUP},    {VK_LEFT, SB_LINEUP},   {VK_DOWN, SB_LINEDOWN}, {VK_RIGHT, SB_LINEDOWN},
    {VK_PRIOR, SB_PAGEUP}, {VK_NEXT, SB_PAGEDOWN}, {VK_HOME, SB_TOP},      {VK_END, SB_BOTTOM},
};

class ScrollBar : public Control {
 public:
  ScrollBar(Window window, const CreateStruct&) : Control(window) {}

  Param handleMessage(unsigned message, Param wParam, Param lParam) override {
    switch (message) {
      case WM_PAINT: {
        Paint painting = window.beginPaint();
        drawScrollBar(painting.dc, window.getClientRect(), window, SB_CTL);
        if (hasFocus()) painting.dc.drawFocusRect(window.getClientRect());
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
        for (const auto& [key, request] : scrollKeys) {
          if (wParam == key) requestScroll(request);
        }
        return 0;
    }
    return Control::handleMessage(message, wParam, lParam);
  }

 private:
  void requestScroll(int request) const {
    const unsigned message = style() & SBS_VERT ? WM_VSCROLL : WM_HSCROLL;
    window.getParent().sendMessage(message, request, window.id());
    window.getParent().sendMessage(message, SB_ENDSCROLL, window.id());
  }
};

}  // namespace

void registerScrollBar() { registerClass({.name = "scrollbar", .style = CS_HREDRAW | CS_VREDRAW, .proc = controlProc<ScrollBar>}); }

}  // namespace platform
