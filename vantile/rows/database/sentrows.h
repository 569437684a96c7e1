#pragma once
// Remembers the values that an update sends. The owner, or the server of a document, can change a row while the update goes on. The row
// then stays modified, but only in comparison with what the database has by now: the next update must neither insert it again nor look for
// values that are no longer there.

#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "vantile/record/table.h"
#include "vantile/record/value.h"
#include "vantile/rows/store/rows.h"

namespace vn {

class SentRows {
 public:
  SentRows(std::shared_ptr<Rows> rows, const VnTable& table);

  // Call this for each row that is inserted or updated.
  void add(const Row& row);

  // Call this for each row whose old key is deleted because the row is to be inserted again.
  void addDeletedKey(RowId row) { deletedKeys_.insert(row); }

  // Returns the values that were sent last. The row must have been added.
  const Row& row(RowId row) const { return values_.row(indexes_.at(row)); }

  // Replaces a value that the database has received later, or has generated. Does nothing if the row has not been added.
  void set(RowId row, int column, const Cell& value);

  // Call this at the end of the update. The rows that it has inserted lose their flag Row::inserted. Those that were deleted meanwhile go
  // away until `acceptChanges` brings them back, because the transaction may still be rolled back.
  void endUpdate();

  // Returns whether these are still the rows that were sent, and not those of a later retrieve.
  bool describes(const std::shared_ptr<Rows>& rows) const { return rows == rows_ && rows->idEpoch() == idEpoch_; }

  // Returns whether any row has changed, or was deleted, after it had been sent.
  bool hasUnsentChanges() const;

  // Marks the rows as unmodified, except those that have changed after they were sent. The next update will save these.
  void acceptChanges(const VnTable& table);

 private:
  // Makes the values that were sent the original ones of a row that has changed since. A row that has its old values again counts as sent.
  void compareWithSentValues(const Rows::Position& position, const VnTable& table);

  // Gives a row that was deleted after it had been sent the values of the database, so that the next update finds and deletes it there. A
  // row that the database does not have any more counts as sent.
  void prepareDeletion(long index, const VnTable& table);

  // Puts the inserted rows that `endUpdate` has removed back into the delete buffer.
  void restoreDeletedRows();

  const std::shared_ptr<Rows> rows_;
  const long idEpoch_;
  Rows values_;
  std::unordered_map<RowId, long> indexes_;
  std::unordered_set<RowId> deletedKeys_;
  std::vector<Rows::State> removedRows_;
};

}  // namespace vn
