#include "vantile/window/cell.h"

#include "vantile/expr/attributes.h"
#include "vantile/rows/notices.h"
#include "vantile/rows/view.h"
#include "vantile/window/dropdown.h"
#include "vantile/window/edit.h"
#include "vantile/window/focus.h"
#include "vantile/window/owner.h"
#include "vantile/window/selection.h"
#include "vantile/window/settings.h"

namespace vn {

CurrentCell& currentCell(VnInstance& vantile) { return vantile.state.get<CurrentCell>(); }

int tabStops(const VnInstance& vantile) {
  if (vantile.processing == labelStyle || vantile.count(VnObjectType::report) || isReadOnly(vantile)) return 0;
  const auto hasStop = [](const auto& object) {
    const auto* column = cast<VnColumnObject>(object.get());
    return column && column->tabSequence;
  };
  return int(std::count_if(vantile.detail.objects.begin(), vantile.detail.objects.end(), hasStop));
}

bool canHaveFocus(VnInstance& vantile, const VnColumnObject& object, long row) {
  View& view = viewOf(vantile);
  Evaluation at(vantile, view, row + object.rowInDetail - 1);
  const bool isHidden = view.ownHeight(row) == 0 || at.row() >= view.rowCount();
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
  const auto stops = std::span(columns).first(std::size_t(tabStops(vantile)));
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
  notify(vantile, itemFocusChanged, cell.row + 1, referenceTo(vantile, columns[std::size_t(cell.column)]));
}

}  // namespace

bool moveTo(VnInstance& vantile, long row, int column) {
  column = firstOpenColumn(vantile, row, column);
  if (row == currentCell(vantile).row && column == currentCell(vantile).column) return true;
  closeDropDown(vantile);
  if (!acceptText(vantile)) return false;
  const CurrentCell before = currentCell(vantile);
  if (row != before.row) {
    if (notify(vantile, rowFocusChanging, before.row + 1, row + 1)) return false;
    if (row >= viewOf(vantile).rowCount()) return false;  // they have gone meanwhile
  }
  repaintFocus(vantile);
  currentCell(vantile) = {row, column};
  repaintFocus(vantile);
  if (row != before.row) tellNewRow(vantile, before.row, row);
  showCellText(vantile);
  tellNewCell(vantile);
  return true;
}

void startAgain(VnInstance& vantile) {
  currentCell(vantile) = {};
  if (viewOf(vantile).rowCount() > 0) moveTo(vantile, 0, 0);
}

void followInserted(VnInstance& vantile, long row) {
  const CurrentCell cell = currentCell(vantile);
  if (cell.row < 0 || viewOf(vantile).rowCount() == 1) return startAgain(vantile);  // the first row is there to be typed into
  if (cell.row < row) return;
  const long now = cell.row + 1;  // the same row, under its new number
  if (notify(vantile, rowFocusChanging, cell.row + 1, now + 1)) return showCellText(vantile);
  currentCell(vantile).row = now;
  tellNewRow(vantile, cell.row, now);
  tellNewCell(vantile);
}

void followRemoved(VnInstance& vantile, long row) {
  CurrentCell& cell = currentCell(vantile);
  if (cell.row == row) cell.edited = false;
  if (cell.row > row || cell.row >= viewOf(vantile).rowCount()) cell.row--;
  if (cell.row < 0) cell = {};
}

DataCell dataCellOf(VnInstance& vantile) {
  const CurrentCell& cell = currentCell(vantile);
  const auto columns = vantile.columnObjects();
  if (cell.row < 0 || cell.column < 0 || cell.column >= int(columns.size())) return {};
  VnColumnObject* const object = columns[std::size_t(cell.column)];
  const long row = cell.row + object->rowInDetail - 1;
  return row < viewOf(vantile).rowCount() ? DataCell{object, row, object->column.value} : DataCell{};
}

}  // namespace vn
