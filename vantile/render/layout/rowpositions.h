#pragma once
// The vertical positions of the rows of a layout.
//
// When a row changes its height, all rows behind it move by the same distance. That distance is not added to each of them at once but kept
// as a pending shift, so the next change costs only as much as the rows between the two places.

#include <cstddef>
#include <vector>

#include "platform/support/resizepart.h"

namespace vn {

class RowPositions {
 public:
  bool empty() const { return stored_.empty(); }
  long operator[](long row) const { return stored_[std::size_t(row)] + pendingAt(row); }

  void resize(long rowCount) { stored_.resize(std::size_t(rowCount)); }
  void set(long row, long position) { stored_[std::size_t(row)] = position - pendingAt(row); }

  // Moves the row and all rows behind it.
  void shiftFrom(long row, long distance) {
    if (distance == 0) return;
    startShiftAt(row);
    shift_ += distance;
  }

  // Makes space for the rows from `first` up to `newEnd`, which replace those up to `oldEnd`.
  void replaceRows(long first, long oldEnd, long newEnd) {
    startShiftAt(oldEnd);
    platform::resizePart(stored_, first, oldEnd - first, newEnd - first);
    shiftStart_ = newEnd;
  }

 private:
  long pendingAt(long row) const { return row >= shiftStart_ ? shift_ : 0; }

  void startShiftAt(long row) {
    if (shift_ == 0) shiftStart_ = row;
    for (; shiftStart_ < row; shiftStart_++) stored_[std::size_t(shiftStart_)] += shift_;
    for (; shiftStart_ > row; shiftStart_--) stored_[std::size_t(shiftStart_) - 1] -= shift_;
  }

  std::vector<long> stored_;

  // The rows from `shiftStart_` on are this much lower than stored.
  long shift_ = 0;
  long shiftStart_ = 0;
};

}  // namespace vn
