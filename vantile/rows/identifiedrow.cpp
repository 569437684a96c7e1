#include "vantile/rows/identifiedrow.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "vantile/rows/store/view.h"
#include "vantile/rows/valuekey.h"

namespace vn {

namespace {

bool isKeySet(const VnInstance& vantile, const Cell* cells) {
  const std::vector<VnColumn>& columns = vantile.table->columns;
  for (std::size_t index = 0; index < columns.size(); index++) {
    if (columns[index].key && !cells[index + 1].isNull()) return true;
  }
  return false;
}

// Without a key, all columns identify a row.
std::vector<std::string> keysOf(const VnInstance& vantile, const Cell* cells) {
  const std::vector<VnColumn>& columns = vantile.table->columns;
  const bool hasKey = isKeySet(vantile, cells);
  std::vector<std::string> keys;
  for (std::size_t index = 0; index < columns.size(); index++) {
    const VnValueType type = columns[index].type.type;
    if ((!hasKey || columns[index].key) && type != VnValueType::blob) keys.push_back(valueKey(cells[index + 1], type));
  }
  return keys;
}

}  // namespace

IdentifiedRow::IdentifiedRow(VnInstance& vantile, long index, bool findsInsertedRows)
    : row_(*viewOf(vantile).displayedRows(), index), index_(index), idEpoch_(viewOf(vantile).displayedRows()->idEpoch()) {
  const View& view = viewOf(vantile);
  const bool isRow = index >= 0 && index < view.rowCount() && !view.criteria;
  if (!isRow || (!findsInsertedRows && view.rows->row(index).hasFlag(Row::isNew))) return;

  keys_ = keysOf(vantile, view.cells(index));
  hasKey_ = isKeySet(vantile, view.cells(index));
}

std::optional<long> IdentifiedRow::find(VnInstance& vantile) const {
  const View& view = viewOf(vantile);
  if (view.displayedRows()->idEpoch() == idEpoch_) return row_.find(*view.displayedRows());
  if (keys_.empty() || view.criteria || !vantile.table) return std::nullopt;

  if (index_ < view.rowCount() && hasSameKey(vantile, index_)) return index_;

  std::optional<long> found;
  for (long row = 0; row < view.rowCount(); row++) {
    if (hasSameKey(vantile, row) && std::exchange(found, row)) return std::nullopt;
  }
  return found;
}

bool IdentifiedRow::isAt(VnInstance& vantile, long index) const {
  const bool hasSameRows = viewOf(vantile).displayedRows()->idEpoch() == idEpoch_;
  return (hasSameRows || hasSameKey(vantile, index)) && find(vantile) == index;
}

bool IdentifiedRow::hasSameKey(VnInstance& vantile, long index) const { return keysOf(vantile, viewOf(vantile).cells(index)) == keys_; }

}  // namespace vn
