#include "vantile/window/input/navigation.h"

#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/scrolling/hittest.h"
#include "vantile/window/scrolling/screentarget.h"
#include "vantile/window/scrolling/scroll.h"

namespace vn {

using namespace platform;

namespace {

struct Place {
  long row;
  int column;
};

bool fetchUpTo(VnInstance& vantile, long row) {  // false: there is no such row
  while (row >= viewOf(vantile).rowCount())
    if (retrievalOf(vantile).state() != Retrieval::pending || !retrievalOf(vantile).fetchMore()) return false;
  return row >= 0;
}

// Where an action leads from a place; nothing: an edge is in the way.
class Course {
 public:
  Course(VnInstance& vantile, int action)
      : vantile_(vantile), action_(action), perLine_(std::max(vantile.rowsPerDetail, 1)), columns_(tabStopCount(vantile)) {}

  std::optional<Place> from(Place at, long argument) {
    const long last = viewOf(vantile_).rowCount() - 1;
    switch (action_) {
      case priorRow:
      case nextRow:
      case priorColumn:
      case nextColumn:
        return step(at);
      case firstColumn:
        return Place{at.row, 0};
      case firstRow:
        return Place{0, 0};
      case lastColumn:
        return Place{at.row, columns_ - 1};
      case lastRow:
        return Place{last, columns_ - 1};
      case priorPage:
      case nextPage:
        return Place{screenLayout(vantile_)->rowAt(argument), at.column};
      case toRow:
        return toRowOf(at, std::max(argument - 1, 0L));
      case toColumn:
        return Place{at.row, columnNumbered(argument).value_or(at.column)};
      default:
        return at;
    }
  }

  std::optional<Place> pastClosed(Place at) {  // on to the next cell that can have the focus
    if (at.column < 0) return at;
    const auto objects = vantile_.columnObjects();
    while (!canHaveFocus(vantile_, *objects[std::size_t(at.column)], at.row)) {
      const auto next = action_ <= nextRow ? step(at) : beside(at, goesBack() ? -1 : 1);
      if (!next) return {};
      at = *next;
    }
    return at;
  }

