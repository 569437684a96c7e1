#include "richtext/widgets/buttons.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/controls/control.h"
#include "platform/controls/dialog.h"
#include "platform/controls/messagebox.h"
#include "platform/text/codepage.h"
#include "platform/window/input.h"
#include "richtext/widgets/buttonface.h"
#include "richtext/widgets/buttonlayout.h"

namespace richtext {
namespace {

using namespace platform;

bool isKeyHeld(int key) { return getKeyState(key) < 0; }

bool hasMnemonic(std::string_view text, Param key) {
  for (std::size_t i = 0; i + 1 < text.size(); i++) {
    if (text[i] == '&' && CodePage::active().charUpper(std::uint8_t(text[i + 1])) == key) return true;
  }
  return false;
}

class ButtonGroup {
 public:
  ButtonGroup(Window window, const CreateStruct& create) : window_(window) {
    if (create.parameter && !(create.style & BGS_STARTEMPTY)) setButtons(object<ButtonGroupSpec>(create.parameter));
  }

  Param handleMessage(unsigned message, Param wParam, Param lParam);

 private:
  // A press with the mouse or the space bar that has not ended yet, with what it takes to cancel it.
  struct HeldPress {
    int button;
    int previousCurrent;
    std::vector<bool> previouslyPressed;
  };

  Param handleRequest(unsigned message, Param wParam, Param lParam);
  void setButtons(const ButtonGroupSpec& spec);
  void enable(Param index, bool enabled);
  void layOut();
  void paint();

  int count() const { return int(spec_.buttons.size()); }
  bool exists(Param index) const { return index >= 0 && index < count(); }
  bool isEnabled(Param index) const { return exists(index) && spec_.buttons[index].enabled; }

  // Returns the buttons that an index in a message stands for.
  std::span<ButtonSpec> addressedButtons(Param index);

  // Returns the first enabled button from `start` on in the direction `step`, which is 1 or -1, or noButton.
  int findEnabled(int start, int step) const;

  void press(int index);
  void beginPress(int index);
  void revertPress();
  void cancelPress();
  void completePress();

  void onButtonDown(Point point);
  void onMouseMove(Point point);
  void onButtonUp(Point point);
  void onKeyDown(Param key, Param flags);
  void onMnemonic(Param key);
  void onTab();
  void onSetFocus();
  void moveFocusTo(int index);

  const Window window_;
  ButtonGroupSpec spec_;
  std::vector<Rect> rects_;
  Font font_{LogFont{.height = -11, .faceName = "MS Sans Serif"}};
  int current_ = noButton;
  int focus_ = noButton;

  // The button that gets the focus back when the window regains it.
  int savedFocus_ = noButton;

  std::optional<HeldPress> held_;
};

Param ButtonGroup::handleMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_SIZE:
      if (!(spec_.style & keepsLayoutOnResize)) layOut();
      return 0;
    case WM_PAINT:
      paint();
      return 0;
    case WM_SETFOCUS:
      onSetFocus();
      return 0;
    case WM_KILLFOCUS:
      cancelPress();
      savedFocus_ = focus_;
      moveFocusTo(noButton);
      return 0;
    case WM_CANCELMODE:
      cancelPress();
      return 0;
    case WM_GETDLGCODE:
      return DLGC_WANTALLKEYS;
    case WM_KEYDOWN:
      onKeyDown(wParam, lParam);
      return 0;
    case WM_KEYUP:
      if (wParam == VK_SPACE && getCapture() != window_) completePress();
      return 0;
    case WM_SYSKEYUP:
      onMnemonic(wParam);
      return defWindowProc(window_, message, wParam, lParam);
    case WM_LBUTTONDOWN:
      onButtonDown(pointOf(lParam));
      return 0;
    case WM_MOUSEMOVE:
      onMouseMove(pointOf(lParam));
      return 0;
    case WM_LBUTTONUP:
      onButtonUp(pointOf(lParam));
      return 0;
    default:
      return message < WM_USER ? defWindowProc(window_, message, wParam, lParam) : handleRequest(message, wParam, lParam);
  }
}

