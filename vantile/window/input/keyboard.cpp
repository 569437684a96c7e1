#include "vantile/window/input/keyboard.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "include/kqvne80.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/checkbox.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/navigation.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/input/inputstate.h"
#include "vantile/window/input/mnemonics.h"
#include "vantile/window/taborder.h"
#include "vantile/window/viewport/selectedcells.h"
#include "vantile/window/windowmessage.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

struct NavigationKey {
  int key;
  NavigationAction plain;
  NavigationAction withShift = plain;
  NavigationAction withControl = plain;
  NavigationAction withAlt = plain;
};

const NavigationKey* findNavigationKey(int key) {
  using enum NavigationAction;
  static constexpr NavigationKey keys[] = {
      {.key = VK_TAB, .plain = nextColumn, .withShift = priorColumn},
      {.key = VK_RETURN, .plain = nextRow, .withShift = priorRow},
      {.key = VK_PRIOR, .plain = priorPage, .withControl = ensureVisible},
      {.key = VK_NEXT, .plain = nextPage, .withControl = ensureVisible},
      {.key = VK_END, .plain = lastColumn, .withControl = lastRow},
      {.key = VK_HOME, .plain = firstColumn, .withControl = firstRow},
      {.key = VK_UP, .plain = priorRow, .withAlt = ensureVisible},
      {.key = VK_LEFT, .plain = priorRow, .withAlt = ensureVisible},
      {.key = VK_DOWN, .plain = nextRow, .withAlt = ensureVisible},
      {.key = VK_RIGHT, .plain = nextRow, .withAlt = ensureVisible},
  };
  const NavigationKey* const found = std::ranges::find(keys, key, &NavigationKey::key);
  return found == std::end(keys) ? nullptr : found;
}

// A window whose selection follows the current row behaves like a list box.
bool actsAsList(const VnInstance& vantile) { return windowStyleOf(vantile) & VNS_SELECTCURRENTROW; }

NavigationAction actionOfKey(const VnInstance& vantile, const NavigationKey& key, const ModifierKeys& modifiers) {
  if (actsAsList(vantile) && key.key == VK_END) return NavigationAction::lastRow;
  if (actsAsList(vantile) && key.key == VK_HOME) return NavigationAction::firstRow;

  // A modifier counts only when it is held alone.
  if (modifiers.shift + modifiers.control + modifiers.alt != 1) return key.plain;
  if (modifiers.shift) return key.withShift;
  return modifiers.control ? key.withControl : key.withAlt;
}

void notifyEdgeReached(VnInstance& vantile, NavigationAction action) {
  if (action == NavigationAction::nextColumn) notify(vantile, tabOut);
  if (action == NavigationAction::priorColumn) notify(vantile, backTabOut);
  if (action == NavigationAction::nextRow) notify(vantile, downOut);
  if (action == NavigationAction::priorRow) notify(vantile, upOut);
}

bool isVerticalArrow(int key) { return key == VK_UP || key == VK_DOWN; }
bool isHorizontalArrow(int key) { return key == VK_LEFT || key == VK_RIGHT; }

NavigationResult navigateByKey(VnInstance& vantile, const NavigationKey& key, const ModifierKeys& modifiers) {
  // The user must see where the key leads, and selected cells hide the edit window.
  deselectCells(vantile);

  const NavigationAction action = actionOfKey(vantile, key, modifiers);
  const long previousRow = currentRow(vantile);
  const NavigationResult result = performNavigation(vantile, action);
  if (result == NavigationResult::atEdge) notifyEdgeReached(vantile, action);

  const bool isArrowMove = (isVerticalArrow(key.key) || isHorizontalArrow(key.key)) && action != NavigationAction::ensureVisible;
  const bool isJump = (key.key == VK_HOME || key.key == VK_END) && currentRow(vantile) != previousRow;
  if (actsAsList(vantile) && (isArrowMove || isJump)) notify(vantile, rowChosen);
  return result;
}

// Left and Right always choose another radio button. Up and Down do so only if there is no other row to move to.
bool choosesRadioButton(VnInstance& vantile, int key) {
  if (!currentCell(vantile).style<VnRadioButtons>() || isInPreview(vantile) || hasSelectedCells(vantile)) return false;
  return isHorizontalArrow(key) || (isVerticalArrow(key) && viewOf(vantile).rowCount() == 1);
}

}  // namespace

ModifierKeys ModifierKeys::current() {
  return {.shift = getKeyState(VK_SHIFT) < 0, .control = getKeyState(VK_CONTROL) < 0, .alt = getKeyState(VK_MENU) < 0};
}

bool isNavigationOrCommand(int key) {
  constexpr int functionKeyCount = 24;
  const bool isFunctionKey = key >= VK_F1 && key < VK_F1 + functionKeyCount;
  return findNavigationKey(key) || isFunctionKey || key == VK_ESCAPE;
}

