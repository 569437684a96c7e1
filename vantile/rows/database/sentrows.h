#pragma once
// Remembers the values that an update sends. The owner, or the server of a document, can change a row while the update goes on. The row
// then stays modified, but only in comparison with what the database has by now: the next update must neither insert it again nor look for
// values that are no longer there.

#include <unordered_map>
#include <unordered_set>

#include "vantile/record/table.h"
#include "vantile/record/value.h"
#include "vantile/rows/store/rows.h"

namespace vn {

class SentRows {
 public:
  explicit SentRows(const VnTable& table) : values_(table, Rows::onHeap) {}

  // Call this for each row that is inserted or updated.
  void add(const Row& row);

  // Call this for each row whose old key is deleted because the row is to be inserted again.
  void addDeletedKey(RowId row) { deletedKeys_.insert(row); }

  // Returns the values that were sent last. The row must have been added.
  const Row& row(RowId row) const { return values_.row(indexes_.at(row)); }

  // Replaces a value that the database has received later, or has generated. Does nothing if the row has not been added.
  void set(RowId row, int column, const Cell& value);

  // Makes the values that were sent the original ones of a row that has changed since. A row that has its old values again counts as sent.
  void compareWithSentValues(Rows& rows, const Rows::Position& position, const VnTable& table) const;

  // Gives a row that was deleted after it had been sent the values of the database, so that the next update finds and deletes it there. A
  // row that the database does not have any more counts as sent.
  void prepareDeletion(Rows& rows, long index, const VnTable& table) const;

 private:
  Rows values_;
  std::unordered_map<RowId, long> indexes_;
  std::unordered_set<RowId> deletedKeys_;
};

}  // namespace vn
