#pragma once
// How a running retrieve learns that the user is typing for the rows that it fetches.

namespace vn {

// A RowsListener of a window in which the user can type implements this, too.
class TypingWindow {
 public:
  virtual ~TypingWindow() = default;

  // Returns whether the keys that the user types now are meant for the first cell, which becomes current when all rows have come.
  virtual bool awaitsFirstCell() const = 0;
};

}  // namespace vn
