#include "vantile/window/taborder.h"

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "include/kqvne80.h"
#include "vantile/children/nestedrows.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

using TabStopList = std::span<VnColumnObject* const>;

bool allowsEditing(const VnInstance& vantile) {
  if (vantile.processing == labelStyle || hasNestedReports(vantile) || isNestedReport(vantile)) return false;
  return !isReadOnly(vantile) && !(windowStyleOf(vantile) & VNS_DROPDOWNCHILD);
}

// When rows are side by side, each column object displays only the rows at one place in the line.
bool displaysRow(const VnInstance& vantile, const VnColumnObject& object, long row) {
  return rowsPerLine(vantile) == 1 || object.rowInDetail - 1 == row % rowsPerLine(vantile);
}

bool focusDependsOnRow(const VnColumnObject* object) {
  const auto isExpression = [](const VnAttr& attribute) { return attribute && attribute->expression; };
  return isExpression(object->width) || isExpression(object->protect) || isExpression(object->visible);
}

CellPosition adjacentCellAmong(TabStopList stops, long lineLength, const CellPosition& cell, CellOrder order) {
  if (order == CellOrder::down) return {cell.row + lineLength, cell.object};
  if (order == CellOrder::up) return {cell.row - lineLength, cell.object};

  const long line = cell.firstRowOfLine();
  const auto stop = std::ranges::find(stops, cell.object);
  if (order == CellOrder::forward) {
    return stop + 1 == stops.end() ? cellInLine(line + lineLength, *stops.front()) : cellInLine(line, **(stop + 1));
  }
  return stop == stops.begin() ? cellInLine(line - lineLength, *stops.back()) : cellInLine(line, **(stop - 1));
}

}  // namespace

bool isTabStop(const VnInstance& vantile, const VnColumnObject& object) {
  return object.band == &vantile.detail && object.tabSequence != 0 && allowsEditing(vantile);
}

std::vector<VnColumnObject*> tabStops(const VnInstance& vantile) {
  std::vector<VnColumnObject*> stops = vantile.columnObjects();
  std::erase_if(stops, [&](const VnColumnObject* object) { return !isTabStop(vantile, *object); });
  return stops;
}

int tabStopCount(const VnInstance& vantile) { return int(tabStops(vantile).size()); }

VnColumnObject* findTabStop(const VnInstance& vantile, long row, int column) {
  for (VnColumnObject* stop : tabStops(vantile)) {
    if (stop->column.value == column && displaysRow(vantile, *stop, row)) return stop;
  }
  return nullptr;
}

VnColumnObject* objectAfterMove(const VnInstance& vantile, VnColumnObject* object, long oldRow, long newRow) {
  const bool hasShiftedInLine = object && (newRow - oldRow) % rowsPerLine(vantile) != 0;
  return hasShiftedInLine ? findTabStop(vantile, newRow, object->column.value) : object;
}

bool canHaveFocus(VnInstance& vantile, const CellPosition& cell) {
  View& view = viewOf(vantile);
  const long line = cell.firstRowOfLine();
  if (!cell.object || !isTabStop(vantile, *cell.object)) return false;
  if (line < 0 || line > cell.row || cell.row >= view.rowCount()) return false;
  if (view.isBeingDeleted(cell.row) || view.customHeight(line) == 0) return false;

  const VnColumnObject& object = *cell.object;
  Evaluation evaluation(vantile, view, cell.row);
  return evalInt(object.width, evaluation) > 0 && !evalInt(object.protect, evaluation) && evalInt(object.visible, evaluation, 1);
}

CellPosition adjacentCell(const VnInstance& vantile, const CellPosition& cell, CellOrder order) {
  return adjacentCellAmong(tabStops(vantile), rowsPerLine(vantile), cell, order);
}

std::optional<CellPosition> findFocusableCell(VnInstance& vantile, const CellPosition& start, CellOrder order) {
  if (!start.object || !isTabStop(vantile, *start.object)) return std::nullopt;

  const View& view = viewOf(vantile);
  const std::vector<VnColumnObject*> stops = tabStops(vantile);
  const long lineLength = rowsPerLine(vantile);

  // If all rows are alike, a few lines show whether any cell can have the focus, and a million others need not be evaluated.
  const bool areRowsAlike = view.heightsVersion() == 0 && std::ranges::none_of(stops, focusDependsOnRow);
  const long maxDistance = areRowsAlike ? 2 * lineLength : view.rowCount();
  const long firstLine = std::max(start.firstRowOfLine() - maxDistance, 0L);
  const long lastLine = std::min(start.firstRowOfLine() + maxDistance, view.rowCount() - 1);

  CellPosition cell = start;
  while (cell.firstRowOfLine() >= firstLine && cell.firstRowOfLine() <= lastLine) {
    if (canHaveFocus(vantile, cell)) return cell;
    cell = adjacentCellAmong(stops, lineLength, cell, order);
  }
  return std::nullopt;
}

CellPosition focusableCellInRow(VnInstance& vantile, long row, VnColumnObject* preferred) {
  if (preferred && !displaysRow(vantile, *preferred, row)) preferred = findTabStop(vantile, row, preferred->column.value);
  if (canHaveFocus(vantile, {row, preferred})) return {row, preferred};

  for (VnColumnObject* stop : tabStops(vantile)) {
    if (displaysRow(vantile, *stop, row) && canHaveFocus(vantile, {row, stop})) return {row, stop};
  }
  return {row, nullptr};
}

}  // namespace vn