Param ButtonGroup::handleRequest(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case BGM_GETCURRENT:
      return current_;
    case BGM_ISPRESSED:
      return exists(wParam) && spec_.buttons[wParam].pressed;
    case BGM_SETTEXT:
      for (ButtonSpec& button : addressedButtons(wParam)) button.text = stringParam(lParam);
      break;
    case BGM_SETBITMAP:
      for (ButtonSpec& button : addressedButtons(wParam)) button.bitmap = lParam ? std::optional(object<Bitmap>(lParam)) : std::nullopt;
      break;
    case BGM_SETPRESSED:
      if (exists(wParam) && spec_.buttons[wParam].pressed != (lParam != 0)) press(int(wParam));
      return 0;
    case BGM_SETBUTTONS:
      if (lParam) setButtons(object<ButtonGroupSpec>(lParam));
      break;
    case BGM_SETFONT:
      font_ = Font::fromHandle(wParam);
      break;
    case BGM_ENABLE:
      enable(lParam, wParam != 0);
      break;
    default:
      return 0;
  }
  window_.invalidateRect();
  return 0;
}

// ---- The buttons

void ButtonGroup::setButtons(const ButtonGroupSpec& spec) {
  cancelPress();
  spec_ = spec;
  savedFocus_ = noButton;
  focus_ = noButton;
  current_ = noButton;
  for (int i = 0; i < count(); i++) {
    if (spec_.buttons[i].pressed) current_ = i;
  }
  layOut();
}

void ButtonGroup::enable(Param index, bool enabled) {
  if (!exists(index)) return;
  spec_.buttons[index].enabled = enabled;
  if (!enabled && index == focus_) moveFocusTo(findEnabled(0, 1));
}

void ButtonGroup::layOut() {
  const Rect client = window_.getClientRect();
  if (spec_.style & fillingButtons) {
    rects_ = layOutFillingButtons(count(), {client.right, client.bottom});
  } else if (spec_.style & fixedSizeButtons) {
    rects_ = layOutFixedButtons(count(), spec_.buttonSize, {client.right, client.bottom});
  } else {
    rects_.assign(spec_.buttons.size(), Rect());
  }
  window_.invalidateRect();
}

void ButtonGroup::paint() {
  Paint paint = window_.beginPaint();
  paint.dc.fillRect(paint.rect, getSysColor(COLOR_BTNFACE));
  paint.dc.selectObject(font_);
  for (int i = 0; i < count(); i++) drawButton(paint.dc, spec_.buttons[i], rects_[i], spec_.style);
  if (exists(focus_)) drawButtonFocus(paint.dc, spec_.buttons[focus_], rects_[focus_], spec_.style);
}

std::span<ButtonSpec> ButtonGroup::addressedButtons(Param index) {
  if (index == allButtons) return spec_.buttons;
  return exists(index) ? std::span(spec_.buttons).subspan(index, 1) : std::span<ButtonSpec>();
}

int ButtonGroup::findEnabled(int start, int step) const {
  for (int i = start; exists(i); i += step) {
    if (isEnabled(i)) return i;
  }
  return noButton;
}

// ---- Pressing

void ButtonGroup::press(int index) {
  if (!isEnabled(index) || (spec_.style & radioButtons && index == current_)) return;
  current_ = index;

  const bool wasPressed = spec_.buttons[index].pressed;
  if (spec_.style & (radioButtons | exclusiveToggleButtons)) {
    for (ButtonSpec& button : spec_.buttons) button.pressed = button.pressed && !button.enabled;
  }
  if (spec_.style & (radioButtons | exclusiveToggleButtons | toggleButtons | pushButtons)) spec_.buttons[index].pressed = !wasPressed;
  window_.invalidateRect();
}

void ButtonGroup::beginPress(int index) {
  if (held_ || !isEnabled(index)) return;
  held_ = HeldPress{.button = index, .previousCurrent = current_, .previouslyPressed = {}};
  for (const ButtonSpec& button : spec_.buttons) held_->previouslyPressed.push_back(button.pressed);
  press(index);
}

