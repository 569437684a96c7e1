#pragma once
// Where every row stands, and on which page.

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/target.h"
#include "vantile/rows/view.h"

namespace vn {

struct Page {
  long first, top;  // the first row that shows on it; where it begins
  int number;       // from 1
  int inGroup;      // from 1 since a group counted anew
  bool reset;       // it is such a beginning
};
class Layout {  // positions are pixels of the target from the top of the first page; where rows stand side by side they share one
 public:
  long height() const { return height_; }
  long rowCount() const { return rows_; }
  int pageHeight() const {
    return pageHeight_;
  }                               // the room that rows have on a page, whatever lies below stays empty; 0: there are no pages
  int shownFrom(long top) const;  // of that room, on the page of paper that begins there: less where a row goes on after a whole line
  long top(long row) const { return tops_.empty() ? row / perLine_ * rowHeight_ : tops_[row]; }  // of its detail band
  long blockTop(long row) const { return top(row) - headersHeight(headersAbove(row)); }          // of the group headers above it
  int headersAbove(long row) const { return headersAbove_.empty() ? 0 : headersAbove_[row]; }    // from this group on; all groups: none
  int rowHeight(long row) const { return heights_.empty() ? rowHeight_ : heights_[row]; }
  long nextLine(long row) const;                          // the first row that does not stand beside it
  long rowAt(long y) const;                               // the first one of the line there or nearest to it; -1: there are no rows
  std::span<const Page> pages() const { return pages_; }  // at least one. A row higher than a page goes on over the following ones
  const Page& pageOf(long row) const;                     // where its detail band begins
  bool exceedsPage() const { return exceedsPage_; }       // message 40

 private:
  friend class LayoutMaker;
  int headersHeight(int from) const { return headers_[from]; }
  long rows_ = 0, height_ = 0;
  int perLine_ = 1, rowHeight_ = 0, pageHeight_ = 0;
  bool exceedsPage_ = false;
  std::vector<int> headers_{0};              // their height, from each group on
  std::vector<long> tops_;                   // empty: all lines follow each other at the same distance
  std::vector<int> heights_;                 // empty: all are alike
  std::vector<std::uint16_t> headersAbove_;  // empty: there are no groups
  std::vector<Page> pages_{{0, 0, 1, 1, false}};
};
Layout layOut(const VnInstance& vantile, const View& view, const Target& target);
std::shared_ptr<const Layout> layoutOf(VnInstance& vantile, const Target& target);  // kept with the view, the last of each mode

}  // namespace vn
