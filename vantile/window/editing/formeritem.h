#pragma once
// An item as it was before it got a value that the owner may still refuse. Unlike a value that is set for good, the refused one leaves no
// trace: an update would write the former value over what another user has saved since.

#include <vector>

#include "hostapi/database/dbblock.h"
#include "vantile/record/instance.h"
#include "vantile/record/table.h"
#include "vantile/rows/store/trackedrow.h"

namespace vn {

class FormerItem {
 public:
  // The row must exist.
  FormerItem(VnInstance& vantile, const TrackedRow& row, int column);

  // Gives the item its value again, wherever the row has moved. It also gets its status again, and so does the row if nothing else in it
  // has changed. If an update has saved the refused value, the item counts as modified. Does nothing if the row has gone.
  void restore(VnInstance& vantile) const;

 private:
  bool isOnlyMarkedByRefusedValue(const Rows& rows, const Row& row) const;

  TrackedRow row_;
  int column_;

  // The types of all columns. Element 0 is unused.
  std::vector<VnValueType> types_{VnValueType::none};

  DbValue value_;
  bool wasChanged_;
  unsigned rowFlags_;

  // The values of a new row that was unmodified, which does not say which of its items have been set. Element 0 is unused.
  std::vector<DbValue> unmodifiedNewRow_{};
};

}  // namespace vn
