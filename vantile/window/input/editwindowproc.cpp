#include "vantile/window/input/editwindowproc.h"

#include "hostapi/formats/localesettings.h"
#include "mbcs/mbcs.h"
#include "platform/controls/controls.h"
#include "platform/text/codepage.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/input/navigation.h"
#include "vantile/window/scrolling/bandgeometry.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

enum Way { windowHasGone = -1, stays, toVantile, isDone };  // of a message

struct Typing {  // what a key down decides for the character that follows it, or a first byte for the second one
  bool newLine = false, decimalTyped = false, halfRefused = false;
};

struct FirstClick {
  std::optional<unsigned> time{};  // when one led into the cell
};

bool takeSecondClick(VnInstance& vantile) {
  const auto first = std::exchange(vantile.state.get<FirstClick>().time, {});
  return first && getMessageTime() - *first <= doubleClickTime;
}

bool isMultiLine(VnInstance& vantile, const DataCell& cell) {
  if (!cell.object || std::holds_alternative<VnEditMask>(cell.object->style)) return false;
  if (vantile.table->columns[std::size_t(cell.column) - 1].type.type != VnValueType::character) return false;
  const int line = appearanceOf(vantile, *cell.object, cell.row).font.getTextMetrics().height;
  return cell.object->heightAutosize || editWindowOf(vantile).getClientRect().height() > 2 * line;
}

Way onEnter(VnInstance& vantile) {
  vantile.state.get<Typing>().newLine = false;
  if (!isMultiLine(vantile, currentDataCell(vantile))) return toVantile;
  if (notify(vantile, enterPressed)) return isDone;
  vantile.state.get<Typing>().newLine = true;
  return stays;
}

Way onVerticalKey(VnInstance& vantile, Window edit, int key) {
  if (currentDropDownStyle(vantile)) {
    stepDropDownValue(vantile, key == VK_UP ? -1 : 1);
    return isDone;
  }
  const DataCell cell = currentDataCell(vantile);
  const auto* mask = cell.object ? std::get_if<VnEditMask>(&cell.object->style) : nullptr;
  if (mask && mask->spin) return stays;
  const Param line = edit.sendMessage(EM_LINEFROMCHAR, -1), edge = key == VK_UP ? 0 : edit.sendMessage(EM_GETLINECOUNT) - 1;
  return line == edge ? toVantile : stays;
}

// The key on the pad types what the user writes in numbers.
Way onDecimalKey(VnInstance& vantile, Window edit) {
  if (localeSettings().decimalSeparator == '.') return stays;
  vantile.state.get<Typing>().decimalTyped = true;
  callForeign(vantile, [&] { edit.getClass().proc(edit, WM_CHAR, std::uint8_t(localeSettings().decimalSeparator), 0); });
  return isDone;
}

bool togglesDropDown(VnInstance& vantile, int key) {
  const bool isArrow = key == VK_UP || key == VK_DOWN;
  const VnDropDownList* const style = currentDropDownStyle(vantile);
  if (!style || style->showList || !(key == VK_F4 || (isArrow && getKeyState(VK_MENU) < 0))) return false;
  toggleDropDown(vantile);
  return true;
}

Way wayOfKey(VnInstance& vantile, Window edit, int key) {
  vantile.state.get<Typing>().decimalTyped = false;
  if (togglesDropDown(vantile, key)) return isDone;
  switch (key) {
    case VK_TAB:
    case VK_ESCAPE:
    case VK_PRIOR:
    case VK_NEXT:
      return toVantile;
    case VK_RETURN:
      return onEnter(vantile);
    case VK_END:
    case VK_HOME:
      return getKeyState(VK_CONTROL) < 0 ? toVantile : stays;
    case VK_UP:
    case VK_DOWN:
      return onVerticalKey(vantile, edit, key);
    case VK_DECIMAL:
      return onDecimalKey(vantile, edit);
    default:
      return stays;
  }
}

Way onKey(VnInstance& vantile, Window edit, int key) {
  const Way way = wayOfKey(vantile, edit, key);
  const ModifierKeys held = ModifierKeys::current();
  if (way == stays) notify(vantile, keyDown, key, held.shift + 2 * held.ctrl);
  return way;
}

