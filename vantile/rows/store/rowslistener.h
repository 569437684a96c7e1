#pragma once
// How a window learns that the rows it displays have changed. A window registers a RowsListener with its View, and the functions that
// change rows (arranging/, database/, operations/) call the listeners of all windows that share those rows.

#include <optional>
#include <vector>

#include "vantile/rows/store/rows.h"

namespace vn {

// Translates row indexes from before a move to after it. Construct it before the rows move; `rows` must outlive it.
class RowMapping {
 public:
  explicit RowMapping(const Rows& rows);

  // Returns the current index of the row that was at `oldIndex`, or nullopt if that row is no longer in the primary buffer.
  // The cost is linear in the number of rows.
  std::optional<long> newIndexOf(long oldIndex) const;

 private:
  const Rows& rows_;
  const long idEpoch_;
  std::vector<RowId> oldIds_;
};

// Each notification comes after the change is complete. Rows are indexes into the primary buffer, from 0; columns are numbered from 1.
// A listener may run application code, which may change the rows again or destroy any Vantile.
class RowsListener {
 public:
  virtual ~RowsListener() = default;

  // A retrieve is about to send its statement, or the window to share rows. A window fills its drop-down lists now, because the new rows
  // may be sorted or filtered by the texts that these display. A listener without lists need not override this.
  virtual void retrieveStarting() {}

  // The rows were retrieved, reset, sorted or filtered, or the view displays other rows now. A window starts again at the first row,
  // unless this is the end of a retrieve and the user is typing into a row that is still there.
  virtual void rowsReplaced() = 0;

  // Rows were added at the end, and all others kept their indexes. A window keeps its current cell, typed text and scroll position.
  virtual void rowsAppended() = 0;

  // Rows changed places, and some may have entered or left the primary buffer. The remaining rows kept their ids, but a partner may have
  // changed their values. A window keeps its scroll position, and its current cell follows its row together with the typed text.
  virtual void rowsMoved(const RowMapping& mapping) = 0;

  virtual void rowInserted(long row) = 0;
  virtual void rowRemoved(long row) = 0;
  virtual void cellChanged(long row, int column) = 0;

  // Any number of rows no longer count as new or modified. Their order and their values are unchanged.
  virtual void changesAccepted() = 0;

  // Stores the text that the user is typing, because an update is about to start. Returns false if the text was rejected.
  virtual bool acceptText() = 0;

  // Returns how many rows fill the window. A retrieve as needed fetches the largest number that any listener asks for.
  virtual long rowsThatFit() const = 0;
};

}  // namespace vn
