#include "vantile/rows/arrange.h"

#include "vantile/rows/initial.h"
#include "vantile/rows/view.h"

namespace vn {

namespace {

void appendRow(Rows& rows, std::span<const DbValue> values, unsigned marks = 0) {  // `values` keep the texts meanwhile
  std::vector<Cell> cells;
  for (const DbValue& value : values) cells.push_back(cellOf(value));
  cells.resize(std::size_t(rows.columnCount()));
  rows.append(cells, marks);
}

}  // namespace

void loadData(VnInstance& vantile) {
  if (!vantile.table) return;
  Rows& rows = *viewOf(vantile).rows;
  for (const auto& values : std::exchange(vantile.table->data, {})) appendRow(rows, values);
  rows.tell([](RowsWatcher& watcher) { watcher.rowsReplaced(); });
}

void store(VnInstance& vantile, long row, int column, const DbValue& value) {
  const auto rows = viewOf(vantile).rows;
  rows->set(row, column, cellOf(value));
  rows->tell([&](RowsWatcher& watcher) { watcher.cellChanged(row, column); });
}

long insertRow(VnInstance& vantile, long before) {
  const auto rows = viewOf(vantile).rows;
  const long last = rows->count(), place = before >= 0 && before < last ? before : last;
  std::vector<DbValue> values;
  for (const VnColumn& column : ownerOfRows(vantile).table->columns) values.push_back(initialValue(column));
  appendRow(*rows, values, Row::isNew);
  rows->move(Rows::primary, last, last + 1, Rows::primary, place);
  rows->tell([&](RowsWatcher& watcher) { watcher.rowInserted(place); });
  return place;
}

void removeRow(VnInstance& vantile, long row) {
  const auto rows = viewOf(vantile).rows;
  rows->remove(row);
  rows->tell([&](RowsWatcher& watcher) { watcher.rowRemoved(row); });
}

}  // namespace vn
