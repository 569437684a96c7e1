#include "vantile/window/editing/navigation.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "include/kqvne80.h"
#include "platform/controls/controls.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/record/gridtable.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/scrolling/paging.h"
#include "vantile/window/scrolling/scrollbars.h"
#include "vantile/window/scrolling/scrollto.h"
#include "vantile/window/taborder.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

// ---- Fetching rows ----

// Fetches rows of a retrieve as needed until `row` exists or the result ends. Returns whether any were fetched. The owner is notified
// meanwhile, so rows and objects must be looked up again afterwards.
bool fetchRowsUpTo(VnInstance& vantile, long row) {
  bool hasFetched = false;
  while (row >= viewOf(vantile).rowCount() && hasRemainingRows(vantile) && fetchMoreRows(vantile)) {
    hasFetched = true;
  }
  return hasFetched;
}

// ---- Finding the target ----

// Finds the cell that an action leads to among the rows that are there. It never notifies the owner, and must not be used after anything
// that does.
class TargetFinder {
 public:
  TargetFinder(VnInstance& vantile, const CellPosition& origin)
      : vantile_(vantile), origin_(origin), stops_(tabStops(vantile)), lastRow_(viewOf(vantile).rowCount() - 1) {
    if (origin_.object && !isTabStop(vantile, *origin_.object)) origin_.object = nullptr;
  }

  // Returns nullopt at an edge. For the two page actions, `argument` is the scroll position of the new page.
  std::optional<CellPosition> find(NavigationAction action, long argument) const {
    if (lastRow_ < 0) return std::nullopt;

    switch (action) {
      case NavigationAction::priorRow:
        return inAdjacentRow(CellOrder::up);
      case NavigationAction::nextRow:
        return inAdjacentRow(CellOrder::down);
      case NavigationAction::priorColumn:
        return inAdjacentColumn(CellOrder::backward);
      case NavigationAction::nextColumn:
        return inAdjacentColumn(CellOrder::forward);
      case NavigationAction::firstColumn:
        return endOfLine(originRow(), CellOrder::forward).value_or(originCell());
      case NavigationAction::lastColumn:
        return endOfLine(originRow(), CellOrder::backward).value_or(originCell());
      case NavigationAction::firstRow:
        return fromEndOfLine(0, CellOrder::forward).value_or(CellPosition{0, nullptr});
      case NavigationAction::lastRow:
        return fromEndOfLine(lastRow_, CellOrder::backward).value_or(CellPosition{lastRow_, nullptr});
      case NavigationAction::priorPage:
      case NavigationAction::nextPage:
        return inPage(argument);
      case NavigationAction::toRow:
        return inRow(std::max(argument, 1L) - 1);
      case NavigationAction::toColumn:
        return inColumn(int(argument));
      case NavigationAction::ensureVisible:
        break;
    }
    return origin_;
  }

 private:
  // Without a current row, actions that stay in the row use the first one.
  long originRow() const { return std::clamp(origin_.row, 0L, lastRow_); }
  CellPosition originCell() const { return {originRow(), origin_.object}; }

  // A page can begin with the rest of a row. If the next row is on it as a whole, the page leads there.
  long firstRowInSight(long pageTop) const {
    const auto layout = screenLayout(vantile_);
    const auto [first, end] = layout->visibleRowsFrom(pageTop);
    const long next = layout->firstRowOfNextLine(first);
    return next < end && layout->blockTop(first) < pageTop ? next : first;
  }

  std::optional<CellPosition> inAdjacentRow(CellOrder order) const {
    if (origin_.object) return findFocusableCell(vantile_, adjacentCell(vantile_, origin_, order), order);

    const long distance = order == CellOrder::down ? rowsPerLine(vantile_) : -rowsPerLine(vantile_);
    const long row = origin_.row == noRow && order == CellOrder::down ? 0 : origin_.row + distance;
    if (row < 0 || row > lastRow_) return std::nullopt;
    return focusableCellInRow(vantile_, row, nullptr);
  }

  std::optional<CellPosition> inAdjacentColumn(CellOrder order) const {
    if (!origin_.object) return fromEndOfLine(originRow(), order);
    return findFocusableCell(vantile_, adjacentCell(vantile_, origin_, order), order);
  }

  // Searches forward from the first tab stop of the line that contains `row`, or backward from its last.
  std::optional<CellPosition> fromEndOfLine(long row, CellOrder order) const {
    if (stops_.empty()) return std::nullopt;

    const long line = row - row % rowsPerLine(vantile_);
    VnColumnObject& stop = order == CellOrder::forward ? *stops_.front() : *stops_.back();
    return findFocusableCell(vantile_, cellInLine(line, stop), order);
  }

