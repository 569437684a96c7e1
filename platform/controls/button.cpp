// The "button" control: push buttons, check boxes, radio buttons and the captions of group boxes.
#include <memory>
#include <string>

#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/controls/shapes.h"
#include "platform/window/input.h"

namespace platform {
namespace {

// The indicator is the box of a check box or the circle of a radio button. Sizes are in pixels.
constexpr int indicatorSize = 16;
constexpr int indicatorToLabelGap = 6;

constexpr Color buttonFaceColor = 0xFDFDFD;
constexpr Color pressedFaceColor = 0xE4E4E4;
constexpr Color buttonBorderColor = 0xBCBCBC;
constexpr Color indicatorBorderColor = 0x8A8A8A;

Color halfBrightness(Color color) { return color >> 1 & 0x7F7F7F; }

class Button : public Control {
 public:
  Button(Window window, const CreateStruct&) : Control(window) {}
  Param handleMessage(unsigned message, Param wParam, Param lParam) override;

 private:
  // A button is held from the moment that the mouse button or the space bar goes down on it. It looks pressed and will be clicked on
  // release, unless the pointer has left it.
  enum class Press { none, heldInside, heldOutside };

  unsigned type() const { return style() & BS_TYPEMASK; }
  bool isPushButton() const { return type() == BS_PUSHBUTTON || type() == BS_DEFPUSHBUTTON; }
  bool isRadioButton() const { return type() == BS_RADIOBUTTON || type() == BS_AUTORADIOBUTTON; }
  unsigned colorMessage() const { return type() == BS_GROUPBOX ? WM_CTLCOLORSTATIC : WM_CTLCOLORBTN; }

  void setPress(Press press);
  void release();
  void click();
  void setCheckState(int state);
  void checkExclusively();

  bool respondsToEnter() const;
  void invalidateDefaultButton() const;
  void paint(Dc& dc) const;
  void paintPushButton(Dc& dc) const;
  void paintIndicator(Dc& dc, Color accent) const;
  void paintLabel(Dc& dc, Color accent) const;

  int checkState_ = BST_UNCHECKED;
  Press press_ = Press::none;
};

Param Button::handleMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_ERASEBKGND:
      return eraseBackground(object<Dc>(wParam), colorMessage());
    case WM_PAINT: {
      Paint painting = window.beginPaint();
      paint(painting.dc);
      return 0;
    }
    case WM_NCHITTEST:
      if (type() == BS_GROUPBOX) return HTTRANSPARENT;
      break;

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      window.setFocus();
      window.setCapture();
      setPress(Press::heldInside);
      return 0;
    case WM_MOUSEMOVE:
      if (press_ != Press::none) setPress(window.getClientRect().ptInRect(pointOf(lParam)) ? Press::heldInside : Press::heldOutside);
      return 0;
    case WM_LBUTTONUP:
      if (getCapture() == window) releaseCapture();
      release();
      return 0;
    case WM_KEYDOWN:
      if (wParam == VK_SPACE) setPress(Press::heldInside);
      return 0;
    case WM_KEYUP:
      if (wParam == VK_SPACE) release();
      return 0;
    case WM_SETFOCUS:
      invalidateDefaultButton();
      break;
    case WM_KILLFOCUS:
      invalidateDefaultButton();
      setPress(Press::none);
      break;
    case WM_CANCELMODE:
      setPress(Press::none);
      break;

    case BM_GETCHECK:
      return checkState_;
    case BM_SETCHECK:
      setCheckState(int(wParam));
      return 0;
    case BM_CLICK:
      click();
      return 0;
  }
  return Control::handleMessage(message, wParam, lParam);
}

void Button::setPress(Press press) {
  if (press != press_) window.invalidateRect();
  press_ = press;
}

void Button::release() {
  const bool isClick = press_ == Press::heldInside;
  setPress(Press::none);
  if (isClick) click();
}

void Button::click() {
  switch (type()) {
    case BS_AUTOCHECKBOX:
      setCheckState(checkState_ == BST_UNCHECKED ? BST_CHECKED : BST_UNCHECKED);
      break;
    case BS_AUTO3STATE:
      setCheckState(checkState_ == BST_INDETERMINATE ? BST_UNCHECKED : checkState_ + 1);
      break;
    case BS_AUTORADIOBUTTON:
      checkExclusively();
      break;
  }
  notifyParent(BN_CLICKED);
}

void Button::setCheckState(int state) {
  // The Tab key enters a group of radio buttons at the checked button.
  if (isRadioButton()) window.setWindowLong(GWL_STYLE, state == BST_UNCHECKED ? style() & ~WS_TABSTOP : style() | WS_TABSTOP);
  if (state != checkState_) window.invalidateRect();
  checkState_ = state;
}

// Checks this radio button and unchecks the others of its group.
void Button::checkExclusively() {
  for (const Window member : groupContaining(window)) {
    const std::shared_ptr<Button> button = findControl<Button>(member);
    if (button && button->isRadioButton()) button->setCheckState(member == window ? BST_CHECKED : BST_UNCHECKED);
  }
}

// Enter presses the push button that has the focus, or else the default button.
bool Button::respondsToEnter() const {
  if (!window.isWindowEnabled()) return false;
  if (hasFocus()) return true;

  const std::shared_ptr<Button> focusedButton = findControl<Button>(getFocus());
  return type() == BS_DEFPUSHBUTTON && !(focusedButton && focusedButton->isPushButton());
}

