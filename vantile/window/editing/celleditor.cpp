#include "vantile/window/editing/celleditor.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "include/kqvne80.h"
#include "platform/window/input.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/accepttext.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focusrect.h"
#include "vantile/window/editing/imemode.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/embedded/activeobject.h"
#include "vantile/window/embedded/nestedwindow.h"
#include "vantile/window/taborder.h"
#include "vantile/window/windowowner.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

bool reportsFocusChanges(const VnInstance& vantile) { return !(windowStyleOf(vantile) & VNS_SILENT); }

bool ownerAllowsRowChange(VnInstance& vantile, long from, long to) {
  return !reportsFocusChanges(vantile) || notify(vantile, rowFocusChanging, from + 1, to + 1) == 0;
}

// The cell that a move leads to. The owner is notified before the move, and may insert, remove and move rows or destroy the column.
class TrackedCell {
 public:
  TrackedCell(VnInstance& vantile, const CellPosition& cell)
      : index_(cell.row), row_(*viewOf(vantile).displayedRows(), cell.row), hasColumn_(cell.object), column_(cell.object) {}

  // Returns where the cell is now, or nullopt if it has gone or can no longer be the current one.
  std::optional<CellPosition> find(VnInstance& vantile) const {
    const std::optional<long> row = index_ == noRow ? noRow : row_.find(*viewOf(vantile).displayedRows());
    VnColumnObject* const object = column_.get();
    if (!row || bool(object) != hasColumn_ || (object && !isTabStop(vantile, *object))) return std::nullopt;
    return CellPosition{*row, objectAfterMove(vantile, object, index_, *row)};
  }

 private:
  const long index_;
  const TrackedRow row_;
  const bool hasColumn_;
  const TrackedColumn column_;
};

// Notifies the owner that `cell` has become the current one.
void announceCell(VnInstance& vantile, const CellPosition& cell, long previousRow) {
  if (cell.row != previousRow) bindNestedWindows(vantile);
  if (!reportsFocusChanges(vantile)) return;

  if (cell.row != previousRow) notify(vantile, rowFocusChanged, cell.row + 1);

  // If the owner has moved on meanwhile, that move has already been announced.
  if (!cell.object || currentCell(vantile) != cell) return;
  notify(vantile, itemFocusChanged, cell.row + 1, objectReference(vantile, cell.object));
}

// This is the only place where the editor goes to another cell, so no text or list can outlive the cell it belongs to.
void enterCell(VnInstance& vantile, const CellPosition& cell) {
  CellEditor& editor = editorOf(vantile);
  const bool isOtherRow = cell.row != currentRow(vantile) || cell.row != editor.announcedRow;
  closeDropDown(vantile);
  saveImeMode(vantile);
  invalidateFocusRect(vantile);

  currentCellState(vantile).row = TrackedRow(*viewOf(vantile).displayedRows(), cell.row);
  currentCellState(vantile).column = TrackedColumn(cell.object);
  editor.text = {};
  editor.list = {};
  const long previousRow = std::exchange(editor.announcedRow, cell.row);
  const bool isUserMoving = platform::isAnsweringInput();
  if (editor.isUserInCell && !isUserMoving) refuseChanges(vantile);
  editor.isUserInCell = isUserMoving && cell.object;

  if (isOtherRow) highlightCurrentRow(vantile, previousRow);
  invalidateFocusRect(vantile);
  updateEditText(vantile);
  applyImeMode(vantile);
}

// When rows are side by side, another object may display the current item after its row has moved.
void useObjectOfCurrentRow(VnInstance& vantile) {
  TrackedColumn& column = currentCellState(vantile).column;
  if (VnColumnObject* const object = column.get(); object && rowsPerLine(vantile) > 1) {
    if (VnColumnObject* const counterpart = findTabStop(vantile, currentRow(vantile), object->column.value))
      column = TrackedColumn(counterpart);
  }
}

// After a sort or a filter, the old row is still the current one while the owner is asked, and stays it after a refusal.
void moveToFirstCell(VnInstance& vantile) {
  if (viewOf(vantile).rowCount() == 0 || !finishOleEditing(vantile)) return;

  const std::vector<VnColumnObject*> stops = tabStops(vantile);
  const CellPosition first = (stops.empty() ? std::nullopt : findFocusableCell(vantile, cellInLine(0, *stops.front()), CellOrder::forward))
                                 .value_or(CellPosition{0, nullptr});
  const TrackedCell tracked(vantile, first);
  const std::optional<CellPosition> cell =
      ownerAllowsRowChange(vantile, currentRow(vantile), first.row) ? tracked.find(vantile) : std::nullopt;
  if (!cell) return;

  // The row is entered anew even if it is the current one already, so that the owner hears of each new order.
  enterCell(vantile, {});
  enterCell(vantile, *cell);
  announceCell(vantile, *cell, noRow);
}

// Makes the row that now has this index the current one, or the last row if there are fewer. The owner knows the current row by its
// number, so it is notified only if the number changes.
void stayAtRowIndex(VnInstance& vantile, long index) {
  const long row = std::min(index, viewOf(vantile).rowCount() - 1);
  if (row == noRow) return enterCell(vantile, {});

  const CellPosition cell = focusableCellInRow(vantile, row, currentCellState(vantile).column.get());
  if (cell != currentCell(vantile)) enterCell(vantile, cell);
  if (row != index) announceCell(vantile, cell, index);
}

