#pragma once
// Where every row stands, and on which page.

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/target.h"
#include "vantile/rows/store/view.h"

namespace vn {

struct Page {
  long firstRow, top;   // the first row that shows on it; where it begins
  int number;           // from 1
  int numberInSection;  // from 1 since a group counted anew
  bool startsSection;   // it is such a beginning
};
class Layout {  // positions are pixels of the target from the top of the first page; where rows stand side by side they share one
 public:
  long height() const { return height_; }
  long rowCount() const { return rowCount_; }
  int pageHeight() const {
    return pageHeight_;
  }  // the room that rows have on a page, whatever lies below stays empty; 0: there are no pages
  int usedHeightOfPageAt(
      long top) const;  // of that room, on the page of paper that begins there: less where a row goes on after a whole line
  long detailTop(long row) const { return detailTops_.empty() ? row / rowsPerLine_ * rowHeight_ : detailTops_[row]; }  // of its detail band
  long blockTop(long row) const { return detailTop(row) - groupHeadersHeight(firstHeaderLevel(row)); }  // of the group headers above it
  int firstHeaderLevel(long row) const {
    return firstHeaderLevels_.empty() ? 0 : firstHeaderLevels_[row];
  }  // from this group on; all groups: none
  int rowHeight(long row) const { return rowHeights_.empty() ? rowHeight_ : rowHeights_[row]; }
  long firstRowOfNextLine(long row) const;                // the first row that does not stand beside it
  long rowAt(long y) const;                               // the first one of the line there or nearest to it; -1: there are no rows
  std::span<const Page> pages() const { return pages_; }  // at least one. A row higher than a page goes on over the following ones
  const Page& pageOf(long row) const;                     // where its detail band begins
  bool hasRowTallerThanPage() const { return hasRowTallerThanPage_; }  // message 40

 private:
  friend class LayoutBuilder;
  int groupHeadersHeight(int from) const { return groupHeaderHeights_[from]; }
  long rowCount_ = 0, height_ = 0;
  int rowsPerLine_ = 1, rowHeight_ = 0, pageHeight_ = 0;
  bool hasRowTallerThanPage_ = false;
  std::vector<int> groupHeaderHeights_{0};        // their height, from each group on
  std::vector<long> detailTops_;                  // empty: all lines follow each other at the same distance
  std::vector<int> rowHeights_;                   // empty: all are alike
  std::vector<std::uint16_t> firstHeaderLevels_;  // empty: there are no groups
  std::vector<Page> pages_{{0, 0, 1, 1, false}};
};
Layout buildLayout(const VnInstance& vantile, const View& view, const Target& target);
std::shared_ptr<const Layout> layoutOf(VnInstance& vantile, const Target& target);  // kept with the view, the last of each mode

}  // namespace vn