  // Like `fromEndOfLine`, but never leads to another line.
  std::optional<CellPosition> endOfLine(long row, CellOrder order) const {
    const std::optional<CellPosition> cell = fromEndOfLine(row, order);
    return cell && cell->firstRowOfLine() == row - row % rowsPerLine(vantile_) ? cell : std::nullopt;
  }

  // Returns the next row, beginning with `row` itself, that has not been hidden by a height of 0. If there is none, `row` stands in.
  long shownRowFrom(long row) const {
    const View& view = viewOf(vantile_);
    long shown = row;
    while (shown <= lastRow_ && view.customHeight(shown - shown % rowsPerLine(vantile_)) == 0) shown++;
    return shown <= lastRow_ ? shown : row;
  }

  // A row that is named becomes current even if none of its cells can have the focus, because whoever named it may delete it next. The
  // column stays the same if possible, or is that in which the user has been in this row.
  CellPosition inRow(long wantedRow) const {
    const long row = std::clamp(wantedRow, 0L, lastRow_);
    return focusableCellInRow(vantile_, row, origin_.object);
  }

  // The user can go on typing in the first row of the page that permits it. No row out of sight becomes current.
  CellPosition inPage(long pageTop) const {
    const long first = std::clamp(firstRowInSight(pageTop) + origin_.row - origin_.firstRowOfLine(), 0L, lastRow_);
    const long end = std::min(screenLayout(vantile_)->visibleRowsFrom(pageTop).end, lastRow_ + 1);
    for (long row = first; row < end; row++) {
      if (const CellPosition cell = focusableCellInRow(vantile_, row, origin_.object); cell.object) return cell;
    }
    return focusableCellInRow(vantile_, shownRowFrom(first), origin_.object);
  }

  CellPosition inColumn(int column) const {
    if (column == origin_.column()) return originCell();

    const CellPosition wanted{originRow(), findTabStop(vantile_, originRow(), column)};
    const std::optional<CellPosition> cell = findFocusableCell(vantile_, wanted, CellOrder::forward);
    return cell && cell->row == wanted.row ? *cell : originCell();
  }

  VnInstance& vantile_;
  CellPosition origin_;
  const std::vector<VnColumnObject*> stops_;
  const long lastRow_;
};

// The cell at which a move began. It is safe to use after notifications.
class MoveOrigin {
 public:
  MoveOrigin(VnInstance& vantile, const CellPosition& cell)
      : vantile_(vantile), row_(*viewOf(vantile).displayedRows(), cell.row), originalIndex_(cell.row), column_(cell.object) {}

  // Returns where the cell is now. If its row has been removed, the row that has taken its place stands in for it.
  CellPosition find() const {
    const long row = row_.find(*viewOf(vantile_).displayedRows()).value_or(originalIndex_);
    return {row, objectAfterMove(vantile_, column_.get(), originalIndex_, row)};
  }

 private:
  VnInstance& vantile_;
  TrackedRow row_;
  long originalIndex_;
  TrackedColumn column_;
};

// A step past the last row fetches more rows and searches again. The number of rows doubles each time, so that a long run of protected
// rows is not searched once for every batch.
std::optional<CellPosition> findTargetFetching(VnInstance& vantile, const MoveOrigin& origin, NavigationAction action, long argument) {
  const bool hasColumn = origin.find().object != nullptr;
  const bool movesDown = action == NavigationAction::nextRow || (action == NavigationAction::nextColumn && hasColumn);
  for (long rowsWanted = 1;; rowsWanted *= 2) {
    const std::optional<CellPosition> target = TargetFinder(vantile, origin.find()).find(action, argument);
    if (target || !movesDown || !fetchRowsUpTo(vantile, viewOf(vantile).rowCount() + rowsWanted - 1)) return target;
  }
}

// ---- Scrolling the cell into view ----

// Returns the vertical scroll position at which `row` is visible.
long positionShowingRow(VnInstance& vantile, long row) {
  const auto layout = screenLayout(vantile);
  const long position = scrollPositionOf(vantile).y;
  const auto [firstVisible, endVisible] = visibleRows(vantile);
  if (row >= firstVisible && row < endVisible) return position;
  if (!vantile.groups.empty()) return layout->pageOf(row).top;

  const long rowTop = layout->blockTop(row);
  if (row != endVisible) return rowTop;

  // The row just below the visible ones comes in at the lower edge. The window scrolls by as few whole lines as that takes.
  const long minPosition = layout->detailTop(row) + layout->rowHeight(row) - layout->pageHeight();
  if (minPosition <= position) return position;

  const long topLine = layout->rowAt(minPosition);
  const long nextLine = layout->firstRowOfNextLine(topLine);
  const bool isFarEnough = layout->blockTop(topLine) >= minPosition || nextLine >= layout->rowCount();
  return std::min(layout->blockTop(isFarEnough ? topLine : nextLine), rowTop);
}

