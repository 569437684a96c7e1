#include "vantile/rows/operations/rowoperations.h"

#include <optional>
#include <utility>
#include <vector>

#include "vantile/rows/cells.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/initialvalues.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"

namespace vn {

bool arrangeRows(VnInstance& vantile, unsigned steps) {
  // The owner can ask for this between two rows of a retrieve, which arranges all rows at its end.
  const bool isComplete = fetchRemainingRows(vantile) || retrievalOf(primaryVantile(vantile)).isFetchingFirstBatch();
  return isComplete && arrangeCompleteRows(vantile, steps);
}

void arrangeLoadedRows(VnInstance& vantile) { arrangeRows(vantile, stepsForLoadedRows(vantile)); }

void loadDataStatement(VnInstance& vantile) {
  if (!vantile.table) return;
  Rows& rows = *viewOf(vantile).rows;
  const std::vector<std::vector<DbValue>> data = std::exchange(vantile.table->data, {});
  for (const std::vector<DbValue>& values : data) appendValues(rows, values);
  data.empty() ? arrangeLoadedRows(vantile) : void(arrangeRows(vantile));
}

void storeItem(VnInstance& vantile, long row, int column, const DbValue& value) {
  viewOf(vantile).displayedRows()->set(row, column, cellOf(value));
  notifyDisplayListeners(vantile, [&](RowsListener& listener) { listener.cellChanged(row, column); });
}

void storeItem(VnInstance& vantile, const TrackedRow& row, int column, const DbValue& value) {
  Rows& rows = *viewOf(vantile).displayedRows();
  const std::optional<Rows::Position> position = row.locate(rows);
  if (!position || position->buffer == Rows::deleted) return;

  if (position->buffer == Rows::primary) return storeItem(vantile, position->index, column, value);
  rows.set(position->index, column, cellOf(value), position->buffer);
}

const Cell* findCells(VnInstance& vantile, const TrackedRow& row) {
  const Rows& rows = *viewOf(vantile).displayedRows();
  const std::optional<Rows::Position> position = row.locate(rows);
  return position && position->buffer != Rows::deleted ? rows.row(position->index, position->buffer).cells() : nullptr;
}

long insertRow(VnInstance& vantile, long before) {
  constexpr long atEnd = -1;
  if (before < 0 || before >= viewOf(vantile).rowCount()) fetchRemainingRows(vantile);
  if (before >= viewOf(vantile).rowCount()) before = atEnd;

  const VnInstance& primary = primaryVantile(vantile);
  if (!primary.table) return -1;

  std::vector<DbValue> values;
  if (!isInQueryMode(vantile)) {
    for (const VnColumn& column : primary.table->columns) values.push_back(initialValue(column));
  }
  if (isSortRow(vantile, before)) before++;

  Rows& rows = *viewOf(vantile).displayedRows();
  const long oldCount = rows.count();
  const long index = before >= 0 && before < oldCount ? before : oldCount;
  rows.insert(index, cellsOf(values, rows.columnCount()), Row::isNew);

  const TrackedRow newRow(rows, index);
  notifyDisplayListeners(vantile, [&](RowsListener& listener) { listener.rowInserted(index); });
  return newRow.find(*viewOf(vantile).displayedRows()).value_or(-1);
}

void removeRow(VnInstance& vantile, long row) {
  viewOf(vantile).displayedRows()->remove(row);
  notifyDisplayListeners(vantile, [&](RowsListener& listener) { listener.rowRemoved(row); });
}

}  // namespace vn