// The default button loses its highlight while another push button has the focus.
void Button::invalidateDefaultButton() const {
  if (!isPushButton()) return;
  for (const Window sibling : window.getParent().children()) {
    const std::shared_ptr<Button> button = findControl<Button>(sibling);
    if (button && button->type() == BS_DEFPUSHBUTTON) sibling.invalidateRect();
  }
}

void Button::paint(Dc& dc) const {
  prepareText(dc, colorMessage());
  if (isPushButton()) {
    paintPushButton(dc);
  } else if (type() == BS_GROUPBOX) {
    // This window is only the caption. The dialog draws the box, because the box surrounds other controls.
    dc.drawText(window.getWindowText(), window.getClientRect(), DT_SINGLELINE);
  } else {
    const Color accent = window.isWindowEnabled() ? getSysColor(COLOR_HIGHLIGHT) : buttonBorderColor;
    paintIndicator(dc, accent);
    paintLabel(dc, accent);
  }
}

void Button::paintPushButton(Dc& dc) const {
  constexpr int focusRingInset = 2;
  const Rect area = window.getClientRect();
  const bool isPressed = press_ == Press::heldInside;

  if (respondsToEnter()) {
    const Color accent = getSysColor(COLOR_HIGHLIGHT);
    const Color face = isPressed ? halfBrightness(accent) : accent;
    const Color textColor = getSysColor(COLOR_HIGHLIGHTTEXT);
    drawRoundedBox(dc, area, cornerRadius, face, accent);
    if (hasFocus()) drawRoundedBox(dc, area.inflateRect(-focusRingInset, -focusRingInset), cornerRadius - focusRingInset, face, textColor);
    dc.setTextColor(textColor);
  } else {
    const Color idleFace = window.isWindowEnabled() ? buttonFaceColor : getSysColor(COLOR_BTNFACE);
    drawRoundedBox(dc, area, cornerRadius, isPressed ? pressedFaceColor : idleFace, buttonBorderColor);
  }
  dc.drawText(window.getWindowText(), area, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
}

void Button::paintIndicator(Dc& dc, Color accent) const {
  constexpr double checkBoxRadius = 3;
  constexpr double checkedRingWidth = 4.5;
  constexpr double dashWidth = 2;

  const int top = (window.getClientRect().height() - indicatorSize) / 2;
  const Rect indicator{0, top, indicatorSize, top + indicatorSize};
  const Color background = getSysColor(COLOR_WINDOW);
  const double radius = isRadioButton() ? indicatorSize / 2.0 : checkBoxRadius;

  if (checkState_ == BST_UNCHECKED) {
    const Color border = hasFocus() || !window.isWindowEnabled() ? accent : indicatorBorderColor;
    drawRoundedBox(dc, indicator, radius, background, border, hasFocus() ? 2 : 1);
  } else if (isRadioButton()) {
    drawRoundedBox(dc, indicator, radius, background, accent, checkedRingWidth);
  } else {
    drawRoundedBox(dc, indicator, radius, accent, accent);
    if (checkState_ == BST_CHECKED) drawCheckMark(dc, indicator, background);
    if (checkState_ == BST_INDETERMINATE) drawPolyline(dc, indicator, {{0.28, 0.5}, {0.72, 0.5}}, background, dashWidth);
  }
}

// Paints the text to the right of the indicator, with an outline if the button has the focus.
void Button::paintLabel(Dc& dc, Color accent) const {
  constexpr Size outlinePadding{4, 2};
  const std::string text = window.getWindowText();
  const Size size = font.calcRect(text, 0, DT_SINGLELINE);
  const int left = indicatorSize + indicatorToLabelGap;
  const int top = (window.getClientRect().height() - size.cy) / 2;
  const Rect label{left, top, left + size.cx, top + size.cy};
  dc.drawText(text, label, DT_SINGLELINE | DT_NOCLIP);

  if (!hasFocus() || text.empty()) return;
  dc.selectObject(Pen{.color = accent});
  dc.selectObject(nullBrush);
  dc.roundRect(label.inflateRect(outlinePadding.cx, outlinePadding.cy), cornerRadius, cornerRadius);
}

}  // namespace

void registerButton() { registerClass({.name = "button", .style = CS_HREDRAW | CS_VREDRAW | CS_DBLCLKS, .proc = controlProc<Button>}); }

void drawControlImage(Dc& dc, Point topLeft, unsigned type, int state, Color color, bool threeD) {
  constexpr int dotInset = 4;
  constexpr int threeDRadius = 2;

  // The indicator leaves one pixel free at the top and left of the square, and two at the bottom and right.
  const int size = Font().getTextMetrics().height - 3;
  const Rect indicator = Rect{0, 0, size, size}.offsetRect(topLeft.x + 1, topLeft.y + 1);
  const Color border = threeD ? indicatorBorderColor : color;

  if (type == BS_RADIOBUTTON) {
    drawRoundedBox(dc, indicator, size / 2.0, getSysColor(COLOR_WINDOW), border);
    if (state != BST_UNCHECKED) drawRoundedBox(dc, indicator.inflateRect(-dotInset, -dotInset), size / 2.0 - dotInset, color, color);
    return;
  }

  const bool isGreyed = state == BST_INDETERMINATE;
  drawRoundedBox(dc, indicator, threeD ? threeDRadius : 0, getSysColor(isGreyed ? COLOR_BTNFACE : COLOR_WINDOW), border);
  if (state != BST_UNCHECKED) drawCheckMark(dc, indicator, isGreyed ? indicatorBorderColor : color);
}

}  // namespace platform
