#include "vantile/window/input/editwindowproc.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/localesettings.h"
#include "platform/controls/controls.h"
#include "platform/draw/textlines.h"
#include "platform/text/codepage.h"
#include "platform/window/clipboard.h"
#include "platform/window/doubleclick.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/record/columns.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/imemode.h"
#include "vantile/window/editing/lettercase.h"
#include "vantile/window/editing/listchoice.h"
#include "vantile/window/editing/navigation.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/input/inputstate.h"
#include "vantile/window/input/keyboard.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/selectedcells.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

// What happens to a message after the Vantile has looked at it.
enum class Routing { toControl, toVantile, handled };

// Calls the control's original window procedure.
Param callControl(Window edit, unsigned message, Param wParam, Param lParam) { return edit.getClass().proc(edit, message, wParam, lParam); }

void typeIntoControl(VnInstance& vantile, Window edit, char character) {
  callForeign(vantile, [&] { callControl(edit, WM_CHAR, std::uint8_t(character), 0); });
}

VnValueType typeOfCurrentCell(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  return cell.object ? valueTypeOf(vantile, cell) : VnValueType::none;
}

bool isUpOrDown(int key) { return key == VK_UP || key == VK_DOWN; }

// Nearly every edit window has the style ES_MULTILINE, but only a text cell that is high enough takes line breaks. A list that only offers
// its entries takes none, and no key is meant for a text while selected cells hide it.
bool takesLineBreaks(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  if (!cell.object || cell.queryStyle || cell.style<VnEditMask>() || valueTypeOf(vantile, cell) != VnValueType::character) return false;

  const DropDownOptions list = currentDropDownOptions(vantile);
  if ((list.isDropDown && !list.allowEdit) || showsSelectedCellsOnly(vantile)) return false;

  // The edit window has no size until its cell comes into sight.
  const int lineHeight = appearanceOf(vantile, *cell.object, cell.row).font.getTextMetrics().height;
  const std::optional<Rect> rect = objectRect(vantile, *cell.object, cell.firstRowOfLine());
  return cell.object->heightAutosize || (rect && rect->height() > 2 * lineHeight);
}

// ---- Keys ----

Routing routeEnterKey(VnInstance& vantile) {
  if (!takesLineBreaks(vantile)) return Routing::toVantile;
  if (notify(vantile, enterPressed)) return Routing::handled;

  keyboardStateOf(vantile).enterInsertsLineBreak = true;
  return Routing::toControl;
}

bool isSpinControl(VnInstance& vantile) {
  const auto* const mask = currentCell(vantile).style<VnEditMask>();
  return mask && mask->spin;
}

// Returns whether Up and Down change the current item. With selected cells, they lead to another row.
bool stepsThroughValues(VnInstance& vantile) {
  return !showsSelectedCellsOnly(vantile) && (isSpinControl(vantile) || currentDropDownOptions(vantile).isDropDown);
}

// Up and Down step through a list or a spin control, move the caret between lines, and only then leave the cell.
Routing routeVerticalArrow(VnInstance& vantile, Window edit, int key) {
  if (showsSelectedCellsOnly(vantile)) return Routing::toVantile;
  if (isSpinControl(vantile)) return Routing::toControl;
  if (currentDropDownOptions(vantile).isDropDown) {
    stepDropDownValue(vantile, key == VK_UP ? ListStep::previous : ListStep::next);
    return Routing::handled;
  }

  constexpr Param atCaret = -1;
  const Param caretLine = edit.sendMessage(EM_LINEFROMCHAR, atCaret);
  const Param outermostLine = key == VK_UP ? 0 : edit.sendMessage(EM_GETLINECOUNT) - 1;
  return caretLine == outermostLine ? Routing::toVantile : Routing::toControl;
}

// Where the user's decimal separator is not a point, the decimal key of the numeric pad types it, whatever the keyboard layout says.
Routing routeDecimalKey(VnInstance& vantile, Window edit) {
  const char separator = localeSettings().decimalSeparator;
  if (separator == '.') return Routing::toControl;

  keyboardStateOf(vantile).isDecimalSeparatorTyped = true;
  typeIntoControl(vantile, edit, separator);
  return Routing::handled;
}

// F4, Alt+Up and Alt+Down open and close a list that is not permanent.
bool opensOrClosesList(VnInstance& vantile, int key) {
  const bool isToggleKey = key == VK_F4 || (isUpOrDown(key) && ModifierKeys::current().alt);
  const DropDownOptions list = currentDropDownOptions(vantile);
  return isToggleKey && list.isDropDown && !list.showList;
}

