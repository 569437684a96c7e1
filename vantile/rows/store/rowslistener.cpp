#include "vantile/rows/store/rowslistener.h"

#include <cstddef>

namespace vn {

RowMapping::RowMapping(const Rows& rows) : rows_(rows), idEpoch_(rows.idEpoch()) {
  oldIds_.reserve(std::size_t(rows.count()));
  for (long index = 0; index < rows.count(); index++) oldIds_.push_back(rows.row(index).id());
}

std::optional<long> RowMapping::newIndexOf(long oldIndex) const {
  // An earlier listener may have reset the rows, after which the same ids belong to other rows.
  if (rows_.idEpoch() != idEpoch_ || oldIndex < 0 || oldIndex >= long(oldIds_.size())) return std::nullopt;
  return rows_.find(oldIds_[std::size_t(oldIndex)], Rows::primary, oldIndex);
}

}  // namespace vn
