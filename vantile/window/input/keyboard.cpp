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
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/checkbox.h"
#include "vantile/window/editing/columnsettings.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focus.h"
#include "vantile/window/editing/interruptedtext.h"
#include "vantile/window/editing/selectedcells.h"
#include "vantile/window/input/editwindowproc.h"
#include "vantile/window/input/inputstate.h"
#include "vantile/window/input/mnemonics.h"
#include "vantile/window/input/navigation.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/preview/preview.h"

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

bool isHorizontalArrow(int key) { return key == VK_LEFT || key == VK_RIGHT; }

NavigationResult navigateByKey(VnInstance& vantile, const NavigationKey& key, const ModifierKeys& modifiers) {
  // The user must see where the key leads, and selected cells hide the edit window.
  deselectCells(vantile);
  const NavigationAction action = actionOfKey(vantile, key, modifiers);
  const long previousRow = currentRow(vantile);
  const auto chooseCell = [&](const auto& choose) {
    const CellChoice choice(vantile);
    return choose();
  };
  chooseCell([&] { confirmCurrentCell(vantile); });
  const ChosenCell origin(vantile, currentCell(vantile));
  const NavigationResult result = chooseCell([&] { return performNavigation(vantile, action); });
  if (result == NavigationResult::atEdge) {
    // The owner may go on to the next record, or to another window, and may have done so when it heard of the changed item. If it does
    // nothing, or only reads the rows again, the user is still in his cell.
    if (origin.returnUser(vantile)) confirmCurrentCell(vantile);
    notifyWithoutCommand(vantile, [&] { notifyEdgeReached(vantile, action); });
    if (hasFocus(vantile)) endText(vantile);
  }

  const bool isArrowMove = (isVerticalArrow(key.key) || isHorizontalArrow(key.key)) && action != NavigationAction::ensureVisible;
  const bool isJump = (key.key == VK_HOME || key.key == VK_END) && currentRow(vantile) != previousRow;
  if (actsAsList(vantile) && (isArrowMove || isJump)) notify(vantile, rowChosen);
  return result;
}

// The user may not know yet that another check box or group of radio buttons has become the current one.
bool refuseKeyForOtherCell(VnInstance& vantile) {
  const bool isRefused = isTypingElsewhere(vantile);
  if (isRefused) refuseCharacter(vantile);
  return isRefused;
}

// Left and Right always choose another radio button. Up and Down do so only if there is no other row to move to.
bool choosesRadioButton(VnInstance& vantile, int key) {
  if (!currentCell(vantile).style<VnRadioButtons>() || isInPreview(vantile) || hasSelectedCells(vantile)) return false;
  return isHorizontalArrow(key) || (isVerticalArrow(key) && viewOf(vantile).rowCount() == 1);
}

// Handles Escape, which takes back what the user has done last: selecting cells, opening a list, typing, or choosing entries.
void takeBackEntry(VnInstance& vantile) {
  const bool closesList = isDropDownOpen(vantile) && !currentDropDownOptions(vantile).showList;
  closeOrdinaryDropDown(vantile);
  if (showsSelectedCellsOnly(vantile)) {
    deselectCells(vantile);
  } else if (!isTypingElsewhere(vantile)) {
    closesList ? discardEdit(vantile) : cancelEdit(vantile);
  }
}

}  // namespace

ModifierKeys ModifierKeys::current() {
  return {.shift = getKeyState(VK_SHIFT) < 0, .control = getKeyState(VK_CONTROL) < 0, .alt = getKeyState(VK_MENU) < 0};
}

bool isVerticalArrow(int key) { return key == VK_UP || key == VK_DOWN; }

bool isFunctionKey(int key) {
  constexpr int functionKeyCount = 24;
  return key >= VK_F1 && key < VK_F1 + functionKeyCount;
}

bool isCommandKey(int key) {
  if (key == VK_RETURN || isFunctionKey(key)) return true;

  // With Ctrl, these select, copy, change or leave the text, and Ctrl on its own is only the beginning.
  const bool editsText = std::string_view("ACVXYZ").find(char(key)) != std::string_view::npos;
  const bool movesCaret = (key >= VK_PRIOR && key <= VK_DOWN) || key == VK_INSERT || key == VK_DELETE || key == VK_BACK;
  const bool isModifier = key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU;
  return getKeyState(VK_CONTROL) < 0 && !editsText && !movesCaret && !isModifier;
}

