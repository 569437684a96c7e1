#pragma once
// Lists in a dialog between which the user drags items. Each list is a Vantile control that loads "typ(crosstab)" or "typ(sort_expr)".
// These definitions show the item's text in column 1, and have the objects r1, r2 and r3 that mark where an item would be dropped.
// Rows are counted from 1.

#include <optional>
#include <string>
#include <vector>

#include "platform/controls/dialog.h"
#include "platform/draw/geometry.h"
#include "platform/window/window.h"

namespace vn {

// The handle of such a list.
struct DragList : platform::Window {
  static constexpr int textColumn = 1;

  DragList(platform::Window window = {}) : Window(window) {}

  int rowCount() const;
  std::string text(int row, int column = textColumn) const;
  void setText(int row, const std::string& text, int column = textColumn) const;

  // Inserts a row in front of the row `before`, or at the end if there is no such row. Returns the number of the new row.
  int insert(const std::string& text, int before = 0) const;
  void remove(int row) const;
  void move(int row, int before) const;

  // Selects only this row, or none with 0.
  void select(int row) const;

  // During a notification of a click, these return where it was, or 0.
  int clickedRow() const;
  int clickedColumn() const;
};

struct ListDrop {
  DragList from{};
  int row = 0;

  // The list and the row in front of which the item was dropped. Outside the target lists this is no window.
  DragList to{};
  int before = 0;
};

// The dragging within one dialog. It shows the user what is going on, and leaves it to the dialog to change the lists.
class ListDragging {
 public:
  ListDragging() = default;

  // `targets` are the lists on which items can be dropped.
  ListDragging(platform::Dialog dialog, std::vector<DragList> targets);

  // The dialog calls this for a list's VNN_CLICKED. It starts to drag the clicked row, if there is one.
  void begin(DragList list);

  // The dialog passes all its messages to this. Returns the outcome when the user releases the mouse button.
  std::optional<ListDrop> track(unsigned message, platform::Param lParam);

 private:
  void moveTo(platform::Point pointOnScreen);

  platform::Dialog dialog_;
  std::vector<DragList> targets_;
  std::optional<ListDrop> drag_;
};

// A Vantile takes all keys. A dialog calls this for a list's VNN_KEYDOWN, so that Tab, Enter and Escape work as in its other controls.
void passKeyToDialog(DragList list);

}  // namespace vn