Routing routeDropDownKey(VnInstance& vantile, int key) {
  if (!opensOrClosesList(vantile, key)) return Routing::toControl;

  // A list can open only below a visible cell, and selected cells hide the current one.
  deselectCells(vantile);
  performNavigation(vantile, NavigationAction::ensureVisible);
  toggleDropDown(vantile);
  return Routing::handled;
}

Routing routeEditingKey(VnInstance& vantile, Window edit, int key) {
  switch (key) {
    case VK_TAB:
    case VK_ESCAPE:
    case VK_PRIOR:
    case VK_NEXT:
      return Routing::toVantile;
    case VK_RETURN:
      return routeEnterKey(vantile);
    case VK_END:
    case VK_HOME:
      return ModifierKeys::current().control ? Routing::toVantile : Routing::toControl;
    case VK_UP:
    case VK_DOWN:
      return routeVerticalArrow(vantile, edit, key);
    case VK_DECIMAL:
      return routeDecimalKey(vantile, edit);
    default:
      return Routing::toControl;
  }
}

Routing routeKeyDown(VnInstance& vantile, Window edit, int key) {
  KeyboardState& state = keyboardStateOf(vantile);
  state.isDecimalSeparatorTyped = false;
  state.enterInsertsLineBreak = false;
  if (routeDropDownKey(vantile, key) == Routing::handled) return Routing::handled;

  // The owner also hears of the keys that stay in the control, but cannot consume them.
  const Routing routing = routeEditingKey(vantile, edit, key);
  if (routing != Routing::toControl) return routing;

  notifyKeyDown(vantile, key);
  return state.isRowOfKeyGone ? Routing::handled : Routing::toControl;
}

// ---- Characters ----

// Returns the text of the edit window after its selection has been replaced.
std::string textWithSelectionReplaced(Window edit, const std::string& replacement) {
  int begin = 0;
  int end = 0;
  edit.sendMessage(EM_GETSEL, param(&begin), param(&end));
  return edit.getWindowText().replace(std::size_t(begin), std::size_t(end - begin), replacement);
}

// Returns whether the text can replace the selection without exceeding the column's limit.
bool fitsIntoCell(VnInstance& vantile, Window edit, const std::string& text) {
  const int limit = textLimitOfCurrentCell(vantile);
  return limit <= 0 || textWithSelectionReplaced(edit, text).size() <= std::size_t(limit);
}

Routing routeCharacter(VnInstance& vantile, int character) {
  const KeyboardState& state = keyboardStateOf(vantile);
  if (character == VK_TAB || character == VK_ESCAPE || state.isRowOfKeyGone) return Routing::handled;
  if (character == VK_RETURN) return state.enterInsertsLineBreak ? Routing::toControl : Routing::handled;
  if (state.isDecimalSeparatorTyped && (character == '.' || character == ',')) return Routing::handled;

  const DropDownOptions list = currentDropDownOptions(vantile);
  if (!list.isDropDown || list.allowEdit) return Routing::toControl;
  selectEntryByInitial(vantile, char(character));
  return Routing::handled;
}

Param applyTextCase(VnInstance& vantile, Param character) {
  return character < ' ' ? character : std::uint8_t(inCaseOfColumn(vantile, std::string(1, char(character)))[0]);
}

std::string withLineBreaksOf(Window edit, std::string_view text) {
  std::string_view lineBreak;
  edit.sendMessage(EM_GETLINEBREAK, 0, param(&lineBreak));
  return withLineBreaks(text, lineBreak);
}

Routing replaceSelection(VnInstance& vantile, Window edit, const std::string& text) {
  if (edit.getWindowLong(GWL_STYLE) & ES_READONLY) return Routing::handled;

  callForeign(vantile, [&] { edit.sendMessage(EM_REPLACESEL, 0, param(text.c_str())); });
  scrollCaretIntoView(vantile);
  return Routing::handled;
}

// An imported item can be longer than its column's limit, or have line breaks and tabs that could not be pasted into its cell otherwise.
// The user who cuts it must be able to paste it back. Returns whether the text completes the old item again, or is all of it and fits
// beside what has been typed meanwhile.
bool returnsToCell(VnInstance& vantile, Window edit, const std::string& text) {
  if (text.empty() || currentCell(vantile).style<VnEditMask>()) return false;

  const std::string oldText = textBeforeTyping(vantile);
  return (text == oldText && fitsIntoCell(vantile, edit, text)) || textWithSelectionReplaced(edit, text) == oldText;
}

