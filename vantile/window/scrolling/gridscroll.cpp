#include "vantile/window/scrolling/gridscroll.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "platform/window/messages.h"

namespace vn {

using namespace platform;

namespace {

// A column together with the gap before it.
struct ColumnExtent {
  int start;
  int end;
};

// The list of columns is never empty.
class GridScroller {
 public:
  GridScroller(std::span<const ColumnExtent> columns, const GridScrollView& view)
      : columns_(columns), view_(view), viewEnd_(view.position + view.width) {}

  int lineLeft() const {
    const auto isLeftOfView = [&](const ColumnExtent& column) { return column.start + gridColumnGap < view_.position; };
    const int start = std::find_if(columns_.rbegin(), columns_.rend() - 1, isLeftOfView)->start;
    return view_.position - start > maxLineStep() ? view_.position - view_.lineSize : start;
  }

  int lineRight() const {
    const auto next = std::ranges::find_if(columns_, [&](const ColumnExtent& column) { return column.start > view_.position; });
    const int usualPosition = view_.position + view_.lineSize;
    if (next != columns_.end()) return next->start - view_.position > maxLineStep() ? usualPosition : next->start;
    return columns_.back().end <= viewEnd_ ? view_.position : std::min(usualPosition, rightEnd());
  }

  // The column that would be cut by the left edge is left out, unless it is the only one that would come into view.
  int pageLeft() const {
    const int target = std::max(view_.position - view_.width, 0);
    const auto cut = std::find_if(columns_.begin(), columns_.end() - 1, [&](const ColumnExtent& column) { return column.end > target; });
    if (cut->end + gridColumnGap >= view_.position) return view_.position - view_.width;
    return cut->start == target ? target : startAfter(*cut);
  }

  // The first column that is not completely visible moves to the left edge.
  int pageRight() const {
    const auto startsInView = [&](const ColumnExtent& column) { return column.start < viewEnd_ - gridColumnGap; };
    const ColumnExtent& last = *std::find_if(columns_.rbegin(), columns_.rend() - 1, startsInView);
    if (last.end <= viewEnd_) return startAfter(last);
    if (last.start > view_.position) return last.start;

    // One column fills the view.
    return std::min(viewEnd_, positionShowingEndOf(last));
  }

  int rightEnd() const { return positionShowingEndOf(columns_.back()); }

 private:
  int maxLineStep() const { return 2 * view_.lineSize; }
  int positionShowingEndOf(const ColumnExtent& column) const { return column.end + gridColumnGap - view_.width; }
  int startAfter(const ColumnExtent& column) const { return &column == &columns_.back() ? view_.position : std::next(&column)->start; }

  std::span<const ColumnExtent> columns_;
  GridScrollView view_;
  int viewEnd_;
};

}  // namespace

int gridScrollPosition(std::span<const GridColumn> columns, const GridScrollView& view, int code) {
  std::vector<ColumnExtent> extents;
  for (const GridColumn& column : columns)
    if (column.takesUpSpace()) extents.push_back({column.left - gridColumnGap, column.right()});
  if (extents.empty()) return view.position;

  const GridScroller scroller(extents, view);
  switch (code) {
    case SB_LINEUP:
      return scroller.lineLeft();
    case SB_LINEDOWN:
      return scroller.lineRight();
    case SB_PAGEUP:
      return scroller.pageLeft();
    case SB_PAGEDOWN:
      return scroller.pageRight();
    case SB_TOP:
      return 0;
    case SB_BOTTOM:
      return scroller.rightEnd();
    default:
      return view.position;
  }
}

}  // namespace vn
