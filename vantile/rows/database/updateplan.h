#pragma once
// Decides which statements an update sends for the changed rows, and in which order.

#include <functional>
#include <vector>

#include "include/kqvne80.h"
#include "vantile/record/table.h"
#include "vantile/rows/store/rows.h"
#include "vantile/rows/store/trackedrow.h"

namespace vn {

// A statement that an update is going to send. Its text is built only when its turn comes, from the values that the row has then.
struct PlannedStatement {
  enum Kind {
    deleteRow,
    // With "updatekeyinplace=no", a row whose key has changed is deleted under its old key and then inserted.
    deleteOldKey,
    insertRow,
    updateRow
  };

  Kind kind;
  TrackedRow row;
};

VnSqlKind sqlKindOf(PlannedStatement::Kind kind);

using RowCondition = std::function<bool(const Row& row)>;

// Returns the statements in the order of sending: all deletions, then the insertions and updates in the order of the rows, unless one needs
// the key of another. A row that meets `needsReinsertion` is deleted under its old key and inserted under the new one.
std::vector<PlannedStatement> planUpdate(const VnTable& table, const Rows& rows, const RowCondition& needsReinsertion);

}  // namespace vn