bool notifyKeyDown(VnInstance& vantile, int key) {
  const ModifierKeys modifiers = ModifierKeys::current();
  const long row = currentRow(vantile);
  const TrackedRow rowOfKey(*viewOf(vantile).displayedRows(), row);
  const bool isConsumed = notify(vantile, keyDown, key, (modifiers.shift ? VN_KEY_SHIFT : 0) | (modifiers.control ? VN_KEY_CONTROL : 0));

  // The key was not meant for the row that has taken the place of the current one.
  bool& isRowGone = keyboardStateOf(vantile).isRowOfKeyGone;
  isRowGone = row != noRow && !rowOfKey.find(*viewOf(vantile).displayedRows());
  return isConsumed || isRowGone;
}

Param onKeyDown(VnInstance& vantile, Param keyParam, Param) {
  constexpr Param consumed = 1;
  const int key = int(keyParam);
  const ModifierKeys modifiers = ModifierKeys::current();
  if (notifyKeyDown(vantile, key)) return consumed;
  if (isNavigationOrCommand(key) && !choosesRadioButton(vantile, key)) confirmCurrentCell(vantile);

  if (key == VK_ESCAPE) {
    closeOrdinaryDropDown(vantile);
    showsSelectedCellsOnly(vantile) ? deselectCells(vantile) : discardEdit(vantile);
    return 0;
  }
  closeOrdinaryDropDown(vantile);
  if (choosesRadioButton(vantile, key)) {
    if (!prepareCellForInput(vantile, CellInput::command)) return 0;
    stepRadioButton(vantile, key == VK_LEFT || key == VK_UP ? RadioStep::previous : RadioStep::next);
    return 0;
  }
  if (key == VK_RETURN && notify(vantile, enterPressed)) return consumed;

  const NavigationKey* const navigationKey = findNavigationKey(key);
  const bool isAtEdge = navigationKey && navigateByKey(vantile, *navigationKey, modifiers) == NavigationResult::atEdge;
  callForeign(vantile, [&] { windowOf(vantile).updateWindow(); });
  return isAtEdge && key == VK_TAB;
}

Param onChar(VnInstance& vantile, Param character, Param) {
  constexpr Param controlCharacterC = 'C' - '@';
  if (character == controlCharacterC && hasSelectedCells(vantile)) {
    copySelectedCells(vantile);
    return 0;
  }
  if (isInPreview(vantile)) return 0;

  if (const Window edit = editWindowOf(vantile)) return callForeign(vantile, [&] { return edit.sendMessage(WM_CHAR, character); });
  if (keyboardStateOf(vantile).isRowOfKeyGone) return 0;

  if (hasSelectedCells(vantile)) {
    if (character < VK_SPACE) return 0;
    deselectCells(vantile);
  }

  // In a check box or a group of radio buttons, a character without Alt never leads to another cell. The user may simply be typing in the
  // wrong place, and the rest of the word would overwrite that cell.
  const CellPosition cell = currentCell(vantile);
  if (cell.object) {
    if (character >= VK_SPACE && !prepareCellForInput(vantile, character == VK_SPACE ? CellInput::tick : CellInput::character)) return 0;
    if (character != VK_SPACE) return applyMnemonicInCell(vantile, character);
    toggleCheckBox(vantile);
    return 0;
  }

  // Without a column in the tab order, access keys need no Alt. Elsewhere somebody may be typing into a protected row, and the word must
  // not press a button.
  if (character != VK_SPACE) return tabStopCount(vantile) == 0 && jumpToMnemonic(vantile, character);

  // Without a current column, the space bar counts as a click on the current row.
  ClickedCell& clickedCell = mouseStateOf(vantile).clickedCell;
  const ClickedCell outer = std::exchange(clickedCell, {.row = cell.row + 1});
  notify(vantile, clicked, 0, 0, cell.row + 1, ObjectRef{windowOf(vantile)});
  clickedCell = outer;
  return 0;
}

Param onSysChar(VnInstance& vantile, Param character, Param keyData) {
  confirmCurrentCell(vantile);
  KeyboardState& state = keyboardStateOf(vantile);
  if (jumpToMnemonic(vantile, character)) {
    state.isSysCharConsumed = true;
    return 1;
  }

  state.sysChar = int(character);
  state.isSysCharConsumed = notify(vantile, systemCharacter) != 0;
  const Param result = state.isSysCharConsumed ? 0 : callDefaultProc(vantile, WM_SYSCHAR, character, keyData);
  state.sysChar = 0;
  return result;
}

Param onSysCommand(VnInstance& vantile, Param command, Param point) {
  if (std::exchange(keyboardStateOf(vantile).isSysCharConsumed, false)) return 0;
  return callDefaultProc(vantile, WM_SYSCOMMAND, command, point);
}

int pendingSysChar(VnInstance& vantile) { return keyboardStateOf(vantile).sysChar; }

}  // namespace vn
