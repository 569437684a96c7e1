#pragma once
// Notes in which columns of a row the owner stores a value while it looks at a statement. Comparing the row with its former state would not
// do: the owner may store the value that was there before, such as a number that the database has given out once more after a rollback.

#include <algorithm>
#include <vector>

#include "vantile/rows/store/rows.h"
#include "vantile/rows/store/rowslistener.h"
#include "vantile/rows/store/trackedrow.h"

namespace vn {

// Add this to the listeners of `rows`, which must outlive it.
class StoredColumns : public RowsListener {
 public:
  explicit StoredColumns(const Rows& rows) : rows_(rows) {}

  // Forgets what has been noted, and observes this row from now on.
  void observe(const TrackedRow& row) {
    row_ = row;
    columns_.clear();
  }

  bool contains(int column) const { return std::ranges::count(columns_, column) > 0; }

  void cellChanged(long row, int column) override {
    if (row_.find(rows_) == row) columns_.push_back(column);
  }

  void rowsReplaced() override {}
  void rowsAppended() override {}
  void rowsMoved(const RowMapping&) override {}
  void rowInserted(long) override {}
  void rowRemoved(long) override {}
  void changesAccepted() override {}
  bool acceptText() override { return true; }
  long rowsThatFit() const override { return 0; }

 private:
  const Rows& rows_;
  TrackedRow row_;
  std::vector<int> columns_;
};

}  // namespace vn
