#pragma once
// A Layout gives every row its vertical position and divides the rows into pages. Positions are pixels of the target, measured from the
// top of the first page, as if all pages were glued together without their header and footer bands.
//
// Rows are indexes into the primary buffer, from 0.
// A "line" is a set of rows that share a position because they are displayed side by side; usually it is a single row.
// A row's "block" is its detail band together with the group headers above it.

#include <cstdint>
#include <span>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/layout/pageposition.h"
#include "vantile/render/layout/rowpositions.h"
#include "vantile/rows/store/view.h"

namespace vn {

// One page of a layout. A section is a run of pages that begins where a group resets the page count.
struct Page {
  long firstRow = 0;
  long top = 0;
  int number = 1;
  int numberInSection = 1;
  bool startsSection = false;
};

// The rows from `first` up to, but not including, `end`. Both are -1 if there are no rows.
struct VisibleRows {
  long first = -1;
  long end = -1;

  bool operator==(const VisibleRows&) const = default;
};

// A layout never changes. Functions that take a row require 0 <= row < rowCount().
class Layout {
 public:
  long height() const { return height_; }
  long rowCount() const { return rowCount_; }

  // The height available to rows on each page, or 0 if the target has no space for rows.
  int pageHeight() const { return pageHeight_; }

  // The height that is used on the page which begins at `top`. It is less than pageHeight() if a tall row breaks early so that no line of
  // text is cut in two.
  int usedHeightOfPageAt(long top) const;

  long detailTop(long row) const { return detailTops_.empty() ? row / rowsPerLine_ * rowHeight_ : detailTops_[row]; }
  long detailBottom(long row) const { return detailTop(row) + rowHeight(row); }
  long blockTop(long row) const { return detailTop(row) - groupHeaderHeights_[firstHeaderLevel(row)]; }
  int rowHeight(long row) const { return rowHeights_.empty() ? rowHeight_ : rowHeights_[row]; }

  // The top of the next line's block, or height() for the last line.
  long nextBlockTop(long row) const;

  // The outermost group whose header is displayed above the row, or the number of groups if no header is.
  int firstHeaderLevel(long row) const { return firstHeaderLevels_.empty() ? 0 : firstHeaderLevels_[row]; }

  long firstRowOfLine(long row) const;

  // Returns rowCount() for the last line.
  long firstRowOfNextLine(long row) const;

  // The first row of the line at position `y`, or of the nearest line. Returns -1 if there are no rows.
  long rowAt(long y) const;

  // The rows of a page that begins at `top`: the line at that position, and the following lines that fit completely.
  VisibleRows visibleRowsFrom(long top) const;

  // The rows whose detail band begins on the page that begins at `top`. A row that continues there from the page before is left out, so
  // that the pages have no row in common.
  VisibleRows rowsStartingFrom(long top) const;

  // There is always at least one page. A row that is taller than a page continues on the following pages.
  std::span<const Page> pages() const;

  // The page on which the row's detail band begins.
  const Page& pageOf(long row) const;

  // Where the row's detail band begins, for the objects that avoid the edges of the pages for themselves.
  PagePosition positionOf(long row) const { return breaksObjects_ ? positionAt(detailTop(row), pageOf(row)) : PagePosition{}; }

 private:
  friend class LayoutBuilder;

  // The first row whose detail band begins at this position or below it, or rowCount().
  long firstRowBeginningAt(long y) const;

  int capacityOf(const Page& page) const { return page.number <= shortPageCount_ ? pageHeight_ - start_ : pageHeight_; }
  int capacityAt(long y) const { return start_ == 0 ? pageHeight_ : capacityOf(pageAt(y)); }
  const Page& pageAt(long y) const;
  void findPages() const;
  PagePosition positionAt(long y, const Page& page) const;

  long rowCount_ = 0;
  long height_ = 0;
  int rowsPerLine_ = 1;
  int rowHeight_ = 0;
  int pageHeight_ = 0;
  int start_ = 0;
  int shortPageCount_ = 0;

  // Whether each object of a row avoids the edges of the pages for itself, which are then a fixed distance apart.
  bool breaksObjects_ = false;
  int summaryHeight_ = 0;

  // Pages that have no influence on the positions of the rows are only found when they are first asked for. Until then the vector is empty.
  mutable std::vector<Page> pages_{Page{}};

  // Element n is the height of the headers of group n and of all groups inside it. The last element is 0.
  std::vector<int> groupHeaderHeights_{0};

  // These have an element for each row, or are empty where that is unnecessary: if all lines are evenly spaced, if all rows have the same
  // height, and if there are no groups.
  RowPositions detailTops_;
  std::vector<int> rowHeights_;
  std::vector<std::uint16_t> firstHeaderLevels_;
};

// Sets the rows that aggregates "for page" cover.
void setRowsOfPage(View& view, const VisibleRows& rows);

// Whether all rows have the height of the detail band.
bool rowsHaveEqualHeight(const VnInstance& vantile, const View& view);

}  // namespace vn