// Returns how far to scroll so that the interval from `begin` to `end` lies between 0 and `size`. If it is too long, its beginning wins.
int scrollDistanceToShow(int begin, int end, int size) {
  if (begin < 0) return begin;
  return end > size ? std::min(begin, end - size) : 0;
}

// Returns the offset inside a row taller than the window at which `shown`, a part of the row in client coordinates, is visible. It is as
// close to `offset` as possible.
int offsetShowingCell(VnInstance& vantile, long line, const Rect& shown, int offset) {
  constexpr int marginAbove = 1;
  constexpr int marginBelow = 5;
  const ScrollPosition position = scrollPositionOf(vantile);
  const long rowTop = detailArea(vantile).top + screenLayout(vantile)->blockTop(line) - position.y - position.offsetInRow;
  const int top = int(shown.top - rowTop) - offset;
  return offset + scrollDistanceToShow(top - marginAbove, top + shown.height() + marginBelow, screenTargetOf(vantile).page.cy);
}

// The line of a text that has to be visible if the whole cell has no space in the window.
enum class ShownLine {
  caret,
  // While the whole text is selected, as in a cell that has just been entered, the next character becomes the first one.
  nextCharacter,
};

// Returns the cell or, if that is higher or wider than the window, a part of it with the line of its text or the caret. The argument and
// the result are in client coordinates.
Rect rectToShow(VnInstance& vantile, const Rect& textRect, ShownLine line) {
  // The lines on both sides of a grid cell come into view with it.
  const Rect cellRect = textRect.inflateRect(isGrid(vantile) ? 1 : 0, 0);
  const Window edit = editWindowOf(vantile);
  const Rect view = activePane(vantile).area;
  const bool isTooHigh = cellRect.height() > detailArea(vantile).height();
  const bool isTooWide = cellRect.width() > view.width();
  if (!edit || (!isTooHigh && !isTooWide)) return cellRect;

  int selectionBegin = 0;
  int selectionEnd = 0;
  edit.sendMessage(EM_GETSEL, param(&selectionBegin), param(&selectionEnd));
  const bool isAllSelected = selectionBegin == 0 && selectionEnd == edit.sendMessage(WM_GETTEXTLENGTH);
  const bool showsCaret = line == ShownLine::caret || !isAllSelected;
  Rect shown = cellRect;
  if (isTooHigh) {
    constexpr Param atCaret = -1;
    const CellPosition cell = currentCell(vantile);
    shown.top += int(edit.sendMessage(EM_GETLINETOP, showsCaret ? atCaret : 0));
    shown.bottom = shown.top + appearanceOf(vantile, *cell.object, cell.row).font.getTextMetrics().height;
  }
  if (isTooWide) {
    // If the caret is outside the view, the text in front of the caret comes into view with it.
    constexpr int caretWidth = 1;
    const int caret = textRect.left + (showsCaret && getFocus() == edit ? getCaretPos().x : 0);
    const bool isCaretInView = view.left <= caret && caret + caretWidth <= view.right;
    shown.left = std::max(cellRect.left, isCaretInView ? view.left : caret + caretWidth - view.width());
    shown.right = shown.left + view.width();
  }
  return shown;
}

// A row that is taller than the window can be in sight although the cell is not. Returns the vertical scroll position at which `shown`, a
// part of the cell in client coordinates, is visible. It is as close to `position` as possible.
long positionShowingCell(VnInstance& vantile, const Rect& shown, long position) {
  const Rect area = detailArea(vantile);
  const int top = shown.top + int(scrollPositionOf(vantile).y - position) - area.top;
  return position + scrollDistanceToShow(top, top + shown.height(), area.height());
}

bool isRowAction(NavigationAction action) {
  switch (action) {
    case NavigationAction::priorRow:
    case NavigationAction::nextRow:
    case NavigationAction::firstRow:
    case NavigationAction::lastRow:
    case NavigationAction::priorPage:
    case NavigationAction::nextPage:
    case NavigationAction::toRow:
      return true;
    default:
      return false;
  }
}

