#pragma once
// A grid scrolls horizontally so that a column starts at the left edge of the view, unless that would be too large a step.

#include <span>

#include "vantile/render/appearance/gridcolumns.h"

namespace vn {

// The horizontal state of a pane, in pixels.
struct GridScrollView {
  int position;
  int width;
  int lineSize;
};

// Returns the position that a request with the SB_ code leads to, which may lie outside the scroll range. The codes that move the thumb
// are not for this function; like unknown codes they leave the position as it is.
int gridScrollPosition(std::span<const GridColumn> columns, const GridScrollView& view, int code);

}  // namespace vn
