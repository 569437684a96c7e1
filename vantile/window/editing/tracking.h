#pragma once
// References to a row and to a column object that stay safe while the owner inserts, moves or removes rows and destroys objects.

#include <memory>
#include <optional>

#include "vantile/record/lifetime.h"
#include "vantile/record/objects.h"
#include "vantile/rows/store/rows.h"
#include "vantile/rows/store/view.h"

namespace vn {

// Follows one row of the primary buffer by its id.
class TrackedRow {
 public:
  TrackedRow() = default;

  // Tracks the row that now has this index, counted from 0. If there is no such row, `find` always returns nullopt.
  TrackedRow(const View& view, long index);

  // Returns the present index of the row, or nullopt if it has left the primary buffer. This takes constant time unless the row has moved
  // by more than one place since the previous call.
  std::optional<long> find(const View& view) const;

 private:
  std::weak_ptr<const Rows> rows_;

  // An id is meaningful only as long as Rows::idEpoch has the value that it had when the id was taken.
  long idEpoch_ = 0;
  RowId id_ = 0;

  // The result of the last search, and the Rows::generation for which it is valid.
  mutable std::optional<long> cachedIndex_;
  mutable long cachedGeneration_ = 0;
};

using TrackedColumn = Tracked<VnColumnObject>;

}  // namespace vn
