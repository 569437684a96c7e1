// The "static" control: a text, a filled rectangle or a frame. It takes no input and lets the mouse through.
#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"

namespace platform {
namespace {

class Static : public Control {
 public:
  Static(Window window, const CreateStruct&) : Control(window) {}

  Param handleMessage(unsigned message, Param wParam, Param lParam) override {
    switch (message) {
      case WM_NCHITTEST:
        return HTTRANSPARENT;
      case WM_ERASEBKGND:
        return eraseBackground(object<Dc>(wParam), WM_CTLCOLORSTATIC);
      case WM_PAINT: {
        Paint painting = window.beginPaint();
        paint(painting.dc);
        return 0;
      }
    }
    return Control::handleMessage(message, wParam, lParam);
  }

 private:
  void paint(Dc& dc) const {
    switch (style() & SS_TYPEMASK) {
      case SS_BLACKRECT:
        return dc.fillRect(window.getClientRect(), blackBrush);
      case SS_BLACKFRAME:
        dc.selectObject(blackPen);
        dc.selectObject(nullBrush);
        return dc.rectangle(window.getClientRect());
      case SS_CENTER:
        return paintText(dc, DT_CENTER | DT_WORDBREAK);
      case SS_RIGHT:
        return paintText(dc, DT_RIGHT | DT_WORDBREAK);
      case SS_LEFTNOWORDWRAP:
        return paintText(dc, window.getWindowLong(GWL_EXSTYLE) & WS_EX_RIGHT ? DT_RIGHT : DT_LEFT);
      default:
        return paintText(dc, DT_LEFT | DT_WORDBREAK);
    }
  }

  void paintText(Dc& dc, unsigned format) const {
    prepareText(dc, WM_CTLCOLORSTATIC);
    dc.drawText(window.getWindowText(), textFrame(), format | (style() & SS_NOPREFIX ? DT_NOPREFIX : 0));
  }
};

}  // namespace

void registerStatic() { registerClass({.name = "static", .style = CS_HREDRAW | CS_VREDRAW, .proc = controlProc<Static>}); }

}  // namespace platform
