#include "vantile/window/input/buttons.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

#include "hostapi/database/transaction.h"
#include "include/kqvne80.h"
#include "platform/print/printer.h"
#include "platform/window/input.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/buttonaction.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/operations/querymode.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/navigation.h"
#include "vantile/window/editing/typedtext.h"
#include "vantile/window/input/previewmode.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/taborder.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/windowmessage.h"
#include "vantile/window/windowowner.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

// ---- The actions ----

// Only the low 16 bits of the property count.
constexpr int buttonActionMask = 0xFFFF;

// The result of an action that changes rows, in a Vantile that has no editable column.
constexpr Param notEditableResult = -2;

Param retrieveAndCommit(VnInstance& vantile, ButtonAction action) {
  if (isInQueryMode(vantile)) return 0;

  const bool yields = action == ButtonAction::retrieveYielding;
  const Param result = sendToWindow(vantile, VNM_RETRIEVE, yields);
  if (viewOf(vantile).rowCount() > 0) commitLentTransaction(vantile);
  return result;
}

Param cancelAndRollBack(VnInstance& vantile) {
  VnInstance& primary = primaryVantile(vantile);
  if (!connectionOf(primary).ownerTransaction || viewOf(primary).rowCount() == 0) return 0;

  callForeign(vantile, [&] { retrievalOf(primary).cancel(); });
  rollBackLentTransaction(vantile);
  return 0;
}

// `before` is counted from 1, and 0 appends. Nothing is inserted while the text of the current cell is refused.
Param insertAndEnterRow(VnInstance& vantile, Param before) {
  const TrackedRow rowBehind(*viewOf(vantile).displayedRows(), before - 1);
  if (sendToWindow(vantile, VNM_ACCEPTTEXT) < 0) return VNE_FAILED;

  before = rowBehind.find(*viewOf(vantile).displayedRows()).value_or(-1) + 1;
  const Param row = sendToWindow(vantile, VNM_INSERTROW, 0, before);
  if (row <= 0) return row;

  // The first cell can be far down in a row that is taller than the window.
  performNavigation(vantile, NavigationAction::toRow, row, ColumnInRow::first);
  performNavigation(vantile, NavigationAction::ensureVisible);
  return row;
}

Param updateAndCommit(VnInstance& vantile) {
  if (isInQueryMode(vantile)) return 0;

  VnInstance& primary = primaryVantile(vantile);
  if (!connectionOf(primary).ownerTransaction && connectionOf(primary).ownSettings.dbms.empty()) return 0;

  if (!primary.table->isUpdatable()) {
    showMessageBox(vantile, message(Message::notUpdateable));
    return 0;
  }

  bool isAccepted = false;
  {
    const RollbackBeforeMessage rollback(primary, hasUncommittedChanges(primary));
    isAccepted = sendToWindow(vantile, VNM_ACCEPTTEXT) >= 0;
  }

  // The rows count as unmodified only after the commit, so that they keep their changes if it fails.
  constexpr Param keepsChangeFlags = 1;
  const bool wasSent = isAccepted && sendToWindow(vantile, VNM_UPDATE, 0, keepsChangeFlags) >= 0;
  if (!wasSent) {
    rollBackLentTransaction(vantile);
    return VNE_FAILED;
  }
  if (!commitLentTransaction(vantile)) return VNE_FAILED;

  acceptCommittedUpdate(vantile);
  return VN_DONE;
}

// Without a text, the request `set` shows its dialog. The request `apply` also brings the groups up to date.
Param askAndArrangeRows(VnInstance& vantile, VnMessage set, VnMessage apply) {
  const Param result = sendToWindow(vantile, set);
  return result < 0 ? result : sendToWindow(vantile, apply);
}

Param askAndSaveRows(VnInstance& vantile) {
  return sendToWindow(vantile, VNM_ACCEPTTEXT) < 0 ? Param(VNE_FAILED) : sendToWindow(vantile, VNM_SAVEAS);
}

// Outside query mode, the action always brings up the sort row.
void toggleQuerySort(VnInstance& vantile) {
  const bool showsSortRow = isSortRow(vantile, 0);
  setQuerySort(vantile, showsSortRow ? QuerySort::off : QuerySort::byNumber);
}

