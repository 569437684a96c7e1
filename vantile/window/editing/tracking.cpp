#include "vantile/window/editing/tracking.h"

#include <memory>
#include <optional>

namespace vn {

namespace {

// Inserting or deleting one row shifts the others by at most one place, so the neighbours are tried before the whole buffer is searched.
std::optional<long> findRowNear(const Rows& rows, RowId id, long index) {
  for (const long candidate : {index, index + 1, index - 1}) {
    if (candidate >= 0 && candidate < rows.count() && rows.row(candidate).id() == id) return candidate;
  }
  return rows.find(id);
}

}  // namespace

TrackedRow::TrackedRow(const View& view, long index) {
  if (index < 0 || index >= view.displayedRows()->count()) return;

  rows_ = view.displayedRows();
  idEpoch_ = view.displayedRows()->idEpoch();
  id_ = view.displayedRows()->row(index).id();
  cachedIndex_ = index;
  cachedGeneration_ = view.displayedRows()->generation();
}

std::optional<long> TrackedRow::find(const View& view) const {
  const Rows& rows = *view.displayedRows();
  if (rows_.lock().get() != &rows || rows.idEpoch() != idEpoch_) return std::nullopt;

  if (cachedGeneration_ != rows.generation()) {
    cachedIndex_ = findRowNear(rows, id_, cachedIndex_.value_or(0));
    cachedGeneration_ = rows.generation();
  }
  return cachedIndex_;
}

}  // namespace vn