// Shows the buttons as they were before the held press, which goes on.
void ButtonGroup::revertPress() {
  current_ = held_->previousCurrent;
  for (int i = 0; i < count(); i++) spec_.buttons[i].pressed = held_->previouslyPressed[i];
  window_.invalidateRect();
}

void ButtonGroup::cancelPress() {
  if (!held_) return;
  revertPress();
  held_.reset();
  if (getCapture() == window_) releaseCapture();
}

void ButtonGroup::completePress() {
  if (!held_) return;
  const int index = std::exchange(held_, std::nullopt)->button;
  if (getCapture() == window_) releaseCapture();
  if (spec_.style & pushButtons) spec_.buttons[index].pressed = false;
  window_.invalidateRect();

  window_.getParent().sendMessage(WM_COMMAND, makeParam(int(window_.getWindowLong(GWL_ID)), buttonActivated), window_.id());
  if (spec_.style & pushButtons) current_ = noButton;
}

// ---- The mouse

void ButtonGroup::onButtonDown(Point point) {
  const int index = int(std::ranges::find_if(rects_, [&](const Rect& rect) { return rect.ptInRect(point); }) - rects_.begin());
  if (held_ || !isEnabled(index)) return;

  window_.setFocus();
  moveFocusTo(index);
  beginPress(index);
  if (held_) window_.setCapture();
}

void ButtonGroup::onMouseMove(Point point) {
  if (!held_ || getCapture() != window_) return;
  revertPress();
  if (rects_[held_->button].ptInRect(point)) press(held_->button);
}

void ButtonGroup::onButtonUp(Point point) {
  if (!held_ || getCapture() != window_) return;
  if (!rects_[held_->button].ptInRect(point)) return cancelPress();
  onMouseMove(point);
  completePress();
}

// ---- The keyboard and the focus

void ButtonGroup::onKeyDown(Param key, Param flags) {
  if (key == VK_TAB) return onTab();
  if (key == VK_ESCAPE) window_.getParent().sendMessage(WM_COMMAND, IDCANCEL);
  if (key != VK_SPACE || flags & keyWasDownFlag || held_) return;

  // A push button stays down until the key is released.
  beginPress(focus_);
  if (!(spec_.style & pushButtons)) completePress();
}

void ButtonGroup::onMnemonic(Param key) {
  const auto found = std::ranges::find_if(spec_.buttons, [&](const ButtonSpec& button) { return hasMnemonic(button.text, key); });
  const int index = int(found - spec_.buttons.begin());
  if (held_ || !isEnabled(index)) return;

  window_.setFocus();
  moveFocusTo(index);
  beginPress(index);
  completePress();
}

void ButtonGroup::onTab() {
  const bool backwards = isKeyHeld(VK_SHIFT);
  const int step = backwards ? -1 : 1;
  moveFocusTo(findEnabled(focus_ + step, step));
  if (focus_ != noButton) return;

  // If the group is the only tab stop, the focus wraps around within it.
  const Window next = Dialog(window_.getParent()).getNextDlgTabItem(window_, backwards);
  if (next == window_) return onSetFocus();
  next.setFocus();
}

void ButtonGroup::onSetFocus() {
  const int first = findEnabled(0, 1);
  const int last = findEnabled(count() - 1, -1);
  if (isKeyHeld(VK_TAB)) return moveFocusTo(isKeyHeld(VK_SHIFT) ? last : first);
  if (isEnabled(savedFocus_)) return moveFocusTo(savedFocus_);
  if (isKeyHeld(VK_LEFT) || isKeyHeld(VK_DOWN)) return moveFocusTo(first);
  if (isKeyHeld(VK_RIGHT) || isKeyHeld(VK_UP)) return moveFocusTo(last);
}

void ButtonGroup::moveFocusTo(int index) {
  focus_ = index;
  window_.invalidateRect();
}

}  // namespace

Param buttonGroupProc(Window window, unsigned message, Param wParam, Param lParam) {
  return controlProc<ButtonGroup>(window, message, wParam, lParam);
}

void registerButtonGroup() { registerClass({.name = buttonGroupClass, .proc = buttonGroupProc}); }

}  // namespace richtext
