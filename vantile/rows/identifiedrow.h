#pragma once
// The row that the user has pointed at, while foreign code runs. Like a TrackedRow it is found wherever it has moved, and also if the rows
// have been retrieved again meanwhile: it then is the one with the key that the row had in the end. An update may have given it another
// one.

#include <memory>
#include <optional>

#include "vantile/record/instance.h"

namespace vn {

class IdentifiedRow {
 public:
  // Identifies the displayed row that now has this index. If there is no such row, none is ever found. A new row that no update has saved
  // is in no database. It comes back only if the program inserts it again, and is then found if `findsInsertedRows` is set.
  IdentifiedRow(VnInstance& vantile, long index, bool findsInsertedRows = false);

  // Returns the index of the row, or nullopt if it has gone, or if several rows have its key.
  std::optional<long> find(VnInstance& vantile) const;

  // Returns whether the row is found by its key after a retrieve, and not only by all its values.
  bool hasKey() const;

  // Returns whether `find` would return this valid index. It only searches the other rows if the key is the same.
  bool isAt(VnInstance& vantile, long index) const;

  // Returns whether other rows have replaced those among which the row was, for example after a retrieve.
  bool hasOtherRows(VnInstance& vantile) const;

 private:
  class Identity;

  // Copies identify the same row.
  std::shared_ptr<Identity> identity_;
};

// The records that are displayed when foreign code begins to run, which may read others.
class DisplayedRecords {
 public:
  explicit DisplayedRecords(VnInstance& vantile);

  // Returns whether other rows have replaced them, and none of the records in the database is displayed any more.
  bool haveAllGone(VnInstance& vantile) const;

 private:
  class Keys;
  std::shared_ptr<Keys> keys_;
};

}  // namespace vn
