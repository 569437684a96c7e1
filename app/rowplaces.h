#pragma once
// Remembers between which rows the user has deleted others, so that a row which has to stay returns to its old place in the list.

#include <map>

#include "app/scriptvalue.h"
#include "include/kqvne80.h"

namespace app {

class RowPlaces {
 public:
  explicit RowPlaces(VnWindow window);

  // The id of a row of the list stays with it when it moves. Both functions return 0 or less if there is no such row.
  int idOf(int row) const;
  int rowOf(int id) const;

  // Remembers the place of a row of the list, which may be deleted next. Does nothing if there is no such row.
  void remember(int row);

  // Rows that are retrieved take over the ids of the old ones.
  void clear() { nextRowIds_.clear(); }

  // Moves a deleted or filtered row back into the list, and returns its number there. It goes to the end if its place is unknown.
  int returnToList(int row, int buffer) const;

 private:
  // Calls VN_GetRowId or VN_GetRowFromId.
  int callWithBuffer(VmFunction method, int argument, int buffer) const;

  // Returns the number of the row in front of which a row with this id belongs, or 0 for the end of the list.
  int rowBehind(int id) const;

  const VnWindow window_;
  const ScriptObject vantile_;

  // For each id, the id of the row that was behind it, or 0 if it was the last.
  std::map<int, int> nextRowIds_;
};

}  // namespace app
