#pragma once
// How far a window is scrolled. All positions are pixels of the screen layout.

namespace vn {

// A split window has two panes, which scroll horizontally on their own. The left one is the only pane of every other window.
enum class PaneSide { left, right };

struct ScrollPosition {
  // The position of the left or only pane.
  int x = 0;

  // If a row is taller than the window, `y` is the top of the current row and `offsetInRow` says how far into it the window is scrolled.
  // Otherwise `offsetInRow` is 0.
  long y = 0;
  int offsetInRow = 0;

  // The position of the right pane. It is 0 if the window is not split.
  int rightX = 0;

  int& xOf(PaneSide side) { return side == PaneSide::right ? rightX : x; }

  bool operator==(const ScrollPosition&) const = default;
};

}  // namespace vn
