#pragma once
// Describes one change to the rows that a window displays. The window's rows listener passes it to the cell editor and to the viewport.

namespace vn {

struct RowsChange {
  enum Kind {
    // Other rows have taken the place of the previous ones.
    replaced,
    // Rows were added after the last one.
    appended,
    // Any number of rows changed their position, entered the primary buffer or left it.
    moved,
    // A new row was inserted at `row`.
    inserted,
    // The row at `row` was removed.
    removed,
    // The item at `row` and `column` has a new value.
    itemChanged,
  };

  Kind kind;
  long row = -1;   // Counted from 0
  int column = 0;  // Counted from 1
};

}  // namespace vn