// A character of two bytes comes in whole or not at all.
bool isCutOff(VnInstance& vantile, Window edit, int byte) {
  bool& halfRefused = vantile.state.get<Typing>().halfRefused;
  if (std::exchange(halfRefused, false)) return true;
  const DataCell cell = currentDataCell(vantile);
  const int limit = cell.object ? textLimitOf(cell.object->style) : 0;
  if (!limit || !CodePage::active().isLeadByte(std::uint8_t(byte))) return false;
  int begin = 0, end = 0;
  edit.sendMessage(EM_GETSEL, param(&begin), param(&end));
  halfRefused = int(edit.sendMessage(WM_GETTEXTLENGTH)) - (end - begin) + 2 > limit;
  return halfRefused;
}

Way onTypedCharacter(VnInstance& vantile, Window edit, int character) {
  const Typing& typing = vantile.state.get<Typing>();
  if (character == VK_TAB || character == VK_ESCAPE) return isDone;
  if (character == VK_RETURN) return typing.newLine ? stays : isDone;
  if (typing.decimalTyped && (character == '.' || character == ',')) return isDone;
  if (isCutOff(vantile, edit, character)) return isDone;
  performNavigation(vantile, ensureVisible);  // who types wants to see it
  const VnDropDownList* const list = currentDropDownStyle(vantile);
  if (list && !list->allowEdit) {
    selectEntryByInitial(vantile, char(character));
    return isDone;
  }
  return stays;
}

TextCase caseOf(const VnEditStyle& style) {
  return std::visit(
      [](const auto& style) {
        if constexpr (requires { style.textCase; }) return style.textCase;
        return TextCase::any;
      },
      style);
}

Param cased(VnInstance& vantile, Param character) {
  const DataCell cell = currentDataCell(vantile);
  if (!cell.object || character < ' ') return character;
  const TextCase wanted = caseOf(cell.object->style);
  const mbcs::Character typed = char(character);
  return wanted == TextCase::upper ? mbcs::toUpper(typed) : wanted == TextCase::lower ? mbcs::toLower(typed) : typed;
}

Param inVantile(Window edit, Param point) {
  const Point there = edit.getParent().screenToClient(edit.clientToScreen(pointOf(point)));
  return makeParam(there.x, there.y);
}

// The first press hit the painted cell, the second one the window that has come there.
Param onSecondClick(Window edit, Param keys, Param point) {
  const Param answer = edit.getParent().sendMessage(WM_LBUTTONDBLCLK, keys, inVantile(edit, point));
  edit.getClass().proc(edit, WM_LBUTTONDBLCLK, keys, point);
  return answer;
}

}  // namespace

void rememberFirstClick(VnInstance& vantile) { vantile.state.get<FirstClick>().time = getMessageTime(); }

Param editWindowProc(Window edit, unsigned message, Param wParam, Param lParam) {
  const WindowProc own = edit.getClass().proc;
  const Window parent = edit.getParent();
  Way way = stays;
  const auto ask = [&](auto call) { way = Way(enterVantile(parent, call, stays)); };
  switch (message) {
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS | DLGC_WANTTAB | DLGC_WANTALLKEYS;
    case WM_KEYDOWN:
      ask([&](VnInstance& vantile) { return onKey(vantile, edit, int(wParam)); });
      break;
    case WM_CHAR:
      ask([&](VnInstance& vantile) {
        const Way way = onTypedCharacter(vantile, edit, int(wParam));
        wParam = cased(vantile, wParam);
        return way;
      });
      break;
    case WM_SYSKEYDOWN:
      ask([&](VnInstance& vantile) { return togglesDropDown(vantile, int(wParam)) ? isDone : stays; });
      break;
    case WM_SYSCHAR:
      way = toVantile;
      break;
    case WM_MOUSEWHEEL:
      ask([&](VnInstance& vantile) { return scrollDropDownByWheel(vantile, wParam, lParam) ? isDone : toVantile; });
      break;
    case WM_LBUTTONDOWN:
      if (enterVantile(parent, takeSecondClick, 0) > 0) return onSecondClick(edit, wParam, lParam);
      [[fallthrough]];
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONUP:
    case WM_RBUTTONDBLCLK:
      if (const Param answer = parent.sendMessage(message, wParam, inVantile(edit, lParam))) return answer;
      break;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      own(edit, message, wParam, lParam);
      return parent.sendMessage(message, wParam, lParam);
  }
  if (way == toVantile) return parent.sendMessage(message, wParam, lParam);
  return way == stays ? own(edit, message, wParam, lParam) : 1;
}

}  // namespace vn