bool notifyKeyDown(VnInstance& vantile, int key) {
  const ModifierKeys modifiers = ModifierKeys::current();
  const long row = currentRow(vantile);
  const TrackedRow rowOfKey(*viewOf(vantile).displayedRows(), row);
  const IdentifiedRow recordOfKey(vantile, row);
  const bool isConsumed = notify(vantile, keyDown, key, (modifiers.shift ? VN_KEY_SHIFT : 0) | (modifiers.control ? VN_KEY_CONTROL : 0));

  // The key was not meant for the row that has taken the place of the current one.
  bool& isRowGone = keyboardStateOf(vantile).isRowOfKeyGone;
  isRowGone = row != noRow && !rowOfKey.find(*viewOf(vantile).displayedRows());

  // The user has deleted the row, and goes on in the next one.
  if (isRowGone && key == VK_DELETE && !recordOfKey.find(vantile)) {
    confirmCurrentCell(vantile);
  } else if (isRowGone) {
    endTextOfLostKey(vantile);
  }
  return isConsumed || isRowGone;
}

Param onKeyDown(VnInstance& vantile, Param keyParam, Param keyData) {
  constexpr Param consumed = 1;
  const int key = int(keyParam);
  const ModifierKeys modifiers = ModifierKeys::current();
  if (redirectKey(vantile, WM_KEYDOWN, keyParam, keyData)) return 0;
  if (notifyKeyDown(vantile, key)) return consumed;

  if (key == VK_RETURN && isEntryUnderPointer(vantile)) {
    chooseHighlightedEntry(vantile);
    return 0;
  }
  if (key == VK_ESCAPE) {
    // The preview hides the cell, and the user would not see what is taken back.
    isInPreview(vantile) ? leavePreviewOfUser(vantile) : takeBackEntry(vantile);
    return 0;
  }
  if (key == VK_DELETE && clearChosenCriterion(vantile)) return 0;
  if (isDropDownOpen(vantile)) {
    // The owner hears of the chosen entry, and may read the rows again.
    const ChosenCell origin(vantile, currentCell(vantile));
    if (!finishDropDown(vantile) || !origin.returnToCell(vantile)) return 0;
  }
  if (choosesRadioButton(vantile, key)) {
    if (refuseKeyForOtherCell(vantile)) return 0;
    showCellBeforeChange(vantile);
    stepRadioButton(vantile, key == VK_LEFT || key == VK_UP ? RadioStep::previous : RadioStep::next);
    return 0;
  }
  if (key == VK_RETURN) {
    const ChosenCell origin(vantile, currentCell(vantile));
    if (notify(vantile, enterPressed)) return consumed;
    if (!origin.returnUser(vantile)) return consumed;
  }

  const NavigationKey* const navigationKey = findNavigationKey(key);
  const bool isAtEdge = navigationKey && navigateByKey(vantile, *navigationKey, modifiers) == NavigationResult::atEdge;
  callForeign(vantile, [&] { windowOf(vantile).updateWindow(); });
  return isAtEdge && key == VK_TAB;
}

Param onChar(VnInstance& vantile, Param character, Param keyData) {
  const bool showsSheet = isInPreview(vantile);
  const Window edit = showsSheet ? Window() : editWindowOf(vantile);
  if (edit) return callForeign(vantile, [&] { return edit.sendMessage(WM_CHAR, character); });
  if (keyboardStateOf(vantile).isRowOfKeyGone) return 0;
  if (character >= VK_SPACE && refuseInterruptedTyping(vantile)) return 0;
  if (redirectKey(vantile, WM_CHAR, character, keyData)) return 0;

  // The user sees only the selected cells, and not the current one that the key would change.
  constexpr Param controlCharacterC = 'C' - '@';
  if (showsSheet || hasSelectedCells(vantile)) {
    if (character == controlCharacterC && hasSelectedCells(vantile)) copySelectedCells(vantile);
    if (character >= VK_SPACE && !showsSheet) messageBeep();
    return 0;
  }

  // In a check box or a group of radio buttons, a character without Alt never leads to another cell. The user may simply be typing in the
  // wrong place, and the rest of the word would overwrite that cell.
  const CellPosition cell = currentCell(vantile);
  if (cell.object) {
    if (character >= VK_SPACE && refuseKeyForOtherCell(vantile)) return 0;
    if (character >= VK_SPACE) showCellBeforeChange(vantile);
    if (character != VK_SPACE) return applyMnemonicInCell(vantile, character);
    toggleCheckBox(vantile);
    return 0;
  }
  if (character != VK_SPACE) return jumpToMnemonic(vantile, character);

  // Without a current column, the space bar counts as a click on the current row.
  ClickedCell& clickedCell = mouseStateOf(vantile).clickedCell;
  const ClickedCell outer = std::exchange(clickedCell, {.row = cell.row + 1});
  notify(vantile, clicked, 0, 0, cell.row + 1, ObjectRef{windowOf(vantile)});
  clickedCell = outer;
  return 0;
}

Param onSysChar(VnInstance& vantile, Param character, Param keyData) {
  stopTyping(vantile);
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
