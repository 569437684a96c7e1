#pragma once
// The row that the user has pointed at, while foreign code runs. Like a TrackedRow it is found wherever it has moved, and also if the rows
// have been retrieved again meanwhile: it then is the one with the same key.

#include <optional>
#include <string>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/rows/store/trackedrow.h"

namespace vn {

class IdentifiedRow {
 public:
  // Identifies the displayed row that now has this index. If there is no such row, none is ever found.
  IdentifiedRow(VnInstance& vantile, long index);

  // Returns the index of the row, or nullopt if it has gone, or if several rows have its key.
  std::optional<long> find(VnInstance& vantile) const;

 private:
  TrackedRow row_;
  long index_;
  long idEpoch_;

  // Empty if the row cannot come back, because it is in no database.
  std::vector<std::string> keys_{};
};

}  // namespace vn
