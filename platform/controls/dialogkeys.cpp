// How the keyboard leads through a dialog.
#include "platform/controls/controls.h"
#include "platform/controls/dialogwindow.h"
#include "platform/controls/messagebox.h"
#include "platform/text/codepage.h"
#include "platform/window/input.h"

namespace platform {
namespace {

bool hasStyle(Window control, unsigned style) { return control.getWindowLong(GWL_STYLE) & style; }
bool isOpen(Window control) { return hasStyle(control, WS_VISIBLE) && control.isWindowEnabled(); }
bool isButton(Window control) { return control.getClass().name == "button"; }
unsigned buttonKind(Window button) { return unsigned(button.getWindowLong(GWL_STYLE)) & 0xF; }
bool isPushButton(Window control) { return isButton(control) && buttonKind(control) <= BS_DEFPUSHBUTTON; }

// The control in the dialog that is, or holds, the window.
Window controlAround(Window dialog, Window inner) {
  while (inner && inner.getParent() != dialog) inner = inner.getParent();
  return inner;
}

// All controls from the one after `from` on, around to `from` itself.
std::vector<Window> after(Window dialog, Window from) {
  std::vector<Window> controls = dialog.children();
  const auto found = std::find(controls.begin(), controls.end(), from);
  if (found != controls.end()) std::rotate(controls.begin(), found + 1, controls.end());
  return controls;
}

bool command(Window dialog, int id) {
  const Window button = dialog.getDlgItem(id);
  if (button && !button.isWindowEnabled()) {
    messageBeep();
  } else {
    dialog.sendMessage(WM_COMMAND, id, button.id());
  }
  return true;
}

bool pressDefault(Window dialog, Window current) {
  if (isPushButton(current)) return command(dialog, int(current.getWindowLong(GWL_ID)));
  for (const Window control : dialog.children()) {
    if (isPushButton(control) && buttonKind(control) == BS_DEFPUSHBUTTON) return command(dialog, int(control.getWindowLong(GWL_ID)));
  }
  return command(dialog, IDOK);
}

bool moveInGroup(Window dialog, Window current, bool back) {
  const std::vector<Window> controls = dialog.children();
  const auto at = std::find(controls.begin(), controls.end(), current);
  if (at == controls.end()) return false;
  const auto begins = [](Window control) { return hasStyle(control, WS_GROUP); };
  auto first = at;
  while (first != controls.begin() && !begins(*first)) --first;
  std::vector<Window> group(first, std::find_if(at + 1, controls.end(), begins));
  std::rotate(group.begin(), group.begin() + (at - first), group.end());
  if (back) std::reverse(group.begin() + 1, group.end());
  const auto next = std::find_if(group.begin() + 1, group.end(), isOpen);
  if (next == group.end()) return true;
  const Window control = *next;
  control.setFocus();
  if (isButton(control) && buttonKind(control) == BS_AUTORADIOBUTTON) control.sendMessage(BM_CLICK);
  return true;
}

unsigned mnemonicOf(Window control) {
  const bool label = control.getClass().name == "static" && !hasStyle(control, SS_NOPREFIX);
  if (!label && !isButton(control)) return 0;
  const std::string text = control.getWindowText();
  for (std::size_t at = 0; (at = text.find('&', at)) != std::string::npos && at + 1 < text.size(); at += 2) {
    if (text[at + 1] != '&') return CodePage::active().charUpper(std::uint8_t(text[at + 1]));
  }
  return 0;
}

bool followMnemonic(Window dialog, Window current, unsigned character) {
  const unsigned wanted = CodePage::active().charUpper(character);
  for (const Window control : after(dialog, current)) {
    if (!isOpen(control) || mnemonicOf(control) != wanted) continue;
    if (isButton(control) && buttonKind(control) != BS_GROUPBOX) {
      control.setFocus();
      control.sendMessage(BM_CLICK);
    } else {
      focusWithAll(Dialog(dialog).getNextDlgTabItem(control, false));
    }
    return true;
  }
  return false;
}

}  // namespace

void focusWithAll(Window control) {
  control.setFocus();
  if (control.sendMessage(WM_GETDLGCODE) & DLGC_HASSETSEL) control.sendMessage(EM_SETSEL, 0, -1);
}

Window Dialog::getNextDlgTabItem(Window from, bool previous) const {
  std::vector<Window> controls = after(*this, controlAround(*this, from));
  if (previous) std::reverse(controls.begin(), controls.end() - (from && !controls.empty() ? 1 : 0));
  const auto next =
      std::find_if(controls.begin(), controls.end(), [](Window control) { return isOpen(control) && hasStyle(control, WS_TABSTOP); });
  return next == controls.end() ? from : *next;
}

bool leadByKeys(Window dialog, const Message& message) {
  if (message.message != WM_KEYDOWN && message.message != WM_CHAR && message.message != WM_SYSCHAR) return false;
  const Window current = controlAround(dialog, message.window);
  if (message.message == WM_SYSCHAR) return followMnemonic(dialog, current, unsigned(message.wParam));
  const Param claimed = message.window == dialog ? 0 : message.window.sendMessage(WM_GETDLGCODE, message.wParam);
  if (claimed & DLGC_WANTALLKEYS) return false;
  if (message.message == WM_CHAR) return !(claimed & DLGC_WANTCHARS) && followMnemonic(dialog, current, unsigned(message.wParam));
  switch (message.wParam) {
    case VK_TAB:
      if (claimed & DLGC_WANTTAB) return false;
      focusWithAll(Dialog(dialog).getNextDlgTabItem(current, getKeyState(VK_SHIFT) < 0));
      return true;
    case VK_LEFT:
    case VK_UP:
    case VK_RIGHT:
    case VK_DOWN:
      return !(claimed & DLGC_WANTARROWS) && moveInGroup(dialog, current, message.wParam == VK_LEFT || message.wParam == VK_UP);
    case VK_RETURN:
      return pressDefault(dialog, current);
    case VK_ESCAPE:
      return command(dialog, IDCANCEL);
  }
  return false;
}

}  // namespace platform