 private:
  bool goesBack() const { return action_ == priorColumn || action_ == lastColumn || action_ == lastRow; }
  std::optional<Place> step(Place at) {
    if (action_ == priorRow || action_ == nextRow) return line(at, action_ == priorRow ? -1 : 1);
    return at.column < 0 ? std::nullopt : beside(at, action_ == priorColumn ? -1 : 1);
  }
  std::optional<Place> line(Place at, int lines) {
    at.row += lines * perLine_;
    return fetchUpTo(vantile_, at.row) ? std::optional(at) : std::nullopt;
  }
  std::optional<Place> beside(Place at, int columns) {
    at.column += columns;
    if (at.column >= 0 && at.column < columns_) return at;
    at.column = columns > 0 ? 0 : columns_ - 1;
    return line(at, columns);
  }
  std::optional<int> columnNumbered(long number) const {
    const auto objects = vantile_.columnObjects();
    for (int i = 0; i < columns_; i++)
      if (objects[std::size_t(i)]->column.value == number) return i;
    return {};
  }
  Place toRowOf(Place at, long row) {  // of rows side by side each has column objects of its own
    if (!fetchUpTo(vantile_, row)) row = viewOf(vantile_).rowCount() - 1;
    if (perLine_ == 1 || at.column < 0) return {row, at.column};
    const auto objects = vantile_.columnObjects();
    const int number = objects[std::size_t(at.column)]->column.value;
    for (int i = 0; i < columns_; i++)
      if (objects[std::size_t(i)]->column.value == number && objects[std::size_t(i)]->rowInDetail - 1 == row % perLine_) at.column = i;
    return {row / perLine_ * perLine_, at.column};
  }
  VnInstance& vantile_;
  int action_;
  long perLine_;
  int columns_;
};

long positionShowing(VnInstance& vantile, long row) {
  const auto layout = screenLayout(vantile);
  const long now = scrollPositionOf(vantile).y, page = layout->pageHeight(), top = layout->blockTop(row);
  const auto [first, end] = visibleRows(vantile);
  if (row >= first && row < end) return now;
  if (!vantile.groups.empty()) return layout->pageOf(row).top;
  if (row != end) return top;
  const long needed = layout->detailTop(row) + layout->rowHeight(row) - page;  // the next one comes in at the lower edge
  if (needed <= now) return now;
  const long line = layout->rowAt(needed), next = layout->firstRowOfNextLine(line);
  return std::min(layout->blockTop(line) >= needed || next >= layout->rowCount() ? layout->blockTop(line) : layout->blockTop(next), top);
}

// How far a stretch has to move to lie between 0 and `room`; its beginning counts more.
int shiftInto(int begin, int end, int room) { return begin < 0 ? begin : end > room ? std::min(begin, end - room) : 0; }

void bringIntoView(VnInstance& vantile, std::optional<long> position) {
  const CurrentCell cell = currentCell(vantile);
  if (cell.row < 0 || cell.row >= viewOf(vantile).rowCount()) return;
  ScrollPosition wanted = scrollPositionOf(vantile);
  wanted.y = position.value_or(positionShowing(vantile, cell.row));
  const auto place = cellRect(vantile, cell.row, cell.column);
  const Target screen = screenTargetOf(vantile);
  if (place && isRowTallerThanWindow(vantile)) {
    const int top = detailArea(vantile).top;
    wanted.offsetInRow += shiftInto(place->top - top - 1, place->bottom - top + 5, screen.page.cy);
  }
  if (!(windowStyleOf(vantile) & styleNoAutoHScroll)) {
    const auto stands = place ? place : rowRect(vantile, cell.row);
    if (cell.column >= 0 && stands) wanted.x += shiftInto(stands->left, stands->right, screen.page.cx);
  }
  scrollTo(vantile, wanted);
}

}  // namespace

bool performNavigation(VnInstance& vantile, int action, long argument) {
  if (viewOf(vantile).rowCount() == 0) return true;
  std::optional<long> position;
  if (action == nextPage) fetchUpTo(vantile, visibleRows(vantile).second + rowsToFillWindow(vantile));
  if (action == firstRow) position = 0;
  if (action == priorPage) position = argument = previousPagePosition(vantile);
  if (action == nextPage) position = argument = nextPagePosition(vantile);

  const CurrentCell from = currentCell(vantile);
  Course course(vantile, action);
  auto to = course.from({action == nextRow ? from.row : std::max(from.row, 0L), from.column}, argument);
  if (to && action < ensureVisible) to = course.pastClosed(*to);
  if (!to) return acceptText(vantile);
  if ((to->row != from.row || to->column != from.column) && !moveToCell(vantile, to->row, to->column)) return false;
  bringIntoView(vantile, position);
  return false;
}

ModifierKeys ModifierKeys::current() { return {getKeyState(VK_SHIFT) < 0, getKeyState(VK_CONTROL) < 0, getKeyState(VK_MENU) < 0}; }

namespace {

struct KeyRow {
  int key, action, withShift, withCtrl, withAlt;
  const Notification<>*out, *backOut;  // sent at an edge
};
constexpr KeyRow keys[] = {
    {VK_TAB, nextColumn, priorColumn, nextColumn, nextColumn, &tabOut, &backTabOut},
    {VK_RETURN, nextRow, priorRow, nextRow, nextRow, &downOut, &upOut},
    {VK_PRIOR, priorPage, priorPage, 17, priorPage, nullptr, nullptr},
    {VK_NEXT, nextPage, nextPage, 18, nextPage, nullptr, nullptr},
    {VK_END, lastColumn, lastColumn, lastRow, lastColumn, nullptr, nullptr},
    {VK_HOME, firstColumn, firstColumn, firstRow, firstColumn, nullptr, nullptr},
    {VK_UP, priorRow, priorRow, priorRow, 13, &upOut, &upOut},
    {VK_LEFT, priorRow, priorRow, priorRow, 15, &upOut, &upOut},
    {VK_DOWN, nextRow, nextRow, nextRow, 14, &downOut, &downOut},
    {VK_RIGHT, nextRow, nextRow, nextRow, 16, &downOut, &downOut},
};

const KeyRow* rowOf(int key) {
  for (const KeyRow& row : keys)
    if (row.key == key) return &row;
  return nullptr;
}

int actionOf(const KeyRow& row, const ModifierKeys& held) {  // with several of them held none counts
  if (held.shift + held.ctrl + held.alt != 1) return row.action;
  return held.shift ? row.withShift : held.ctrl ? row.withCtrl : row.withAlt;
}

bool choosesRow(int key, int action, bool hasMoved) {
  const bool isArrow = key >= VK_LEFT && key <= VK_DOWN;
  return isArrow ? action < ensureVisible : hasMoved && (key == VK_END || key == VK_HOME);
}

}  // namespace

bool isNavigationKey(int key) { return rowOf(key); }

bool navigateByKey(VnInstance& vantile, int key, const ModifierKeys& held) {
  const KeyRow& row = *rowOf(key);
  int action = actionOf(row, held);
  const bool isList = windowStyleOf(vantile) & styleSelectCurrentRow;
  if (isList && key == VK_END) action = lastRow;
  if (isList && key == VK_HOME) action = firstRow;

  const long before = currentCell(vantile).row;
  const bool isAtEdge = performNavigation(vantile, action);
  const bool isBack = action == priorRow || action == priorColumn;
  if (const Notification<>* const out = isBack ? row.backOut : row.out; isAtEdge && out) notify(vantile, *out);
  if (isList && choosesRow(key, action, currentCell(vantile).row != before)) notify(vantile, rowChosen);
  return isAtEdge && key == VK_TAB;
}

}  // namespace vn
