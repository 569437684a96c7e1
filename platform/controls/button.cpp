// Push buttons, check boxes, radio buttons and group boxes.
#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/controls/shapes.h"
#include "platform/window/input.h"

namespace platform {
namespace {

constexpr int markSize = 16, markGap = 6;
constexpr Color faceColor = 0xFDFDFD, pressedColor = 0xE4E4E4, borderColor = 0xBCBCBC, markBorder = 0x8A8A8A;

Color mix(Color a, Color b) { return (a >> 1 & 0x7F7F7F) + (b >> 1 & 0x7F7F7F); }

class Button : public Control {
 public:
  Button(Window window, const CreateStruct&) : Control(window) {}
  Param handle(unsigned message, Param wParam, Param lParam) override;

 private:
  unsigned kind() const { return style() & 0xF; }
  bool isPush() const { return kind() <= BS_DEFPUSHBUTTON; }
  bool isRadio() const { return kind() == BS_RADIOBUTTON || kind() == BS_AUTORADIOBUTTON; }

  void setCheck(int state);
  void click();
  void press(bool down);
  void hold(bool inside);
  void chooseAlone();

  void draw(Dc&);
  void drawPush(Dc&, const Rect&);
  void drawMarked(Dc&, const Rect&);
  bool hasFocus() const { return getFocus() == window; }
  bool isChief() const;
  void redrawDefault() const;