// A text that is too long is refused as a whole, because a part of a code or an amount is another one.
Routing routePaste(VnInstance& vantile, Window edit) {
  const VnValueType type = typeOfCurrentCell(vantile);
  const PasteTarget target{.isNumberOrDate = isNumericType(type) || isDateTimeType(type),
                           .isMasked = currentCell(vantile).style<VnEditMask>() != nullptr,
                           .takesLineBreaks = takesLineBreaks(vantile)};
  const std::optional<std::string> copied = textToPaste();
  if (copied) {
    // The history of a clipboard returns a text with other line breaks.
    for (const std::string& ownText : {*copied, withLineBreaksOf(edit, *copied)}) {
      if (returnsToCell(vantile, edit, ownText)) return replaceSelection(vantile, edit, ownText);
    }
  }

  std::optional<std::string> text = copied ? textToPasteInto(target, inCaseOfColumn(vantile, *copied)) : std::nullopt;
  if (text && target.takesLineBreaks) text = withLineBreaksOf(edit, *text);

  // An edit mask refuses a text that is too long by itself.
  if (!text || !(target.isMasked || fitsIntoCell(vantile, edit, *text))) {
    messageBeep();
    return Routing::handled;
  }
  return *text == *copied ? Routing::toControl : replaceSelection(vantile, edit, *text);
}

// ---- The mouse ----

// The wheel scrolls an open list, and otherwise the rows.
Routing routeWheel(VnInstance& vantile, Param keysAndRotation, Param point) {
  if (!isDropDownOpen(vantile)) return Routing::toVantile;

  // With Ctrl, the wheel would zoom a drop-down Vantile.
  callForeign(vantile, [&] { dropDownWindowOf(vantile).sendMessage(WM_MOUSEWHEEL, keysAndRotation & ~Param(MK_CONTROL), point); });
  return Routing::handled;
}

bool completesDoubleClick(Window edit) {
  VnInstance* const vantile = instanceOf(edit.getParent());
  if (!vantile) return false;

  const std::optional<PressMoment> firstClick = std::exchange(mouseStateOf(*vantile).firstClick, std::nullopt);
  return firstClick && isDoubleClick(*firstClick, currentPress());
}

Param forwardMouseMessage(Window edit, unsigned message, Param keys, Param point) {
  const Window parent = edit.getParent();
  if (VnInstance* const vantile = instanceOf(parent)) mouseStateOf(*vantile).isEditWindowClicked = message == WM_LBUTTONDOWN;

  const Point pointInParent = parent.screenToClient(edit.clientToScreen(pointOf(point)));
  return parent.sendMessage(message, keys, makeParam(pointInParent.x, pointInParent.y));
}

// The first press of a double click can have scrolled its row into view. The second one means the word that was under the pointer then.
Param pointOfDoubleClick(Window edit, Param packedPoint) {
  VnInstance* const vantile = instanceOf(edit.getParent());
  const std::optional<Press> firstPress = vantile ? mouseStateOf(*vantile).lastPress : std::nullopt;
  if (!firstPress) return packedPoint;

  const Point point = pointOf(packedPoint);
  const Point distance = firstPress->spot.distanceFromPointer(*vantile);
  return makeParam(point.x + distance.x, point.y + distance.y);
}

// The Vantile sees every click first, and consumes it with a nonzero result.
Param onEditMouseButton(Window edit, unsigned message, Param keys, Param point) {
  if (message == WM_LBUTTONDOWN && completesDoubleClick(edit)) message = WM_LBUTTONDBLCLK;

  const Param pointInText = message == WM_LBUTTONDBLCLK ? pointOfDoubleClick(edit, point) : point;
  const Param result = forwardMouseMessage(edit, message, keys, point);
  return result || !edit.isWindow() ? result : callControl(edit, message, keys, pointInText);
}

// ---- Keys that change the current cell ----

constexpr Param controlCharacterA = 'A' - '@';
constexpr Param controlCharacterC = 'C' - '@';

bool isCopy(unsigned message, Param wParam) { return message == WM_COPY || (message == WM_CHAR && wParam == controlCharacterC); }

// Returns nullopt if the message changes nothing.
std::optional<CellInput> inputOf(VnInstance& vantile, unsigned message, Param wParam) {
  switch (message) {
    case WM_KEYDOWN:
      if (wParam == VK_DELETE || (isUpOrDown(int(wParam)) && stepsThroughValues(vantile))) return CellInput::command;
      return wParam == VK_DECIMAL && localeSettings().decimalSeparator != '.' ? std::optional(CellInput::character) : std::nullopt;
    case WM_CHAR:
      if (wParam == VK_RETURN && keyboardStateOf(vantile).enterInsertsLineBreak) return CellInput::character;
      if (wParam == VK_TAB || wParam == VK_ESCAPE || wParam == VK_RETURN || wParam == controlCharacterA || isCopy(message, wParam))
        return std::nullopt;
      return wParam < VK_SPACE ? CellInput::command : CellInput::character;
    case WM_CUT:
    case WM_CLEAR:
    case WM_PASTE:
    case WM_UNDO:
      return CellInput::command;
    default:
      return std::nullopt;
  }
}