// Paper and preview show the items, so the text being typed is stored first. If it is rejected, the user has to correct it.
Param printRows(VnInstance& vantile) { return acceptTypedTextInAllWindows(vantile) ? sendToWindow(vantile, VNM_PRINT) : Param(VNE_FAILED); }

// Neither of the next two actions counts as a modification of the definition.
Param togglePreview(VnInstance& vantile) {
  if (!platform::Printer::defaultPrinter()) return 0;

  const bool isEntering = !isInPreview(vantile);
  if (isEntering && !acceptTypedTextInAllWindows(vantile)) return VNE_FAILED;

  switchPreview(vantile, isEntering);
  refresh(vantile, Effects::device);
  return 0;
}

void togglePreviewRulers(VnInstance& vantile) {
  if (!platform::Printer::defaultPrinter() || !isInPreview(vantile)) return;

  vantile.print.previewRulers = !vantile.print.previewRulers;
  refresh(vantile, Effects::device);
}

// Whether the user can see the row, or at least half of it.
bool isInSight(VnInstance& vantile, long row) {
  const VisibleRows rows = visibleRows(vantile);
  if (row >= rows.first && row < rows.end) return true;

  const std::optional<Rect> rect = rowRect(vantile, row);
  return rect && rect->intersectRect(detailArea(vantile)).height() * 2 >= rect->height();
}

// The current row must not be deleted if the user has scrolled to other rows, or is in the print preview, which marks no row. Returns false
// if the row had to be brought into view, so that the user sees what the next click will do.
bool isCurrentRowShown(VnInstance& vantile) {
  const long row = currentRow(vantile);
  const bool wasInPreview = isInPreview(vantile);
  if (row < 0 || (!wasInPreview && isInSight(vantile, row))) return true;

  if (wasInPreview) {
    switchPreview(vantile, /*on=*/false);
    refresh(vantile, Effects::device);
  }
  scrollCurrentRowIntoView(vantile);
  return !wasInPreview && !isInSight(vantile, row);
}

// `row` is the row that the action applies to. Returns the result that VNN_BUTTONCLICKED reports.
Param performButtonAction(VnInstance& vantile, ButtonAction action, long row) {
  constexpr Param beyondLastRow = 99999999;
  const bool isEditable = tabStopCount(vantile) > 0;

  switch (action) {
    case ButtonAction::none:
      break;
    case ButtonAction::retrieveYielding:
    case ButtonAction::retrieve:
      return retrieveAndCommit(vantile, action);
    case ButtonAction::cancelRetrieve:
      return cancelAndRollBack(vantile);
    case ButtonAction::nextPage:
      return sendToWindow(vantile, VNM_SCROLLNEXTPAGE);
    case ButtonAction::priorPage:
      return sendToWindow(vantile, VNM_SCROLLPRIORPAGE);
    case ButtonAction::firstPage:
      return sendToWindow(vantile, VNM_SCROLLTOROW, 0, 1);
    case ButtonAction::lastPage:
      return sendToWindow(vantile, VNM_SCROLLTOROW, 0, beyondLastRow);
    case ButtonAction::sort:
      return askAndArrangeRows(vantile, VNM_SETSORT, VNM_SORT);
    case ButtonAction::filter:
      return askAndArrangeRows(vantile, VNM_SETFILTER, VNM_FILTER);
    case ButtonAction::saveAs:
      return askAndSaveRows(vantile);
    case ButtonAction::deleteRow:
      return isEditable ? sendToWindow(vantile, VNM_DELETEROW, 0, row + 1) : notEditableResult;
    case ButtonAction::appendRow:
      return isEditable ? insertAndEnterRow(vantile, 0) : notEditableResult;
    case ButtonAction::insertRow:
      return isEditable ? insertAndEnterRow(vantile, row + 1) : notEditableResult;
    case ButtonAction::update:
      return isEditable ? updateAndCommit(vantile) : notEditableResult;
    case ButtonAction::print:
      return printRows(vantile);
    case ButtonAction::preview:
      return togglePreview(vantile);
    case ButtonAction::previewRulers:
      togglePreviewRulers(vantile);
      break;
    case ButtonAction::queryMode:
      if (sendToWindow(vantile, VNM_ACCEPTTEXT) < 0) return VNE_FAILED;
      setQueryMode(vantile, !isInQueryMode(vantile));
      break;
    case ButtonAction::querySort:
      if (sendToWindow(vantile, VNM_ACCEPTTEXT) < 0) return VNE_FAILED;
      toggleQuerySort(vantile);
      break;
    case ButtonAction::queryClear:
      clearCriteria(vantile);
      break;
  }
  return 0;
}

