#include "vantile/window/editing/celleditor.h"

#include "vantile/expr/attributes.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/columnsettings.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focus.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/windowowner.h"

namespace vn {

CurrentCell& currentCell(VnInstance& vantile) { return vantile.state.get<CurrentCell>(); }

int tabStopCount(const VnInstance& vantile) {
  if (vantile.processing == labelStyle || vantile.objectCount(VnObjectType::report) || isReadOnly(vantile)) return 0;
  const auto hasStop = [](const auto& object) {
    const auto* column = cast<VnColumnObject>(object.get());
    return column && column->tabSequence;
  };
  return int(std::count_if(vantile.detail.objects.begin(), vantile.detail.objects.end(), hasStop));
}

int tabStopIndex(const VnInstance& vantile, const VnColumnObject* column) {
  const auto columns = vantile.columnObjects();
  const auto end = columns.begin() + tabStopCount(vantile), place = std::find(columns.begin(), end, column);
  return place == end ? -1 : int(place - columns.begin());
}

bool canHaveFocus(VnInstance& vantile, const VnColumnObject& object, long row) {
  View& view = viewOf(vantile);
  Evaluation at(vantile, view, row + object.rowInDetail - 1);
  const bool isHidden = view.customHeight(row) == 0 || at.row() >= view.rowCount();
  return !isHidden && evalInt(object.width, at) > 0 && !evalInt(object.protect, at) && evalInt(object.visible, at, 1);
}

namespace {

bool differsByRow(const VnColumnObject& object) {
  const auto isWorkedOut = [](const VnAttr& attribute) { return attribute && attribute->expression; };
  return isWorkedOut(object.width) || isWorkedOut(object.protect) || isWorkedOut(object.visible);
}

// From a cell on, line by line.
int firstOpenColumn(VnInstance& vantile, long& row, int column) {  // -1: there is none
  const auto columns = vantile.columnObjects();
  const auto stops = std::span(columns).first(std::size_t(tabStopCount(vantile)));
  if (column < 0 || column >= int(stops.size())) return -1;
  const bool areAlike = viewOf(vantile).heightsVersion() == 0 &&
                        std::none_of(stops.begin(), stops.end(), [](const auto* object) { return differsByRow(*object); });
  const long perLine = std::max(vantile.rowsPerDetail, 1), first = row;
  for (long line = row; line < viewOf(vantile).rowCount() && !(areAlike && line > first + perLine); line += perLine, column = 0)
    for (; column < int(stops.size()); column++)
      if (canHaveFocus(vantile, *stops[std::size_t(column)], line)) {
        row = line;
        return column;
      }
  return -1;
}

void tellNewCell(VnInstance& vantile) {
  const CurrentCell& cell = currentCell(vantile);
  const auto columns = vantile.columnObjects();
  if (cell.column < 0 || cell.column >= int(columns.size())) return;
  notify(vantile, itemFocusChanged, cell.row + 1, objectReference(vantile, columns[std::size_t(cell.column)]));
}

}  // namespace

bool moveToCell(VnInstance& vantile, long row, int column) {
  column = firstOpenColumn(vantile, row, column);
  if (row == currentCell(vantile).row && column == currentCell(vantile).column) return true;
  const VnColumnObject* const wanted = column < 0 ? nullptr : vantile.columnObjects()[std::size_t(column)];
  closeDropDown(vantile);
  if (!acceptText(vantile)) return false;
  const CurrentCell before = currentCell(vantile);
  if (row != before.row) {
    if (notify(vantile, rowFocusChanging, before.row + 1, row + 1)) return false;
    if (row >= viewOf(vantile).rowCount()) return false;  // they have gone meanwhile
  }
  column = tabStopIndex(vantile, wanted);  // the owner may have changed the definition
  if (wanted && column < 0) return false;
  invalidateFocusRect(vantile);
  currentCell(vantile) = {row, column};
  invalidateFocusRect(vantile);
  if (row != before.row) onCurrentRowChanged(vantile, before.row, row);
  updateEditText(vantile);
  tellNewCell(vantile);
  return true;
}

void moveToFirstCell(VnInstance& vantile) {
  currentCell(vantile) = {};
  if (viewOf(vantile).rowCount() > 0) moveToCell(vantile, 0, 0);
}

void followInserted(VnInstance& vantile, long row) {
  const CurrentCell cell = currentCell(vantile);
  if (cell.row < 0 || viewOf(vantile).rowCount() == 1) return moveToFirstCell(vantile);  // the first row is there to be typed into
  if (cell.row < row) return;
  const long now = cell.row + 1;  // the same row, under its new number
  if (notify(vantile, rowFocusChanging, cell.row + 1, now + 1)) return updateEditText(vantile);
  currentCell(vantile).row = now;
  onCurrentRowChanged(vantile, cell.row, now);
  tellNewCell(vantile);
}

void followRemoved(VnInstance& vantile, long row) {
  CurrentCell& cell = currentCell(vantile);
  if (cell.row == row) cell.edited = false;
  if (cell.row > row || cell.row >= viewOf(vantile).rowCount()) cell.row--;
  if (cell.row < 0) cell = {};
}

DataCell currentDataCell(VnInstance& vantile) {
  const CurrentCell& cell = currentCell(vantile);
  const auto columns = vantile.columnObjects();
  if (cell.row < 0 || cell.column < 0 || cell.column >= int(columns.size())) return {};
  VnColumnObject* const object = columns[std::size_t(cell.column)];
  const long row = cell.row + object->rowInDetail - 1;
  return row < viewOf(vantile).rowCount() ? DataCell{object, row, object->column.value} : DataCell{};
}

}  // namespace vn
