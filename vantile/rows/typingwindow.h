#pragma once
// What those who change rows ask of the windows into which the user types.

#include "platform/window/window.h"

namespace vn {

// A RowsListener of a window in which the user can type implements this, too.
class TypingWindow {
 public:
  virtual ~TypingWindow() = default;

  // Returns whether the keys that the user types now are meant for the first cell, which becomes current when all rows have come.
  virtual bool awaitsFirstCell() const = 0;

  // Discards what has been typed into this cell, unless that was done in `otherWindow`. The row counts from 0.
  virtual void discardTypedText(long row, int column, platform::Window otherWindow) = 0;

  // Stores the text that the user is typing. Returns false if it was rejected. Unlike RowsListener::acceptText, this does not mind that an
  // item lacks a required value.
  virtual bool acceptTypedText() = 0;
};

}  // namespace vn