// The current row has a new index. The owner is asked as before any other move, and hears no more after a refusal, because the user has
// stayed in the row.
void renumberCurrentRow(VnInstance& vantile, long previousRow, long row) {
  useObjectOfCurrentRow(vantile);
  editorOf(vantile).announcedRow = row;
  highlightCurrentRow(vantile, previousRow);

  const bool isAllowed = ownerAllowsRowChange(vantile, previousRow, row);
  if (isAllowed && currentRow(vantile) == row) announceCell(vantile, currentCell(vantile), previousRow);
}

void followCurrentRow(VnInstance& vantile) {
  const long previousRow = editorOf(vantile).announcedRow;
  const long row = currentRow(vantile);

  if (previousRow == noRow) {
    moveToFirstCell(vantile);
  } else if (row == noRow) {
    stayAtRowIndex(vantile, previousRow);
  } else if (row != previousRow) {
    renumberCurrentRow(vantile, previousRow, row);
  }
}

}  // namespace

bool moveToCell(VnInstance& vantile, const CellPosition& wanted) {
  if (wanted == currentCell(vantile)) return true;

  const TrackedCell tracked(vantile, wanted);
  if (!leaveCurrentCell(vantile)) return false;

  // The value that was just stored may have protected or released cells, so the search is repeated.
  const std::optional<CellPosition> cell = tracked.find(vantile);
  return cell && canHaveFocus(vantile, *cell) && setCurrentCell(vantile, *cell);
}

bool moveToRow(VnInstance& vantile, long row, VnColumnObject* preferred) {
  if (focusableCellInRow(vantile, row, preferred) == currentCell(vantile)) return true;

  const TrackedColumn column(preferred);
  const TrackedCell tracked(vantile, {row, nullptr});
  if (!leaveCurrentCell(vantile)) return false;

  const std::optional<CellPosition> cell = tracked.find(vantile);
  return cell && setCurrentCell(vantile, focusableCellInRow(vantile, cell->row, column.get()));
}

bool leaveCurrentCell(VnInstance& vantile) {
  closeOrdinaryDropDown(vantile);
  return acceptText(vantile);
}

bool setCurrentCell(VnInstance& vantile, const CellPosition& wanted) {
  const TrackedCell tracked(vantile, wanted);
  std::optional<CellPosition> target = tracked.find(vantile);
  if (target && *target != currentCell(vantile)) target = finishOleEditing(vantile) ? tracked.find(vantile) : std::nullopt;
  if (!target) return false;

  if (const long row = currentRow(vantile); row != target->row) {
    target = ownerAllowsRowChange(vantile, row, target->row) ? tracked.find(vantile) : std::nullopt;
    if (!target) return false;
  }

  const CellPosition previous = currentCell(vantile);
  if (*target == previous) return true;
  enterCell(vantile, *target);
  announceCell(vantile, *target, previous.row);
  return true;
}

bool mayUserChangeCell(VnInstance& vantile, CellInput input) {
  CellEditor& editor = editorOf(vantile);
  if (input == CellInput::character) editor.isUserTyping = true;
  if (editor.refusesChanges) {
    platform::messageBeep();
    return false;
  }
  editor.isUserInCell = currentCell(vantile).object != nullptr;
  return true;
}

void confirmCurrentCell(VnInstance& vantile) {
  CellEditor& editor = editorOf(vantile);
  editor.isUserInCell = currentCell(vantile).object != nullptr;
  editor.isUserTyping = false;
  editor.refusesChanges = false;
}

void confirmCellOfOwner(VnInstance& vantile) {
  if (platform::isAnsweringInput() || !editorOf(vantile).isUserTyping) confirmCurrentCell(vantile);
}

void refuseChanges(VnInstance& vantile) { editorOf(vantile).refusesChanges = true; }

void updateEditorForRows(VnInstance& vantile, const RowsChange& change) {
  switch (change.kind) {
    case RowsChange::replaced:
      if (currentRow(vantile) == noRow) enterCell(vantile, {});
      useObjectOfCurrentRow(vantile);
      editorOf(vantile).announcedRow = currentRow(vantile);
      moveToFirstCell(vantile);
      break;

    case RowsChange::appended:
      // The first cell of a running retrieve is chosen at its end, when the rows have been sorted and filtered.
      if (!retrievalOf(primaryVantile(vantile)).isFetchingFirstBatch()) followCurrentRow(vantile);
      break;

    case RowsChange::moved:
    case RowsChange::inserted:
    case RowsChange::removed:
      followCurrentRow(vantile);
      break;

    case RowsChange::itemChanged:
      if (const CellPosition cell = currentCell(vantile); cell.row == change.row && cell.column() == change.column) {
        if (!editorOf(vantile).acceptance.keepsText) showChangedItem(vantile);
      }
      break;
  }
}

void updateEditorForDefinition(VnInstance& vantile) {
  // A column that has become protected stays current until the user leaves it.
  const auto hasUsableColumn = [&] {
    const CellPosition cell = currentCell(vantile);
    if (!cell.object || !isTabStop(vantile, *cell.object)) return false;

    Evaluation evaluation(vantile, viewOf(vantile), cell.row);
    return evalInt(cell.object->visible, evaluation, /*missing=*/1) != 0 && evalInt(cell.object->width, evaluation) > 0;
  };
  if (hasUsableColumn()) return applyChangedImeMode(vantile);

  // A column that still exists takes the typed text before it loses the focus.
  if (editorOf(vantile).text.isEdited) acceptText(vantile);
  if (!hasUsableColumn()) enterCell(vantile, {currentRow(vantile), nullptr});
}

}  // namespace vn
