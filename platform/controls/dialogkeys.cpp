#include "platform/controls/dialogkeys.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <optional>
#include <vector>

#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/text/codepage.h"
#include "platform/window/input.h"

namespace platform {
namespace {

enum class Direction { forward, backward };

bool hasStyle(Window control, unsigned style) { return control.getWindowLong(GWL_STYLE) & style; }
bool acceptsInput(Window control) { return hasStyle(control, WS_VISIBLE) && control.isWindowEnabled(); }
bool isTabStop(Window control) { return acceptsInput(control) && hasStyle(control, WS_TABSTOP); }
bool isButton(Window control) { return control.getClass().name == "button"; }
bool isButtonOfType(Window control, unsigned type) { return isButton(control) && (control.getWindowLong(GWL_STYLE) & BS_TYPEMASK) == type; }
bool isPushButton(Window control) { return isButtonOfType(control, BS_PUSHBUTTON) || isButtonOfType(control, BS_DEFPUSHBUTTON); }
bool isControlParent(Window window) { return window.getWindowLong(GWL_EXSTYLE) & WS_EX_CONTROLPARENT; }

// Returns the controls that the keys can reach, in tab order. They include those of the pages that the dialog is showing.
std::vector<Window> controlsOf(Window dialog) {
  std::vector<Window> controls;
  for (const Window child : dialog.children()) {
    controls.push_back(child);
    if (isControlParent(child) && acceptsInput(child)) std::ranges::copy(controlsOf(child), std::back_inserter(controls));
  }
  return controls;
}

// Returns the control of the dialog that is `descendant` or contains it, or no window.
Window controlContaining(Window dialog, Window descendant) {
  while (descendant && descendant.getParent() != dialog && !isControlParent(descendant.getParent())) descendant = descendant.getParent();
  return descendant;
}

// Orders the controls as a search visits them: from the neighbour of `start`, wrapping around, to `start` itself.
// If `start` is not among them, the search begins at the first or last control.
std::vector<Window> searchOrder(std::vector<Window> controls, Window start, Direction direction) {
  if (direction == Direction::backward) std::ranges::reverse(controls);
  const auto found = std::ranges::find(controls, start);
  if (found != controls.end()) std::ranges::rotate(controls, found + 1);
  return controls;
}

Window nextTabStop(Window dialog, Window from, Direction direction) {
  for (const Window control : searchOrder(controlsOf(dialog), controlContaining(dialog, from), direction)) {
    if (isTabStop(control)) return control;
  }
  return from;
}

// Sends the command of the button `id`, even if the dialog has no such button. A disabled button only beeps.
void sendButtonCommand(Window dialog, int id) {
  const Window button = dialog.getDlgItem(id);
  if (button && !button.isWindowEnabled()) return messageBeep();
  dialog.sendMessage(WM_COMMAND, id, button.id());
}

// Returns the id of the button that Enter presses: the focused push button, else the default button, else OK.
int enterButtonId(Window dialog, Window focused) {
  if (isPushButton(focused)) return int(focused.getWindowLong(GWL_ID));
  for (const Window control : dialog.children()) {
    if (isButtonOfType(control, BS_DEFPUSHBUTTON)) return int(control.getWindowLong(GWL_ID));
  }
  return IDOK;
}

// Moves the focus to the neighbour within the group. A radio button that is reached this way becomes checked.
void moveWithinGroup(Window focused, Direction direction) {
  for (const Window control : searchOrder(groupContaining(focused), focused, direction)) {
    if (control == focused || !acceptsInput(control)) continue;
    control.setFocus();
    if (isButtonOfType(control, BS_AUTORADIOBUTTON)) control.sendMessage(BM_CLICK);
    return;
  }
}

// Only buttons and labels have mnemonics.
std::optional<unsigned> mnemonicOf(Window control) {
  const bool isLabel = control.getClass().name == "static" && !hasStyle(control, SS_NOPREFIX);
  if (!isLabel && !isButton(control)) return std::nullopt;
  return mnemonicIn(control.getWindowText());
}

// Clicks the button with this mnemonic, or focuses the control after the label with it. Returns false if no control has the mnemonic.
bool activateMnemonic(Window dialog, Window focused, Param character) {
  const unsigned mnemonic = CodePage::active().charUpper(unsigned(character));
  for (const Window control : searchOrder(controlsOf(dialog), focused, Direction::forward)) {
    if (!acceptsInput(control) || mnemonicOf(control) != mnemonic) continue;
    if (isButton(control) && !isButtonOfType(control, BS_GROUPBOX)) {
      control.setFocus();
      control.sendMessage(BM_CLICK);
    } else {
      focusAndSelectAll(nextTabStop(dialog, control, Direction::forward));
    }
    return true;
  }
  return false;
}

// `claimedKeys` holds the DLGC_ flags of the focused control. Returns false if the key is to go to that control.
bool handleNavigationKey(Window dialog, Window focused, Param key, Param claimedKeys) {
  switch (key) {
    case VK_TAB:
      if (claimedKeys & DLGC_WANTTAB) return false;
      focusAndSelectAll(nextTabStop(dialog, focused, getKeyState(VK_SHIFT) < 0 ? Direction::backward : Direction::forward));
      return true;
    case VK_LEFT:
    case VK_UP:
    case VK_RIGHT:
    case VK_DOWN:
      if (claimedKeys & DLGC_WANTARROWS || !focused) return false;
      moveWithinGroup(focused, key == VK_LEFT || key == VK_UP ? Direction::backward : Direction::forward);
      return true;
    case VK_RETURN:
      sendButtonCommand(isPushButton(focused) ? focused.getParent() : dialog, enterButtonId(dialog, focused));
      return true;
    case VK_ESCAPE:
      sendButtonCommand(dialog, IDCANCEL);
      return true;
    default:
      return false;
  }
}

}  // namespace

std::optional<unsigned> mnemonicIn(std::string_view text) {
  for (std::size_t i = 0; i + 1 < text.size(); i++) {
    if (text[i] != '&') continue;
    i++;
    if (text[i] != '&') return CodePage::active().charUpper(std::uint8_t(text[i]));
  }
  return std::nullopt;
}

bool filterDialogKey(Window dialog, const Message& message) {
  if (isControlParent(dialog)) return false;

  // A dialog with pages takes Ctrl+Tab for itself, wherever the focus is.
  const bool isControlTab = message.message == WM_KEYDOWN && message.wParam == VK_TAB && getKeyState(VK_CONTROL) < 0;
  if (isControlTab && dialog.sendMessage(WM_KEYDOWN, VK_TAB, message.lParam)) return true;

  const Window focused = controlContaining(dialog, message.window);
  if (message.message == WM_SYSCHAR) return activateMnemonic(dialog, focused, message.wParam);
  if (message.message != WM_KEYDOWN && message.message != WM_CHAR) return false;

  const Param claimedKeys = message.window == dialog ? 0 : message.window.sendMessage(WM_GETDLGCODE, message.wParam);
  if (claimedKeys & DLGC_WANTALLKEYS) return false;

  if (message.message == WM_KEYDOWN) return handleNavigationKey(dialog, focused, message.wParam, claimedKeys);

  // While the focused control has no use for characters, mnemonics work without Alt.
  return !(claimedKeys & DLGC_WANTCHARS) && activateMnemonic(dialog, focused, message.wParam);
}

Window firstTabStop(Dialog dialog) { return nextTabStop(dialog, {}, Direction::forward); }

void focusAndSelectAll(Window control) {
  control.setFocus();
  if (control.sendMessage(WM_GETDLGCODE) & DLGC_HASSETSEL) control.sendMessage(EM_SETSEL, 0, -1);
}

Window Dialog::getNextDlgTabItem(Window from, bool previous) const {
  return nextTabStop(*this, from, previous ? Direction::backward : Direction::forward);
}

}  // namespace platform