  int check_ = 0;
  bool held_ = false;     // by the mouse or the blank
  bool pressed_ = false;  // and the pointer is over it
};

Param Button::handle(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_ERASEBKGND:
      return erase(object<Dc>(wParam), kind() == BS_GROUPBOX ? WM_CTLCOLORSTATIC : WM_CTLCOLORBTN);
    case WM_PAINT: {
      Paint paint = window.beginPaint();
      draw(paint.dc);
      return 0;
    }
    case WM_NCHITTEST:
      if (kind() == BS_GROUPBOX) return HTTRANSPARENT;
      break;
    case WM_GETDLGCODE:
      return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      window.setFocus();
      window.setCapture();
      held_ = true;
      hold(true);
      return 0;
    case WM_MOUSEMOVE:
      if (held_) hold(window.getClientRect().ptInRect(pointOf(lParam)));
      return 0;
    case WM_LBUTTONUP:
      if (getCapture() == window) releaseCapture();
      press(false);
      return 0;
    case WM_KEYDOWN:
      if (wParam == VK_SPACE) press(true);
      return 0;
    case WM_KEYUP:
      if (wParam == VK_SPACE) press(false);
      return 0;
    case WM_SETFOCUS:
      redrawDefault();
      break;
    case WM_KILLFOCUS:
      redrawDefault();
      [[fallthrough]];
    case WM_CANCELMODE:
      held_ = false;
      hold(false);
      break;
    case BM_GETCHECK:
      return check_;
    case BM_SETCHECK:
      setCheck(int(wParam));
      return 0;
    case BM_CLICK:
      click();
      return 0;
  }
  return Control::handle(message, wParam, lParam);
}

void Button::press(bool down) {
  const bool clicked = !down && held_ && pressed_;
  held_ = down;
  hold(down);
  if (clicked) click();
}

void Button::hold(bool inside) {
  if (std::exchange(pressed_, inside) != inside) window.invalidateRect();
}

// The keyboard reaches a group of radio buttons at the one that is on.
void Button::setCheck(int state) {
  if (isRadio()) window.setWindowLong(GWL_STYLE, state ? style() | WS_TABSTOP : style() & ~WS_TABSTOP);
  if (std::exchange(check_, state) != state) window.invalidateRect();
}

void Button::click() {
  const unsigned kind = this->kind();
  if (kind == BS_AUTOCHECKBOX) setCheck(!check_);
  if (kind == BS_AUTO3STATE) setCheck((check_ + 1) % 3);
  if (kind == BS_AUTORADIOBUTTON) chooseAlone();
  report(BN_CLICKED);
}

void Button::chooseAlone() {
  std::vector<Window> group;
  bool found = false;
  for (const Window sibling : window.getParent().children()) {
    if (sibling.getWindowLong(GWL_STYLE) & WS_GROUP) {
      if (found) break;
      group.clear();
    }
    found |= sibling == window;
    group.push_back(sibling);
  }
  for (const Window other : group) {
    const std::shared_ptr<Button> button = stateOf<Button>(other);
    if (button && button->isRadio()) button->setCheck(other == window);
  }
}

void Button::draw(Dc& dc) {
  const Rect area = window.getClientRect();
  askColors(dc, kind() == BS_GROUPBOX ? WM_CTLCOLORSTATIC : WM_CTLCOLORBTN);
  dc.selectObject(font);
  dc.setBkMode(TRANSPARENT);
  if (!window.isWindowEnabled()) dc.setTextColor(getSysColor(COLOR_GRAYTEXT));
  if (isPush()) return drawPush(dc, area);
  if (kind() != BS_GROUPBOX) return drawMarked(dc, area);
  dc.drawText(window.getWindowText(), area, DT_SINGLELINE);  // the dialog draws the box, which surrounds other controls
}

// It is the one that Enter presses: the button with the focus, else the default one.
bool Button::isChief() const {
  if (!window.isWindowEnabled() || hasFocus()) return window.isWindowEnabled();
  const std::shared_ptr<Button> other = stateOf<Button>(getFocus());
  return kind() == BS_DEFPUSHBUTTON && !(other && other->isPush());
}

void Button::redrawDefault() const {
  if (!isPush()) return;
  for (const Window sibling : window.getParent().children()) {
    const std::shared_ptr<Button> button = stateOf<Button>(sibling);
    if (button && button->kind() == BS_DEFPUSHBUTTON) sibling.invalidateRect();
  }
}

void Button::drawPush(Dc& dc, const Rect& area) {
  const Color accent = getSysColor(COLOR_HIGHLIGHT);
  const bool enabled = window.isWindowEnabled(), chief = isChief();
  const Color face = chief      ? (pressed_ ? mix(accent, 0) : accent)
                     : pressed_ ? pressedColor
                     : enabled  ? faceColor
                                : getSysColor(COLOR_BTNFACE);
  drawBox(dc, area, cornerRadius, face, chief ? accent : borderColor);
  if (chief) {
    dc.setTextColor(getSysColor(COLOR_HIGHLIGHTTEXT));
    if (hasFocus()) drawBox(dc, area.inflateRect(-2, -2), cornerRadius - 2, face, getSysColor(COLOR_HIGHLIGHTTEXT));
  }
  dc.drawText(window.getWindowText(), area, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
}

void Button::drawMarked(Dc& dc, const Rect& area) {
  const int top = area.top + (area.height() - markSize) / 2;
  const Rect mark{area.left, top, area.left + markSize, top + markSize};
  const bool on = check_ != 0, enabled = window.isWindowEnabled(), focused = hasFocus();
  const Color accent = enabled ? getSysColor(COLOR_HIGHLIGHT) : borderColor, white = getSysColor(COLOR_WINDOW);
  const Color border = on || focused ? accent : enabled ? markBorder : borderColor;
  if (isRadio()) {
    drawBox(dc, mark, markSize / 2.0, white, border, on ? 4.5 : focused ? 2 : 1);
  } else {
    drawBox(dc, mark, 3, on ? accent : white, border, focused && !on ? 2 : 1);
    if (check_ == 1) drawTick(dc, mark, white);
    if (check_ == 2) drawStroke(dc, mark, {{0.28, 0.5}, {0.72, 0.5}}, white, 2);
  }

  const std::string text = window.getWindowText();
  const Size size = font.calcRect(text, 0, DT_SINGLELINE);
  const int left = mark.right + markGap, textTop = area.top + (area.height() - size.cy) / 2;
  const Rect label{left, textTop, left + size.cx, textTop + size.cy};
  dc.drawText(text, label, DT_SINGLELINE | DT_NOCLIP);
  if (!focused || text.empty()) return;
  dc.selectObject(Pen{.color = accent});
  dc.selectObject(nullBrush);
  dc.roundRect(label.inflateRect(4, 2), cornerRadius, cornerRadius);
}

}  // namespace

void registerButton() { registerClass({.name = "button", .style = CS_HREDRAW | CS_VREDRAW | CS_DBLCLKS, .proc = controlProc<Button>}); }

void drawControlImage(Dc& dc, Point at, int kind, int state, Color color, bool threeD) {
  const int cell = Font().getTextMetrics().height, size = cell - 3;
  const Rect mark{at.x + 1, at.y + 1, at.x + 1 + size, at.y + 1 + size};
  const Color white = getSysColor(COLOR_WINDOW), border = threeD ? markBorder : color;
  if (kind == 4) {
    drawBox(dc, mark, size / 2.0, white, border);
    if (state) drawBox(dc, mark.inflateRect(-4, -4), size / 2.0 - 4, color, color);
    return;
  }
  drawBox(dc, mark, threeD ? 2 : 0, state == 2 ? getSysColor(COLOR_BTNFACE) : white, border);
  if (state) drawTick(dc, mark, state == 2 ? markBorder : color);
}

}  // namespace platform
