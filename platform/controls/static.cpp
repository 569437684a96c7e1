// Texts, lines and frames that nobody can touch.
#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"

namespace platform {
namespace {

class Static : public Control {
 public:
  Static(Window window, const CreateStruct&) : Control(window) {}

  Param handle(unsigned message, Param wParam, Param lParam) override {
    if (message == WM_NCHITTEST) return HTTRANSPARENT;
    if (message == WM_ERASEBKGND) return erase(object<Dc>(wParam), WM_CTLCOLORSTATIC);
    if (message != WM_PAINT) return Control::handle(message, wParam, lParam);
    Paint paint = window.beginPaint();
    draw(paint.dc);
    return 0;
  }

 private:
  void draw(Dc& dc) {
    const Rect area = window.getClientRect();
    const unsigned kind = style() & 0x1F;
    if (kind == SS_BLACKRECT) return dc.fillRect(area, blackBrush);
    if (kind == SS_BLACKFRAME) {
      dc.selectObject(blackPen);
      dc.selectObject(nullBrush);
      return dc.rectangle(area);
    }
    askColors(dc, WM_CTLCOLORSTATIC);
    if (!window.isWindowEnabled()) dc.setTextColor(getSysColor(COLOR_GRAYTEXT));
    dc.setBkMode(TRANSPARENT);
    dc.selectObject(font);
    const unsigned aligned = kind == SS_CENTER ? DT_CENTER : kind == SS_RIGHT ? DT_RIGHT : DT_LEFT;
    dc.drawText(window.getWindowText(), area, aligned | DT_WORDBREAK | (style() & SS_NOPREFIX ? DT_NOPREFIX : 0));
  }
};

}  // namespace

void registerStatic() { registerClass({.name = "static", .style = CS_HREDRAW | CS_VREDRAW, .proc = controlProc<Static>}); }

}  // namespace platform
