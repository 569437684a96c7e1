#include "vantile/window/editing/celleditor.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "include/kqvne80.h"
#include "platform/window/background.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/identifiedrow.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/query/querystyle.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/transfer/changes.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focus.h"
#include "vantile/window/editing/imemode.h"
#include "vantile/window/editing/interruptedtext.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/editing/taborder.h"
#include "vantile/window/input/navigation.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/nestedwindow.h"
#include "vantile/window/ole/activeobject.h"
#include "vantile/window/preview/preview.h"
#include "vantile/window/scrolling/bandgeometry.h"
#include "vantile/window/scrolling/scroll.h"
#include "vantile/window/windowowner.h"

namespace vn {

namespace {

bool reportsFocusChanges(const VnInstance& vantile) { return !(windowStyleOf(vantile) & VNS_SILENT); }

bool ownerAllowsRowChange(VnInstance& vantile, long from, long to) {
  return !reportsFocusChanges(vantile) || notify(vantile, rowFocusChanging, from + 1, to + 1) == 0;
}

// Returns an empty position if the user stays in his row. If the owner replaces the row then, the user types into the next one.
CellPosition cellOfOtherRow(VnInstance& vantile, long row, VnColumnObject* object) {
  return row == currentRow(vantile) ? CellPosition{} : CellPosition{row, object};
}

// The cell that a move leads to. The owner is notified before the move, and may insert, remove, move and retrieve rows or destroy the
// column.
class TrackedCell {
 public:
  TrackedCell(VnInstance& vantile, const CellPosition& cell) : TrackedCell(vantile, cell, cell.object) {}

  // If the cell names only a row, the user expects to get to `preferred` there.
  TrackedCell(VnInstance& vantile, const CellPosition& cell, VnColumnObject* preferred)
      : index_(cell.row),
        row_(vantile, cell.row),
        hasColumn_(cell.object),
        column_(cell.object),
        choice_(vantile, cellOfOtherRow(vantile, cell.row, preferred)) {}

  // Returns where the cell is now, or nullopt if it has gone or can no longer be the current one.
  std::optional<CellPosition> find(VnInstance& vantile) const {
    const std::optional<long> row = index_ == noRow ? noRow : row_.find(vantile);
    VnColumnObject* const object = column_.get();
    if (!row || bool(object) != hasColumn_ || (object && !isTabStop(vantile, *object))) return std::nullopt;

    // When rows stand side by side, another object may display the item now.
    const bool hasShiftedInLine = object && (*row - index_) % rowsPerLine(vantile) != 0;
    return CellPosition{*row, hasShiftedInLine ? findTabStop(vantile, *row, object->column.value) : object};
  }

  // Like `find`, after a notification. If the user has chosen the cell, or the owner in answer to him, what he types enters no other
  // instead.
  std::optional<CellPosition> findForMove(VnInstance& vantile) const {
    const std::optional<CellPosition> cell = find(vantile);
    const CellEditor& editor = editorOf(vantile);
    if (!cell && (editor.isUserChoosing || editor.typedItem.expectsAnswer)) choice_.keep(vantile);
    return cell;
  }

 private:
  const long index_;
  const IdentifiedRow row_;
  const bool hasColumn_;
  const TrackedColumn column_;
  const ChosenCell choice_;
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

  editor.row = TrackedRow(*viewOf(vantile).displayedRows(), cell.row);
  editor.column = TrackedColumn(cell.object);
  editor.typedItem = {};
  editor.text = {};
  editor.list = {};
  const long previousRow = std::exchange(editor.announcedRow, cell.row);

