#include "vantile/window/editing/commands.h"

#include <optional>
#include <string>
#include <utility>

#include "include/kqvne80.h"
#include "platform/controls/controls.h"
#include "platform/window/messages.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focusrect.h"
#include "vantile/window/editing/listchoice.h"
#include "vantile/window/editing/navigation.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/editing/typedtext.h"

namespace vn {

using namespace platform;

namespace {

Param onTextChanged(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  if (!cell.object) return 0;

  const TrackedRow row(*viewOf(vantile).displayedRows(), cell.row);
  const TrackedColumn column(cell.object);
  const std::string text = editWindowOf(vantile).getWindowText();
  if (!std::exchange(editorOf(vantile).text.isEdited, true)) discardTypedTextInOtherWindows(vantile, cell.row, cell.column());
  editorOf(vantile).text.chosenValue.reset();
  highlightTypedEntry(vantile, text);

  // The window may need more space for the text. Without the focus, or with selected cells, it has been out of sight so far.
  if (hasFocus(vantile)) deselectCells(vantile);
  placeEditWindow(vantile);

  // The owner may have been notified of a list that has opened, and have moved or removed the cell.
  const std::optional<long> index = row.find(*viewOf(vantile).displayedRows());
  if (!index || !column.get()) return 0;
  return notify(vantile, editChanged, *index + 1, columnReference(vantile, column.get()->column.value), text);
}

// A Vantile inside this window has sent VNN_UPOUT or VNN_DOWNOUT, which makes the previous or next cell the current one. The focus stays
// where it is. Returns 1 if there is no such cell, otherwise 0.
Param continueBehindChild(VnInstance& vantile, int notification) {
  const NavigationAction action = notification == VNN_UPOUT ? NavigationAction::priorColumn : NavigationAction::nextColumn;
  if (performNavigation(vantile, action) != NavigationResult::atEdge) return 0;

  notify(vantile, tabOut);
  return 1;
}

}  // namespace

Param onCommand(VnInstance& vantile, Param idAndCode, Param control) {
  const Window sender(control);
  const int code = hiWord(idAndCode);
  if (!sender) return 0;

  if (sender == dropDownWindowOf(vantile) && (code == LBN_SELCHANGE || code == VNN_ROWCHOSEN)) {
    chooseHighlightedEntry(vantile);
    return 0;
  }

  // Smaller ids are those of the window's own scroll bars.
  const bool isForeignControl = loWord(idAndCode) >= cellControlId;
  if (isForeignControl && (code == VNN_UPOUT || code == VNN_DOWNOUT)) return continueBehindChild(vantile, code);

  // The control also sends EN_CHANGE when the editor fills it, but then it does not count as modified.
  const bool isTyped = sender == editWindowOf(vantile) && code == EN_CHANGE && sender.sendMessage(EM_GETMODIFY);
  return isTyped ? onTextChanged(vantile) : 0;
}

}  // namespace vn
