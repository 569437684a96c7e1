#pragma once
// Where something stands on pages of equal height, so that it can avoid their edges.

namespace vn {

// Says where the origin of some coordinates lies on the pages, which from there on are exactly `pageHeight` apart.
struct PagePosition {
  // The distance of the origin below the top of a page. It may be negative or exceed a page.
  int y = 0;

  // This is 0 where nothing breaks.
  int pageHeight = 0;

  // The top of the band in those coordinates.
  int bandTop = 0;

  int offsetInBand(int position) const { return position - bandTop; }

  // The distance from a position to the next edge of a page, from 1 to `pageHeight`.
  int spaceBelow(int position) const { return pageHeight - ((y + position) % pageHeight + pageHeight) % pageHeight; }
};

}  // namespace vn