  if (isOtherRow) highlightCurrentRow(vantile, previousRow);
  invalidateFocusRect(vantile);
  updateEditText(vantile);
  applyImeMode(vantile);
}

// Returns whether the user does not expect what the program is doing, because a clock has caused it while he is in this window.
bool isSurprise(const VnInstance& vantile) { return platform::isInBackground() && hasFocus(vantile); }

// The item of a cell into which the user has not typed yet.
TypedItem itemOf(VnInstance& vantile, const CellPosition& cell) {
  return {.row = TrackedRow(*viewOf(vantile).displayedRows(), cell.row),
          .column = cell.column(),
          .record = std::make_shared<const IdentifiedRow>(vantile, cell.row, /*findsInsertedRows=*/true),
          .isCriterion = isInQueryMode(vantile)};
}

TypedItem chosenItem(VnInstance& vantile) { return itemOf(vantile, currentCell(vantile)); }

bool isCurrentItem(VnInstance& vantile, const TypedItem& item) {
  return item.column == currentCell(vantile).column() && item.row == editorOf(vantile).row;
}

// Returns whether a cell shows the record of `item`, which the program may have read or inserted again.
bool isItemAt(VnInstance& vantile, const TypedItem& item, const CellPosition& cell) {
  return cell.row != noRow && item.record && item.column == cell.column() && item.record->isAt(vantile, cell.row);
}

bool isSameItem(VnInstance& vantile, const TypedItem& item) { return isItemAt(vantile, item, currentCell(vantile)); }

// Returns whether the program offers the current cell for the next entry, so that no text is lost there. It may have set a date or a number
// in a form for one new record.
bool isOfferedForEntry(VnInstance& vantile) {
  const View& view = viewOf(vantile);
  const CellPosition cell = currentCell(vantile);
  if (cell.row == noRow) return false;

  const Row& row = view.displayedRows()->row(cell.row);
  if (!row.hasFlag(Row::isNew)) return false;
  return !row.hasFlag(Row::modified) || (view.rowCount() == 1 && view.cells(cell.row)[cell.column()].isNull());
}

// Follows a change of the current cell that the user does not know of, unless it answers his command. He may still be typing, and what he
// types enters no other cell. His next key takes him back to his item if it can be found (see returnToTypedItem).
void keepTypedItem(VnInstance& vantile, const TypedItem& typedItem) {
  CellEditor& editor = editorOf(vantile);
  editor.typedItem = typedItem;
  const bool isAnswer = typedItem.expectsAnswer && !isSurprise(vantile);
  if (!isAnswer && isCurrentItem(vantile, typedItem)) return;

  if (isAnswer) {
    editor.typedItem = chosenItem(vantile);
    editor.typedItem.expectsAnswer = typedItem.expectsAnswer;
    editor.typedItem.chosenBefore = typedItem.chosenBefore ? typedItem.chosenBefore : std::make_shared<const TypedItem>(typedItem);
  } else if (isTypingElsewhere(vantile)) {
    editor.typedItem.row = {};
    editor.typedItem.expectsAnswer = false;
  }
}

// The program has chosen the current cell for the user, who has been at `previous`. If he is there again, he goes on at the caret.
void takeUserToCurrentCell(VnInstance& vantile, const TypedItem& previous) {
  CellEditor& editor = editorOf(vantile);
  editor.typedItem = {};
  stopTyping(vantile);

  if (!previous.interrupted || !editor.control.window || !isSameItem(vantile, previous)) return;

  const EditSelection& selection = previous.interrupted->selection;
  if (previous.isBegun) {
    resumeTyping(vantile, *previous.interrupted);
    rememberTypedItem(vantile);
  } else if (!previous.isEnded && EditSelection(editor.control.window).text == selection.text) {
    selection.restoreIn(editor.control.window);
  }
}

// Returns where the item is now that the user has chosen or into which he was typing, or nullopt if he must not be taken there. Without a
// key, the record can be another one with the same values.
std::optional<CellPosition> findTypedCell(VnInstance& vantile, const TypedItem& item) {
  if (!item.record || item.isLeftBehind || isOfferedForEntry(vantile)) return std::nullopt;
  if (!item.isBegun && isSameItem(vantile, item)) return currentCell(vantile);
  if (!item.record->hasKey()) return std::nullopt;

  const std::optional<long> row = item.record->find(vantile);
  VnColumnObject* const object = row ? findTabStop(vantile, *row, item.column) : nullptr;
  const CellPosition cell{row.value_or(noRow), object};
  return object && canHaveFocus(vantile, cell) ? std::optional(cell) : std::nullopt;
}

// The current cell shows the item again that the user has left without knowing. Takes the caret back to where it was. Returns false if the
// item has lost the text that he has begun, which the rest must not follow.
bool goOnInItem(VnInstance& vantile, const TypedItem& item) {
  const Window window = editorOf(vantile).control.window;
  editorOf(vantile).list.search = item.listSearch;
  if (!item.isBegun) {
    if (item.interrupted && window) item.interrupted->selection.restoreIn(window);
    return true;
  }
  if (!item.interrupted || !window) return false;

  resumeTyping(vantile, *item.interrupted);
  if (EditSelection(window).text == item.interrupted->selection.text) return true;

  // The next entry replaces the item, as if the user had just arrived.
  editorOf(vantile).text = {};
  updateEditText(vantile);
  return false;
}

void moveToFirstCell(VnInstance& vantile) {
  if (viewOf(vantile).rowCount() == 0) return;

  const std::vector<VnColumnObject*> stops = tabStops(vantile);
  const std::optional<CellPosition> first =
      stops.empty() ? std::nullopt : findFocusableCell(vantile, cellInLine(0, *stops.front()), CellOrder::forward);
  setCurrentCell(vantile, first.value_or(CellPosition{0, nullptr}));
}

// Makes the row that now has this index the current one, or the last row if there are fewer. The owner knows the current row by its
// number, so it is notified only if the number changes.
void stayAtRowIndex(VnInstance& vantile, long index) {
  const long row = std::min(index, viewOf(vantile).rowCount() - 1);
  if (row == noRow) return enterCell(vantile, {});

  const CellPosition cell = focusableCellInRow(vantile, row, editorOf(vantile).column.get());
  if (cell != currentCell(vantile)) enterCell(vantile, cell);
  if (row != index) announceCell(vantile, cell, index);
}

// The current row has a new index. The owner hears of this as of any other move, but a refusal changes nothing, because the user does not
// leave the row.
void renumberCurrentRow(VnInstance& vantile, long previousRow, long row) {
  CellEditor& editor = editorOf(vantile);
  editor.announcedRow = row;

  // When rows are side by side, another object may now display the same item.
  if (VnColumnObject* const object = editor.column.get(); object && rowsPerLine(vantile) > 1) {
    if (VnColumnObject* const counterpart = findTabStop(vantile, row, object->column.value)) editor.column = TrackedColumn(counterpart);
  }
  highlightCurrentRow(vantile, previousRow);

  ownerAllowsRowChange(vantile, previousRow, row);
  if (currentRow(vantile) == row) announceCell(vantile, currentCell(vantile), previousRow);
}

// Returns what the keys are meant for that the user presses before he sees that a partner has deleted the current row. A single key changes
// a check box or a group of radio buttons, so these count although nothing has been typed.
TypedItem itemInUse(VnInstance& vantile) {
  const CellEditor& editor = editorOf(vantile);
  const CellPosition cell{.object = editor.column.get()};
  const bool isBox = cell.style<VnCheckBox>() || cell.style<VnRadioButtons>();
  return isBox ? TypedItem{.row = editor.row, .column = cell.column()} : editor.typedItem;
}

void followCurrentRow(VnInstance& vantile) {
  const long previousRow = editorOf(vantile).announcedRow;
  const long row = currentRow(vantile);
  const TypedItem typedItem = row == noRow && isReceivingChanges(vantile) ? itemInUse(vantile) : editorOf(vantile).typedItem;

  if (previousRow == noRow) {
    moveToFirstCell(vantile);
  } else if (row == noRow) {
    stayAtRowIndex(vantile, previousRow);
  } else if (row != previousRow) {
    renumberCurrentRow(vantile, previousRow, row);
  }

  keepTypedItem(vantile, typedItem);
}

// After a sort the current row is still there, and the user may be typing in it. A filter may have hidden it, and a retrieve may have read
// other rows. Criteria that have been cleared make way for others.
void followReplacedRows(VnInstance& vantile) {
  if (currentRow(vantile) != noRow && !isInQueryMode(vantile)) return followCurrentRow(vantile);

  TypedItem typedItem = editorOf(vantile).typedItem;
  const Window window = editorOf(vantile).control.window;

  // Who is leaving the item does not come back to the caret.
  const bool isInItem = typedItem.row == editorOf(vantile).row && !editorOf(vantile).isUserChoosing;
  if (isInItem && !typedItem.interrupted && window) {
    typedItem.interrupted = std::make_shared<const InterruptedTyping>(window);
    typedItem.listSearch = editorOf(vantile).list.search;
  }

  // If the rows have been replaced before, the window may have stayed at the first one since.
  const ScrollPosition position = positionBeforeReplacement(vantile);
  if (!typedItem.scrollPosition || position.y != 0) typedItem.scrollPosition = position;
  typedItem.row = {};
  enterCell(vantile, {});
  moveToFirstCell(vantile);
  if (!typedItem.isCriterion || !isInQueryMode(vantile)) keepTypedItem(vantile, typedItem);
}

void followFetchedRows(VnInstance& vantile) {
  const TypedItem typedItem = editorOf(vantile).typedItem;
  followCurrentRow(vantile);
  keepTypedItem(vantile, typedItem);
}

}  // namespace

CellPosition currentCell(VnInstance& vantile) {
  const CellEditor& editor = editorOf(vantile);
  const std::optional<long> row = editor.row.find(*viewOf(vantile).displayedRows());
  if (!row) return {};

  VnColumnObject* const object = editor.column.get();
  return {*row, object, object ? queryEditStyle(vantile, *object, *row) : nullptr};
}

long currentRow(VnInstance& vantile) { return currentCell(vantile).row; }

std::optional<Rect> currentCellRect(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  return cell.object ? cellRect(vantile, *cell.object, cell.firstRowOfLine()) : std::nullopt;
}

bool moveToCell(VnInstance& vantile, const CellPosition& wanted) {
  if (wanted == currentCell(vantile)) {
    confirmCurrentCell(vantile);
    return true;
  }

  const TrackedCell tracked(vantile, wanted);
  if (!leaveCurrentCell(vantile)) return false;

  // This comes last because the value that was just stored may have protected or released the cell.
  const std::optional<CellPosition> cell = tracked.findForMove(vantile);
  return cell && canHaveFocus(vantile, *cell) && setCurrentCell(vantile, *cell);
}

bool moveToRow(VnInstance& vantile, long row, VnColumnObject* preferred, MoveCause cause) {
  if (focusableCellInRow(vantile, row, preferred) == currentCell(vantile)) {
    if (editorOf(vantile).isUserChoosing) confirmCurrentCell(vantile);
    return true;
  }

  const TrackedColumn column(preferred);
  const TrackedCell tracked(vantile, {row, nullptr}, preferred);
  if (!leaveCurrentCell(vantile)) return false;

  const std::optional<CellPosition> cell = tracked.findForMove(vantile);
  return cell && setCurrentCell(vantile, focusableCellInRow(vantile, cell->row, column.get()), cause);
}

bool moveToRowUnasked(VnInstance& vantile, long row, VnColumnObject* preferred) {
  const TypedItem typedItem = editorOf(vantile).typedItem;
  const bool hasMoved = moveToRow(vantile, row, preferred, MoveCause::necessity);

  // If the owner has read the rows again when it heard of the move, the user is still where the move has taken him.
  if (!typedItem.expectsAnswer || !isTypingElsewhere(vantile)) keepTypedItem(vantile, typedItem);
  return hasMoved;
}

void moveForProgram(VnInstance& vantile, const std::function<void()>& move) {
  editorOf(vantile).typedItem.chosenBefore = nullptr;
  const TypedItem typedItem = editorOf(vantile).typedItem;
  editorOf(vantile).programMoveCount++;
  move();
  if (!isSurprise(vantile)) return;

  keepTypedItem(vantile, typedItem);
  editorOf(vantile).typedItem.isLeftBehind = isTypingElsewhere(vantile);
}

void notifyWithoutCommand(VnInstance& vantile, const std::function<void()>& notifyOwner) {
  const DisplayedRecords records(vantile);
  const bool wasInCell = !isTypingElsewhere(vantile);

  // The owner shows a message while it hears of something else. What it does afterwards still belongs to that, and not to another command.
  const bool expectsAnswer = !isOwnerNotified(vantile) || editorOf(vantile).typedItem.expectsAnswer;
  workInCell(vantile);
  notifyOwner();

  if (wasInCell && isTypingElsewhere(vantile)) {
    const TypedItem typedItem = editorOf(vantile).typedItem;
    if (!findTypedCell(vantile, typedItem) && records.haveAllGone(vantile)) takeUserToCurrentCell(vantile, typedItem);
  }
  if (expectsAnswer) stopTyping(vantile);
}

bool leaveCurrentCell(VnInstance& vantile) {
  closeOrdinaryDropDown(vantile);
  return acceptText(vantile);
}

bool setCurrentCell(VnInstance& vantile, const CellPosition& wanted, MoveCause cause) {
  const TrackedCell tracked(vantile, wanted);
  std::optional<CellPosition> target = tracked.find(vantile);
  if (target && *target != currentCell(vantile)) target = finishOleEditing(vantile) ? tracked.find(vantile) : std::nullopt;
  if (!target) return false;

  if (const long row = currentRow(vantile); row != target->row) {
    target = ownerAllowsRowChange(vantile, row, target->row) ? tracked.findForMove(vantile) : std::nullopt;
    if (!target) return false;
  }

  const CellPosition previous = currentCell(vantile);
  if (*target == previous) {
    confirmCurrentCell(vantile);
    return true;
  }
  const TypedItem typedItem = editorOf(vantile).typedItem;
  enterCell(vantile, *target);
  if (previous.row != noRow && cause == MoveCause::choice) editorOf(vantile).choiceCount++;
  if (editorOf(vantile).isUserChoosing) {
    rememberTypedItem(vantile);
  } else if (typedItem.column != 0) {
    takeUserToCurrentCell(vantile, typedItem);
    if (cause == MoveCause::necessity) workInCell(vantile);
  }

  // If the owner reads the rows when it hears of the cell that it has chosen itself, the user is still there.
  const auto announce = [&] { announceCell(vantile, *target, previous.row); };
  const bool isAnswer = editorOf(vantile).typedItem.expectsAnswer;
  isAnswer ? notifyWithoutCommand(vantile, announce) : announce();
  return true;
}

CellChoice::CellChoice(VnInstance& vantile) : vantile_(&vantile), isNested_(std::exchange(editorOf(vantile).isUserChoosing, true)) {
  if (!isTypingElsewhere(vantile)) rememberTypedItem(vantile);
}

// The owner may have destroyed the window.
CellChoice::~CellChoice() {
  if (VnInstance* const vantile = vantile_.get()) editorOf(*vantile).isUserChoosing = isNested_;
}

ChosenCell::ChosenCell(VnInstance& vantile, const CellPosition& cell)
    : choiceCount_(editorOf(vantile).choiceCount),
      programMoveCount_(editorOf(vantile).programMoveCount),
      focusLossCount_(editorOf(vantile).focusLossCount),
      isInCurrentRow_(cell.row == currentRow(vantile)),
      scrollPosition_(scrollPositionOf(vantile)),
      origin_(std::make_shared<const TypedItem>(chosenItem(vantile))) {
  if (cell.row == noRow || !cell.object) return;
  item_ = std::make_shared<const TypedItem>(itemOf(vantile, cell));
}

bool ChosenCell::hasAskedUser(VnInstance& vantile) const { return editorOf(vantile).focusLossCount != focusLossCount_; }

// A careful program returns to the cell in which the user has been, wherever he is going.
bool ChosenCell::isReplaced(VnInstance& vantile) const {
  return editorOf(vantile).choiceCount != choiceCount_ && (hasAskedUser(vantile) || !isSameItem(vantile, *origin_));
}

// Who has agreed that his row is deleted goes on in the next one.
void ChosenCell::keep(VnInstance& vantile) const {
  if (!item_ || isReplaced(vantile) || (isInCurrentRow_ && hasAskedUser(vantile))) return;
  editorOf(vantile).typedItem = *item_;
}

// In a form with one record, he goes on in the first cell. Whoever scans one pair of codes after the other relies on it.
bool ChosenCell::returnUser(VnInstance& vantile) const { return viewOf(vantile).rowCount() == 1 || returnToCell(vantile); }

bool ChosenCell::returnToCell(VnInstance& vantile) const {
  const bool hasOwnerMoved = editorOf(vantile).programMoveCount != programMoveCount_;
  if (!item_ || hasOwnerMoved || isReplaced(vantile) || !findTypedCell(vantile, *item_)) return true;
  const ScrollPosition position = editorOf(vantile).typedItem.scrollPosition.value_or(scrollPosition_);
  editorOf(vantile).typedItem = *item_;
  editorOf(vantile).typedItem.scrollPosition = position;
  return returnToTypedItem(vantile, /*addsToText=*/false);
}

void ChosenCell::endClick(VnInstance& vantile) const {
  if (!item_ || !isTypingElsewhere(vantile) || hasAskedUser(vantile)) return;
  if (!findTypedCell(vantile, *item_)) editorOf(vantile).typedItem.isClickLost = true;
}

MarkedRow::MarkedRow(VnInstance& vantile)
    : exists_(currentRow(vantile) != noRow),
      row_(vantile, currentRow(vantile)),
      column_(currentCell(vantile).object),
      scrollPosition_(scrollPositionOf(vantile)),
      choiceCount_(editorOf(vantile).choiceCount),
      programMoveCount_(editorOf(vantile).programMoveCount) {}

bool MarkedRow::returnUser(VnInstance& vantile) const {
  const CellEditor& editor = editorOf(vantile);
  if (!exists_ || editor.choiceCount != choiceCount_ || editor.programMoveCount != programMoveCount_) return true;

  const std::optional<long> row = row_.find(vantile);
  if (!row || !moveToRow(vantile, *row, column_.get())) return false;

  // If the owner reads the rows at each move, it has done so at this one, too, and is not notified again.
  const std::optional<long> rowAgain = row_.find(vantile);
  if (!rowAgain) return false;
  if (*rowAgain != currentRow(vantile)) enterCell(vantile, focusableCellInRow(vantile, *rowAgain, column_.get()));
  if (scrollPositionOf(vantile).y == 0) scrollTo(vantile, scrollPosition_);
  return true;
}

void rememberTypedItem(VnInstance& vantile) {
  CellEditor& editor = editorOf(vantile);
  editor.typedItem = chosenItem(vantile);
  editor.typedItem.isBegun = !editor.isUserChoosing;
  editor.typedItem.isListOpen = isDropDownOpen(vantile) && !currentDropDownOptions(vantile).showList;
}

bool isTypingElsewhere(VnInstance& vantile) {
  const TypedItem& typedItem = editorOf(vantile).typedItem;
  if (typedItem.column == 0 || currentCell(vantile).column() == 0) return false;
  if (typedItem.lacksCharacters) return true;
  if (isCurrentItem(vantile, typedItem)) return false;

  const bool isChoiceOnly = typedItem.record && !typedItem.isBegun;
  return !isChoiceOnly || !isOfferedForEntry(vantile);
}

bool isCellOfUser(VnInstance& vantile, const CellPosition& cell) {
  return cell == currentCell(vantile) || (isTypingElsewhere(vantile) && isItemAt(vantile, editorOf(vantile).typedItem, cell));
}

bool returnWithoutScrolling(VnInstance& vantile, bool addsToText) {
  if (!isTypingElsewhere(vantile) || isInPreview(vantile)) return true;

  const TypedItem item = editorOf(vantile).typedItem;
  if (item.lacksCharacters && addsToText) {
    refuseCharacter(vantile);
    return false;
  }

  const std::optional<CellPosition> cell = findTypedCell(vantile, item);
  if (!cell) {
    const bool isRefused = item.isClickLost && !isOfferedForEntry(vantile);
    if (isRefused) refuseCharacter(vantile);
    return !isRefused;
  }

  // The user chooses no other cell than before.
  const long choiceCount = editorOf(vantile).choiceCount;
  const CellChoice choice(vantile);
  const bool hasMoved = *cell != currentCell(vantile) && leaveCurrentCell(vantile) && setCurrentCell(vantile, *cell);

  // If the owner reads the rows at each move, it has done so at this one, too. It is not notified again, because that would never end.
  if (hasMoved && isTypingElsewhere(vantile)) {
    if (const std::optional<CellPosition> cellAgain = findTypedCell(vantile, item)) enterCell(vantile, *cellAgain);
  }

  // The owner may have refused the move, or have gone to another cell.
  bool isRefused = false;
  if (isSameItem(vantile, item)) {
    editorOf(vantile).choiceCount = choiceCount;
    const bool hasLostText = item.lacksCharacters || !goOnInItem(vantile, item);
    rememberTypedItem(vantile);
    editorOf(vantile).typedItem.isBegun = item.isBegun;
    editorOf(vantile).typedItem.lacksCharacters = hasLostText;
    isRefused = hasLostText && addsToText;
  } else {
    isRefused = isTypingElsewhere(vantile);
    if (isRefused) editorOf(vantile).typedItem.record = nullptr;
  }
  if (isRefused) refuseCharacter(vantile);
  return !isRefused;
}

bool returnToTypedItem(VnInstance& vantile, bool addsToText) {
  const bool wasElsewhere = isTypingElsewhere(vantile);
  ScrollPosition position = scrollPositionOf(vantile);
  if (position.y == 0) position = editorOf(vantile).typedItem.scrollPosition.value_or(position);
  const bool isAllowed = returnWithoutScrolling(vantile, addsToText);
  if (wasElsewhere && !isTypingElsewhere(vantile)) {
    // Since the rows have been replaced, the user may have scrolled, or have gone to another page. The owner may have read them once more.
    scrollTo(vantile, position);
    scrollCurrentRowIntoView(vantile);

    // If the owner reads the rows whenever the window scrolls, scrolling once more would never end.
    if (isTypingElsewhere(vantile)) return returnWithoutScrolling(vantile, addsToText);
  }
  return isAllowed;
}

VnColumnObject* objectOfUserIn(VnInstance& vantile, long row) {
  const TypedItem& item = editorOf(vantile).typedItem;
  const bool isInRow = isTypingElsewhere(vantile) && item.record && item.record->isAt(vantile, row);
  return isInRow ? findTabStop(vantile, row, item.column) : nullptr;
}

void meanItemChosenBefore(VnInstance& vantile) {
  const std::shared_ptr<const TypedItem> item = editorOf(vantile).typedItem.chosenBefore;
  if (!item || !findTypedCell(vantile, *item)) return;
  editorOf(vantile).typedItem = *item;
  editorOf(vantile).typedItem.expectsAnswer = false;
}

void endText(VnInstance& vantile) {
  const CellChoice choice(vantile);
  editorOf(vantile).typedItem.isEnded = true;
}

bool hasLostClick(VnInstance& vantile) { return editorOf(vantile).typedItem.isClickLost; }

void forgiveLostClick(VnInstance& vantile) { editorOf(vantile).typedItem.isClickLost = false; }

bool hasLostText(VnInstance& vantile) {
  const TypedItem& item = editorOf(vantile).typedItem;
  return item.lacksCharacters && isSameItem(vantile, item);
}

bool refuseKeyOfLostRecord(VnInstance& vantile) {
  const bool hasHeardBeep = editorOf(vantile).typedItem.lacksCharacters;
  const bool isCellHidden = showsSelectedCellsOnly(vantile) || isInPreview(vantile);
  if (hasHeardBeep || !isTypingElsewhere(vantile) || isCellHidden) return false;
  refuseCharacter(vantile);
  return true;
}

void noteNavigationKey(VnInstance& vantile, int key) {
  TypedItem& typedItem = editorOf(vantile).typedItem;
  typedItem.isEnded = false;
  typedItem.lacksCharacters = false;
  if (key == platform::VK_TAB || key == platform::VK_ESCAPE) typedItem.isListOpen = false;
}

void endTextOfLostKey(VnInstance& vantile) {
  TypedItem& typedItem = editorOf(vantile).typedItem;

  // After a command, the next text begins anew.
  if (!typedItem.expectsAnswer && (typedItem.isBegun || !isSameItem(vantile, typedItem))) typedItem.lacksCharacters = true;
}

void refuseKeysForLostRow(VnInstance& vantile) {
  editorOf(vantile).typedItem = itemOf(vantile, {noRow, currentCell(vantile).object});
  editorOf(vantile).typedItem.isClickLost = true;
}

void refuseCharacter(VnInstance& vantile) {
  editorOf(vantile).typedItem.lacksCharacters = true;
  platform::messageBeep();
}

bool refuseKeyOfLostList(VnInstance& vantile, int key) {
  bool& isListOpen = editorOf(vantile).typedItem.isListOpen;
  if (!isListOpen || !isTypingElsewhere(vantile) || (key != platform::VK_UP && key != platform::VK_DOWN && key != platform::VK_RETURN))
    return false;

  if (key == platform::VK_RETURN) isListOpen = false;
  platform::messageBeep();
  return true;
}

void stopTyping(VnInstance& vantile) {
  CellEditor& editor = editorOf(vantile);
  if (!isTypingElsewhere(vantile)) {
    const std::shared_ptr<const TypedItem> chosenBefore = editor.typedItem.chosenBefore;
    editor.typedItem = chosenItem(vantile);
    editor.typedItem.isBegun = editor.text.isEdited;
    editor.typedItem.chosenBefore = chosenBefore;
  }
  editor.typedItem.expectsAnswer = true;
}

void workInCell(VnInstance& vantile) {
  TypedItem& typedItem = editorOf(vantile).typedItem;
  if (typedItem.column == 0) typedItem = chosenItem(vantile);
  typedItem.expectsAnswer = false;
}

void confirmCurrentCell(VnInstance& vantile) {
  editorOf(vantile).choiceCount++;
  editorOf(vantile).typedItem.chosenBefore = nullptr;
  if (isTypingElsewhere(vantile)) takeUserToCurrentCell(vantile, TypedItem(editorOf(vantile).typedItem));
  if (editorOf(vantile).isUserChoosing) rememberTypedItem(vantile);
}

void updateEditorForRows(VnInstance& vantile, const RowsChange& change) {
  switch (change.kind) {
    case RowsChange::replaced:
      followReplacedRows(vantile);
      break;

    case RowsChange::appended:
      // The first cell of a running retrieve is chosen at its end, when the rows have been sorted and filtered.
      if (!retrievalOf(primaryVantile(vantile)).isFetchingFirstBatch()) followFetchedRows(vantile);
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
  if (hasUsableColumn()) return;

  // The column may come back while the user is still typing.
  const TypedItem typedItem = editorOf(vantile).typedItem;
  enterCell(vantile, {currentRow(vantile), nullptr});
  keepTypedItem(vantile, typedItem);
}

}  // namespace vn