// ---- The row of a button ----

Rect designedRect(const VnObject& object) {
  const int left = object.x.integer();
  const int top = object.y.integer();
  return {left, top, left + object.width.integer(), top + object.height.integer()};
}

// When rows stand side by side, a button belongs to the row whose cells are nearest to it. Returns that row, which need not exist at the
// end of the rows.
long rowOfButton(const VnInstance& vantile, const VnButton& button, long firstRowOfLine) {
  if (rowsPerLine(vantile) == 1 || vantile.processing == labelStyle || button.band != &vantile.detail) return firstRowOfLine;

  std::map<int, Rect> cellsOfRows;
  for (const VnColumnObject* column : vantile.columnObjects()) {
    if (column->band != &vantile.detail) continue;
    const Rect cell = designedRect(*column);
    Rect& cells = cellsOfRows.try_emplace(column->rowInDetail, cell).first->second;
    cells = {std::min(cells.left, cell.left), std::min(cells.top, cell.top), std::max(cells.right, cell.right),
             std::max(cells.bottom, cell.bottom)};
  }

  const Rect area = designedRect(button);
  const Point middle{(area.left + area.right) / 2, (area.top + area.bottom) / 2};
  const auto squareDistance = [&](const auto& cells) {
    const Rect& rect = cells.second;
    const double x = std::max({rect.left - middle.x, middle.x - rect.right, 0});
    const double y = std::max({rect.top - middle.y, middle.y - rect.bottom, 0});
    return x * x + y * y;
  };
  const auto nearest = std::ranges::min_element(cellsOfRows, {}, squareDistance);
  return nearest == cellsOfRows.end() ? firstRowOfLine : firstRowOfLine + nearest->first - 1;
}

}  // namespace

void clickButton(VnInstance& vantile, const VnButton& button, long line, TrackedRow currentRowAtClick) {
  const long row = rowOfButton(vantile, button, line);
  if (row != line && row >= viewOf(vantile).rowCount()) return;

  // The owner may destroy the button in the first notification, so everything is read from it beforehand.
  Evaluation evaluation(vantile, viewOf(vantile), row);
  const ButtonAction action = buttonActionOf(evalInt(button.action, evaluation) & buttonActionMask);
  const bool notifiesOwner = !button.suppressEventProcessing;
  const bool isInDetail = button.band == &vantile.detail;
  const ObjectRef reference = objectReference(vantile, &button);

  const TrackedRow ownRow(*viewOf(vantile).displayedRows(), row);

  // Without rows, a button outside of the detail band has the number that the first one would get.
  const long numberWithoutRow = row < viewOf(vantile).rowCount() ? noRow : row;

  ActiveButton& buttonInAction = vantile.state.get<ActiveButton>();
  const ActiveButton outer = std::exchange(buttonInAction, {button.name, row});

  const bool isCancelled = notifiesOwner && notify(vantile, buttonClicking, row + 1, reference);
  if (!isCancelled) {
    // A button in the detail band acts on its own row, and any other on the current row. If the owner has removed that row, no row has the
    // index, so that nothing is deleted and a new row goes to the end.
    const View& view = viewOf(vantile);
    const std::optional<long> ownIndex = ownRow.find(*view.displayedRows());
    const bool deletesCurrentRow = !isInDetail && action == ButtonAction::deleteRow;
    const bool isOtherRow = deletesCurrentRow && TrackedRow(*view.displayedRows(), currentRow(vantile)) != currentRowAtClick;
    if (isOtherRow) platform::messageBeep();

    const bool isReady = !isOtherRow && (!deletesCurrentRow || isCurrentRowShown(vantile));
    const long target = isInDetail ? ownIndex.value_or(view.rowCount()) : currentRow(vantile);
    const Param result = isReady ? performButtonAction(vantile, action, target) : 0;
    if (notifiesOwner) notify(vantile, buttonClicked, ownIndex.value_or(numberWithoutRow) + 1, result, reference);
  }
  buttonInAction = outer;
}

ActiveButton buttonInAction(VnInstance& vantile) { return vantile.state.get<ActiveButton>(); }

}  // namespace vn
