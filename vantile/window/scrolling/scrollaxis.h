#pragma once
// The values of a scroll bar in pixels, and their conversion to and from the units of the bar.

#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/window/viewport/scrollposition.h"

namespace vn {

// An additional request besides the SB_ codes. Its `thumb` argument is the position to scroll to, in pixels.
inline constexpr int scrollToPixelCode = 1000;

// One direction of scrolling, in pixels, and its conversion to and from the units of the bar.
struct ScrollAxis {
  long position;
  long maximum;
  long pageSize;
  long lineSize;

  platform::ScrollInfo scrollInfo() const;

  // The position that a request leads to. It may lie outside the range.
  long positionAfter(int code, int thumb) const;

 private:
  int thumbSize() const;
  long thumbTravel() const;
  int thumbPosition() const;
  long positionOfThumb(int thumb) const;
};

ScrollAxis verticalAxis(VnInstance& vantile);
ScrollAxis horizontalAxis(VnInstance& vantile, PaneSide side);

// How far a line request scrolls within a row that is taller than the page.
long stepWithinRow(long pageHeight);

}  // namespace vn