// Returns whether a message that changes nothing shows that the user knows of the current cell (see mayUserChangeCell).
bool confirmsCell(VnInstance& vantile, unsigned message, int key) {
  if (message == WM_CHAR) return true;
  if (message == WM_SYSKEYDOWN) return key != VK_MENU;
  return message == WM_KEYDOWN && isNavigationOrCommand(key) && !(key == VK_RETURN && takesLineBreaks(vantile));
}

// Returns whether the message can have moved the caret in the text. The user who selects all of it goes on looking at the same lines.
bool movesCaret(unsigned message, Param wParam) {
  constexpr Param caretKeys[] = {VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_HOME, VK_END, VK_DELETE};
  if (message == WM_CHAR) return wParam != controlCharacterA && wParam != controlCharacterC;
  return message == WM_PASTE || (message == WM_KEYDOWN && std::ranges::count(caretKeys, wParam) > 0);
}

// While the user sees selected cells instead of the edit window, a character ends the selection, and no other key changes the current cell.
// Returns whether the message needs nothing more.
bool handleWithSelectedCells(VnInstance& vantile, unsigned message, Param wParam, std::optional<CellInput> input) {
  if (isCopy(message, wParam)) {
    copySelectedCells(vantile);
    return true;
  }
  if (input == CellInput::character) deselectCells(vantile);
  if (input != CellInput::command) return false;

  messageBeep();
  return true;
}

// Decides where a message goes. A typed character in `wParam` is converted to the column's case on the way.
Routing routeMessage(VnInstance& vantile, Window edit, unsigned message, Param& wParam, Param lParam) {
  const std::optional<CellInput> input = inputOf(vantile, message, wParam);
  if (showsSelectedCellsOnly(vantile) && handleWithSelectedCells(vantile, message, wParam, input)) return Routing::handled;
  if (input && !prepareCellForInput(vantile, *input)) return Routing::handled;
  if (!input && confirmsCell(vantile, message, int(wParam))) confirmCurrentCell(vantile);

  switch (message) {
    case WM_KEYDOWN:
      return routeKeyDown(vantile, edit, int(wParam));
    case WM_SYSKEYDOWN:
      return routeDropDownKey(vantile, int(wParam));
    case WM_CHAR: {
      bool& expectsSecondByte = keyboardStateOf(vantile).expectsSecondByte;
      const bool isSecondByte = expectsSecondByte;
      expectsSecondByte = !isSecondByte && CodePage::active().isLeadByte(std::uint8_t(wParam));

      // The second byte can look like a letter.
      const Routing routing = routeCharacter(vantile, int(wParam));
      if (!isSecondByte) wParam = applyTextCase(vantile, wParam);
      return routing;
    }
    case WM_SYSCHAR:
      return Routing::toVantile;
    case WM_PASTE:
      return routePaste(vantile, edit);
    case WM_MOUSEWHEEL:
      return routeWheel(vantile, wParam, lParam);
    case WM_IME_NOTIFY:
      onImeNotify(vantile, wParam);
      return Routing::toControl;
    default:
      return Routing::toControl;
  }
}

Param editWindowProc(Window edit, unsigned message, Param wParam, Param lParam) {
  const Window parent = edit.getParent();
  const WindowProc controlProc = edit.getClass().proc;

  switch (message) {
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS | DLGC_WANTTAB | DLGC_WANTALLKEYS;

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONUP:
    case WM_RBUTTONDBLCLK:
      return onEditMouseButton(edit, message, wParam, lParam);

    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      controlProc(edit, message, wParam, lParam);
      return parent.sendMessage(message, wParam, lParam);
  }

  // If the owner destroys the window during routeMessage, the message counts as handled.
  Routing routing = instanceOf(parent) ? Routing::handled : Routing::toControl;
  enterVantile(parent, [&](VnInstance& vantile) { routing = routeMessage(vantile, edit, message, wParam, lParam); });

  if (routing == Routing::toVantile) return parent.sendMessage(message, wParam, lParam);
  if (routing == Routing::handled) return 1;

  const Param result = controlProc(edit, message, wParam, lParam);
  if (movesCaret(message, wParam)) enterVantile(parent, scrollCaretIntoView);
  return result;
}

const EditWindowProcRegistration editWindowProcRegistration(editWindowProc);

}  // namespace

void rememberFirstClick(VnInstance& vantile) { mouseStateOf(vantile).firstClick = currentPress(); }

}  // namespace vn