// `pageTop` is the vertical position if the action dictates one.
void scrollToCurrentCell(VnInstance& vantile, NavigationAction action, long previousRow, std::optional<long> pageTop,
                         ShownLine shownLine = ShownLine::nextCharacter) {
  const CellPosition cell = currentCell(vantile);
  const long line = cell.firstRowOfLine();
  if (line < 0 || isInPreview(vantile)) return;

  ScrollPosition wanted = scrollPositionOf(vantile);
  wanted.y = pageTop ? *pageTop : positionShowingRow(vantile, line);

  // A row taller than the window is entered at its top.
  if (cell.row != previousRow || (isRowAction(action) && action != NavigationAction::toRow)) wanted.offsetInRow = 0;

  // This rectangle is known even while the row is out of sight.
  if (const std::optional<Rect> rect = cell.object ? wholeCellRect(vantile, *cell.object, line) : std::nullopt) {
    const Rect shown = rectToShow(vantile, *rect, shownLine);
    if (!isRowAction(action) && isRowTallerThanWindow(vantile)) {
      wanted.offsetInRow = offsetShowingCell(vantile, line, shown, wanted.offsetInRow);
    } else if (!pageTop && cell.object->band == &vantile.detail) {
      wanted.y = positionShowingCell(vantile, shown, wanted.y);
    }
    if (!(windowStyleOf(vantile) & VNS_NOAUTOHSCROLL)) {
      const Pane pane = activePane(vantile);
      const Rect shownInPane = shown.offsetRect(-pane.area.left, 0);
      wanted.xOf(pane.side) += scrollDistanceToShow(shownInPane.left, shownInPane.right, pane.area.width());
    }
  }
  scrollTo(vantile, wanted);
}

void fetchRowsForAction(VnInstance& vantile, NavigationAction action, long argument) {
  if (action == NavigationAction::toRow) fetchRowsUpTo(vantile, std::max(argument, 1L) - 1);
  if (action == NavigationAction::nextPage) fetchRowsUpTo(vantile, visibleRows(vantile).end + rowsToFillWindow(vantile));
}

std::optional<long> pageTopFor(VnInstance& vantile, NavigationAction action) {
  if (action == NavigationAction::firstRow) return 0;
  if (action == NavigationAction::priorPage) return previousPagePosition(vantile);
  if (action == NavigationAction::nextPage) return nextPagePosition(vantile);
  return std::nullopt;
}

}  // namespace

NavigationResult performNavigation(VnInstance& vantile, NavigationAction action, long argument, ColumnInRow column) {
  if (action == NavigationAction::lastRow && hasRemainingRows(vantile)) fetchRemainingRows(vantile);
  if (isInPreview(vantile)) return navigatePreview(vantile, action, argument);

  if (viewOf(vantile).rowCount() > 0) fetchRowsForAction(vantile, action, argument);
  if (viewOf(vantile).rowCount() == 0) return NavigationResult::atEdge;

  const std::optional<long> pageTop = pageTopFor(vantile, action);
  const CellPosition start = currentCell(vantile);
  const MoveOrigin origin(vantile, {start.row, column == ColumnInRow::current ? start.object : nullptr});
  const auto findTarget = [&] { return findTargetFetching(vantile, origin, action, pageTop.value_or(argument)); };

  if (const std::optional<CellPosition> firstTarget = findTarget(); firstTarget != currentCell(vantile)) {
    // A row number means the row that has it now, also if the owner moves it while the text is stored.
    const bool namesRow = action == NavigationAction::toRow && firstTarget;
    const TrackedRow requestedRow(*viewOf(vantile).displayedRows(), namesRow ? firstTarget->row : noRow);
    if (!leaveCurrentCell(vantile)) return NavigationResult::refused;

    if (const std::optional<long> row = requestedRow.find(*viewOf(vantile).displayedRows())) argument = *row + 1;

    // Storing the text may have protected or released cells, and the owner may have changed anything, so the search is repeated.
    const std::optional<CellPosition> target = findTarget();
    if (!target) return NavigationResult::atEdge;
    if (!setCurrentCell(vantile, *target)) return NavigationResult::refused;
  }

  scrollToCurrentCell(vantile, action, origin.find().row, pageTop);
  return NavigationResult::done;
}

bool prepareCellForInput(VnInstance& vantile, CellInput input) {
  if (!mayUserChangeCell(vantile, input)) return false;

  const std::optional<Rect> rect = currentCellRect(vantile);
  const bool wasInSight = rect && !rect->intersectRect(detailArea(vantile)).intersectRect(activePane(vantile).area).isRectEmpty();
  performNavigation(vantile, NavigationAction::ensureVisible);
  return wasInSight || input != CellInput::command;
}

void scrollCaretIntoView(VnInstance& vantile) {
  scrollToCurrentCell(vantile, NavigationAction::ensureVisible, currentRow(vantile), std::nullopt, ShownLine::caret);
}

void scrollCurrentRowIntoView(VnInstance& vantile) {
  const long row = currentCell(vantile).firstRowOfLine();
  if (row < 0 || isInPreview(vantile)) return;

  ScrollPosition wanted = scrollPositionOf(vantile);
  wanted.y = positionShowingRow(vantile, row);
  scrollTo(vantile, wanted);
}

}  // namespace vn
