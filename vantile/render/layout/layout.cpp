#include "vantile/render/layout/layout.h"

#include <algorithm>
#include <iterator>
#include <ranges>

namespace vn {

namespace {

bool isAbovePage(long y, const Page& page) { return y < page.top; }

}  // namespace

long Layout::firstRowOfLine(long row) const {
  if (detailTops_.empty()) return row / rowsPerLine_ * rowsPerLine_;

  while (rowsPerLine_ > 1 && row > 0 && detailTops_[row - 1] == detailTops_[row]) row--;
  return row;
}

long Layout::firstRowOfNextLine(long row) const {
  if (detailTops_.empty()) return std::min(rowCount_, (row / rowsPerLine_ + 1) * rowsPerLine_);

  long next = row + 1;
  while (next < rowCount_ && next - row < rowsPerLine_ && detailTops_[next] == detailTops_[row]) next++;
  return next;
}

long Layout::nextBlockTop(long row) const {
  const long next = firstRowOfNextLine(row);
  return next < rowCount_ ? blockTop(next) : height_;
}

long Layout::rowAt(long y) const {
  if (rowCount_ == 0) return -1;
  if (detailTops_.empty()) {
    const long lastLine = (rowCount_ - 1) / rowsPerLine_;
    return rowHeight_ > 0 ? std::clamp(y / rowHeight_, 0L, lastLine) * rowsPerLine_ : 0;
  }

  // A binary search finds the last row whose block begins at or above `y`.
  long row = 0;
  long end = rowCount_;
  while (end - row > 1) {
    const long middle = row + (end - row) / 2;
    if (blockTop(middle) <= y) {
      row = middle;
    } else {
      end = middle;
    }
  }
  return firstRowOfLine(row);
}

long Layout::firstRowBeginningAt(long y) const {
  const auto rows = std::views::iota(0L, rowCount_);
  return std::ranges::partition_point(rows, [&](long row) { return detailTop(row) < y; }) - rows.begin();
}

// Rows without a height lie at the same place, so they are in sight together.
VisibleRows Layout::visibleRowsFrom(long top) const {
  if (rowCount_ == 0) return {};
  if (detailTops_.empty() && rowHeight_ == 0) return {0, rowCount_};

  const long bottom = top + capacityAt(top);
  const long rowAtTop = rowAt(top);
  const long first = rowHeight(rowAtTop) == 0 ? firstRowBeginningAt(detailTop(rowAtTop)) : rowAtTop;
  const long last = rowAt(std::max(bottom - 1, top));
  const bool includesLastLine = last == first || detailBottom(last) <= bottom;
  return {first, includesLastLine ? firstRowOfNextLine(last) : last};
}

VisibleRows Layout::rowsStartingFrom(long top) const {
  if (rowCount_ == 0) return {};

  const std::span<const Page> all = pages();
  const auto next = std::upper_bound(all.begin(), all.end(), top, isAbovePage);
  return {firstRowBeginningAt(top), next == all.end() ? rowCount_ : firstRowBeginningAt(next->top)};
}

std::span<const Page> Layout::pages() const {
  if (pages_.empty()) findPages();
  return pages_;
}

// Without gaps between the pages, each begins with the first line that does not fit on the one before.
void Layout::findPages() const {
  pages_ = {Page{}};
  if (pageHeight_ == 0 || height_ == 0) return;

  while (true) {
    const Page& page = pages_.back();
    const long bottom = page.top + pageHeight_;
    long row = rowAt(bottom);
    if (detailTop(row) == page.top) row = firstRowOfNextLine(row);
    if (row == rowCount_) return;

    // The last line stays on the same page as the summary.
    const bool isLastLine = firstRowOfNextLine(row) == rowCount_;
    if (isLastLine && detailBottom(row) + summaryHeight_ <= bottom) return;
    pages_.push_back({.firstRow = row, .top = detailTop(row), .number = page.number + 1, .numberInSection = page.numberInSection + 1});
  }
}

const Page& Layout::pageAt(long y) const {
  const std::span<const Page> all = pages();
  return *std::prev(std::upper_bound(all.begin() + 1, all.end(), y, isAbovePage));
}

const Page& Layout::pageOf(long row) const { return pageAt(detailTop(row)); }

PagePosition Layout::positionAt(long y, const Page& page) const {
  return {.y = int(y - page.top) + pageHeight_ - capacityOf(page), .pageHeight = pageHeight_};
}

int Layout::usedHeightOfPageAt(long top) const {
  const std::span<const Page> all = pages();
  const auto next = std::upper_bound(all.begin(), all.end(), top, isAbovePage);
  return next == all.end() ? pageHeight_ : int(std::min<long>(pageHeight_, next->top - top));
}

void setRowsOfPage(View& view, const VisibleRows& rows) { view.setPageRows(std::max(rows.first, 0L), std::max(rows.end, 0L)); }

bool rowsHaveEqualHeight(const VnInstance& vantile, const View& view) {
  if (vantile.processing == labelStyle) return true;
  return !vantile.detail.heightAutosize && (view.heightsVersion() == 0 || view.criteria);
}

}  // namespace vn
