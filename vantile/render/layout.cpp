#include "vantile/render/layout.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <optional>
#include <ranges>
#include <utility>
#include <vector>

#include "vantile/children/nestedrows.h"
#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/render/layoutbuilder.h"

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

bool layoutDependsOnItems(const VnInstance& vantile) {
  return !vantile.groups.empty() || vantile.detail.heightAutosize || hasNestedReports(vantile) || hasComputedGridWidths(vantile);
}

bool rowsHaveEqualHeight(const VnInstance& vantile, const View& view) {
  if (vantile.processing == labelStyle) return true;
  return !vantile.detail.heightAutosize && (view.heightsVersion() == 0 || view.criteria);
}

namespace {

// Everything that a layout depends on.
struct LayoutKey {
  long structureVersion = 0;
  long rowsVersion = 0;
  long heightsVersion = 0;
  long nestedVersion = 0;
  Scale scale{};
  Size page{};
  std::vector<int> stripLefts{};
  int start = 0;
  int shortPageCount = 0;
  bool showsOnlyFirstPage = false;
  int reportWidth = 0;

  bool operator==(const LayoutKey&) const = default;
};

struct CachedLayout {
  LayoutKey key;
  std::weak_ptr<const Rows> rows;
  std::shared_ptr<Layout> layout;

  // Unlike the version in the key, this one changes with every item.
  long exactRowsVersion = 0;

  // This empty layout is alive only while the real one is being built. It ends the recursion when an expression asks for its page.
  std::weak_ptr<const Layout> placeholder;
};

// A Vantile may have a view for each of thousands of rows of its parent, so only the entries in use take up memory.
struct LayoutCache {
  std::map<Target::Mode, CachedLayout> paged;
  std::map<Target::Mode, CachedLayout> endless;
};

// Returns which rows have changed since the cached layout was made, or nullopt if anything else has changed that can move rows.
std::optional<ChangedRows> changeToRepair(const CachedLayout& cached, const LayoutKey& key, const Rows& rows) {
  LayoutKey comparable = key;
  comparable.rowsVersion = cached.key.rowsVersion;
  comparable.page = cached.key.page;
  if (!cached.layout || comparable != cached.key || cached.rows.lock().get() != &rows) return std::nullopt;
  return rows.changedSince(cached.exactRowsVersion);
}

}  // namespace

std::shared_ptr<const Layout> layoutOf(VnInstance& vantile, const Target& target) { return layoutOf(vantile, viewOf(vantile), target); }

std::shared_ptr<const Layout> layoutOf(const VnInstance& vantile, View& view, const Target& target) {
  const std::shared_ptr<const Rows> rows = view.displayedRows();
  const LayoutKey key{.structureVersion = structureVersion(vantile),
                      .rowsVersion = layoutDependsOnItems(vantile) ? rows->version() : rows->generation(),
                      .heightsVersion = view.heightsVersion(),
                      .nestedVersion = nestedVersionOf(view),
                      .scale = target.scale,
                      .page = target.page,
                      .stripLefts = target.stripLefts,
                      .start = target.start.y,
                      .shortPageCount = target.shortPageCount,
                      .showsOnlyFirstPage = target.showsOnlyFirstPage,
                      .reportWidth = target.reportWidth};

  LayoutCache& cache = view.state.get<LayoutCache>();
  CachedLayout& cached = (target.page.cy == Target::endlessPage ? cache.endless : cache.paged)[target.mode];
  if (cached.layout && cached.key == key && cached.rows.lock() == rows) return cached.layout;
  if (const auto placeholder = cached.placeholder.lock()) return placeholder;

  const auto placeholder = std::make_shared<const Layout>();
  cached.placeholder = placeholder;

  // An aggregate can call the host, which may change the rows. This must not happen between the next two steps.
  if (!vantile.groups.empty()) view.groups();
  const long exactRowsVersion = rows->version();

  if (const std::optional<ChangedRows> changed = changeToRepair(cached, key, *rows); changed && canUpdateLayout(vantile, view, target)) {
    // The new layout takes over the tables of the old one, unless somebody still uses that.
    const std::shared_ptr<Layout> old = std::exchange(cached.layout, nullptr);
    cached.layout = std::make_shared<Layout>(updateLayout(old.use_count() == 1 ? std::move(*old) : *old, *changed, vantile, view, target));
  } else {
    cached.layout = std::make_shared<Layout>(buildLayout(vantile, view, target));
  }
  cached.key = key;
  cached.rows = rows;
  cached.exactRowsVersion = exactRowsVersion;
  return cached.layout;
}

}  // namespace vn
