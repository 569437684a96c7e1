#pragma once
// What those who change rows ask of the windows into which the user types.

#include <optional>
#include <vector>

#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/rows/store/rowslistener.h"

namespace vn {

// A RowsListener of a window in which the user can type implements this, too.
class TypingWindow {
 public:
  virtual ~TypingWindow() = default;

  // Returns whether the keys that the user types now are meant for the first cell, which becomes current when all rows have come.
  virtual bool awaitsFirstCell() const = 0;

  // Returns the index that the row into which the user is typing has now. `mapping` dates from the order that the window knows.
  virtual std::optional<long> typedRow(const RowMapping& mapping) const = 0;

  // Discards what has been typed into this cell, unless that was done in `otherWindow`. The row counts from 0.
  virtual void discardTypedText(long row, int column, platform::Window otherWindow) = 0;
};

// Returns the rows into which somebody is typing, in any window on the rows of the Vantile. Neither a filter nor a partner may hide them.
// `mapping` dates from the order that the windows know.
std::vector<RowId> typedRowsOf(VnInstance& vantile, const RowMapping& mapping);

}  // namespace vn
