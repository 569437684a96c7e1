#include "vantile/window/editing/formeritem.h"

#include <cstddef>
#include <optional>

#include "vantile/render/celltext.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/rowslistener.h"
#include "vantile/rows/store/view.h"

namespace vn {

FormerItem::FormerItem(VnInstance& vantile, const TrackedRow& trackedRow, int column) : row_(trackedRow), column_(column) {
  for (const VnColumn& definition : vantile.table->columns)
    types_.push_back(isInQueryMode(vantile) ? VnValueType::character : definition.type.type);

  const Rows& rows = *viewOf(vantile).displayedRows();
  const Rows::Position position = *row_.locate(rows);
  const Row& row = rows.row(position.index, position.buffer);
  const auto valueOf = [&](int number) { return toDbValue(row.cells()[number], types_[std::size_t(number)]); };
  value_ = valueOf(column);
  wasChanged_ = rows.isChanged(row, column);
  rowFlags_ = row.flags();
  if (!row.hasFlag(Row::isNew) || row.hasFlag(Row::modified)) return;

  unmodifiedNewRow_.emplace_back();
  for (int number = 1; number <= rows.columnCount(); number++) unmodifiedNewRow_.push_back(valueOf(number));
}

void FormerItem::restore(VnInstance& vantile) const {
  Rows& rows = *viewOf(vantile).displayedRows();
  const std::optional<Rows::Position> position = row_.locate(rows);
  if (!position || position->buffer == Rows::deleted) return;

  const auto [buffer, index] = *position;
  if (!isOnlyMarkedByRefusedValue(rows, rows.row(index, buffer))) return storeItem(vantile, row_, column_, value_);

  rows.undoSet(index, column_, cellOf(value_), rowFlags_, buffer);
  if (buffer == Rows::primary) notifyDisplayListeners(vantile, [&](RowsListener& listener) { listener.cellChanged(index, column_); });
}

// Returns whether the item counts as modified only because of the refused value, which the database does not have.
bool FormerItem::isOnlyMarkedByRefusedValue(const Rows& rows, const Row& row) const {
  if (row.hasFlag(Row::sent)) return false;

  const auto isFormerValue = [&](const Cell& value, const DbValue& former, int column) {
    return cellsEqual(value, cellOf(former), types_[std::size_t(column)]);
  };
  if (!row.hasFlag(Row::isNew))
    return !wasChanged_ && rows.isChanged(row, column_) && isFormerValue(rows.original(row, column_), value_, column_);

  for (int column = 1; column < int(unmodifiedNewRow_.size()); column++)
    if (column != column_ && !isFormerValue(row.cells()[column], unmodifiedNewRow_[std::size_t(column)], column)) return false;
  return !unmodifiedNewRow_.empty();
}

}  // namespace vn
