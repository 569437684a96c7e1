#pragma once
// The way to find a row again after foreign code, which may have moved or removed it, or given the Vantile other rows.

#include <optional>

#include "vantile/rows/store/rows.h"

namespace vn {

class TrackedRow {
 public:
  // Tracks no row, so that none is ever found.
  TrackedRow() = default;

  // Tracks the row that now has this index. If there is no such row, none is ever found.
  TrackedRow(const Rows& rows, long index, Rows::Buffer buffer = Rows::primary);

  // Returns where the row is now, or nullopt if it no longer exists or belongs to other rows than these. The search takes longer the
  // farther the row has moved since the previous one.
  std::optional<Rows::Position> locate(const Rows& rows) const;

  // Returns the row's index, or nullopt if it is not in the primary buffer of these rows.
  std::optional<long> find(const Rows& rows) const;

  // Returns whether the row was one of these rows, and they have not been retrieved again since.
  bool belongsTo(const Rows& rows) const { return rows.idEpoch() == idEpoch_; }

  // Returns whether both track the same row.
  bool operator==(const TrackedRow& other) const { return idEpoch_ == other.idEpoch_ && id_ == other.id_; }

 private:
  static constexpr long removed = -1;

  // No other Rows object has this epoch, and this one only until its ids start again.
  long idEpoch_ = 0;
  RowId id_ = 0;

  // Where the row was found last.
  mutable Rows::Position position_{Rows::primary, removed};
};

}  // namespace vn
