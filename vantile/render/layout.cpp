#include "vantile/render/layout.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <optional>
#include <utility>

#include "vantile/children/nestedrows.h"
#include "vantile/render/labels.h"
#include "vantile/render/objectplacer.h"
#include "vantile/rows/ordering/groups.h"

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

VisibleRows Layout::visibleRowsFrom(long top) const {
  if (rowCount_ == 0) return {};

  const long bottom = top + capacityOf(pageAt(top));
  const long first = rowAt(top);
  const long last = rowAt(std::max(bottom - 1, top));
  const bool includesLastLine = last == first || detailBottom(last) <= bottom;
  return {first, includesLastLine ? firstRowOfNextLine(last) : last};
}

const Page& Layout::pageAt(long y) const { return *std::prev(std::upper_bound(pages_.begin() + 1, pages_.end(), y, isAbovePage)); }

const Page& Layout::pageOf(long row) const { return pageAt(detailTop(row)); }

PagePosition Layout::positionAt(long y, const Page& page) const {
  if (!breaksReports_) return {};
  return {.y = int(y - page.top) + pageHeight_ - capacityOf(page), .pageHeight = pageHeight_};
}

int Layout::usedHeightOfPageAt(long top) const {
  const auto next = std::upper_bound(pages_.begin(), pages_.end(), top, isAbovePage);
  return next == pages_.end() ? pageHeight_ : int(std::min<long>(pageHeight_, next->top - top));
}

void setRowsOfPage(View& view, const VisibleRows& rows) { view.setPageRows(std::max(rows.first, 0L), std::max(rows.end, 0L)); }

bool layoutDependsOnItems(const VnInstance& vantile) {
  return !vantile.groups.empty() || vantile.detail.heightAutosize || hasNestedReports(vantile);
}

bool rowsHaveEqualHeight(const VnInstance& vantile, const View& view) {
  if (vantile.processing == labelStyle) return true;
  return !vantile.detail.heightAutosize && (view.heightsVersion() == 0 || view.criteria);
}

namespace {

// A sheet of labels that is higher than the page is cut off instead of being continued. In a nested report it runs on, because the
// pages there are what the parent leaves.
int defaultLineHeight(const VnInstance& vantile, const Target& target) {
  const int height = bandHeight(vantile.detail, target.scale);
  const bool isCutOff = vantile.processing == labelStyle && target.hasSheets() && !target.isNested && target.page.cy > 0;
  return isCutOff ? std::min(height, target.page.cy) : height;
}

// Measures the detail band of each line in pixels. A line is passed as its rows from `row` up to `end`.
class LineMeasurer {
 public:
  LineMeasurer(const VnInstance& vantile, const View& view, const Target& target)
      : vantile_(vantile),
        view_(view),
        target_(target),
        defaultHeight_(defaultLineHeight(vantile, target)),
        areHeightsEqual_(rowsHaveEqualHeight(vantile, view)) {}

  int defaultHeight() const { return defaultHeight_; }
  bool areHeightsEqual() const { return areHeightsEqual_; }

  int heightOf(long row, long end, PagePosition position = {}) {
    if (areHeightsEqual_) return defaultHeight_;
    if (vantile_.detail.heightAutosize) {
      Evaluation& evaluation = evaluationOn(row);
      return objects_->placer.heightNeeded(evaluation, end, position);
    }

    int height = 0;
    for (; row < end; row++) {
      const std::optional<int> custom = view_.customHeight(row);
      height = std::max(height, custom ? target_.scale.toPixelsY(*custom) : defaultHeight_);
    }
    return height;
  }

  // Returns where to break a line whose part between `top` and `bottom` fits on the page. All three are relative to the detail band.
  int pageBreak(long row, long end, int top, int bottom) {
    if (vantile_.processing == labelStyle) {
      const int labelTop = topOfLabelsAt(vantile_.label, bottom, target_.scale);
      return labelTop > top ? labelTop : bottom;
    }

    Evaluation& evaluation = evaluationOn(row);
    objects_->placer.placeObjects(evaluation, end);
    const int cleanBreak = objects_->placer.pageBreakAbove(evaluation, bottom);
    return cleanBreak > top ? cleanBreak : bottom;
  }

 private:
  // Most layouts never look at the objects of the band, so these are prepared on first use. The views of a nested report share them. A
  // root has its own, because an expression may ask for its layout in the middle of painting.
  Evaluation& evaluationOn(long row) {
    if (!objects_) {
      objects_ = target_.isNested ? bandObjectsOf(vantile_, vantile_.detail, target_)
                                  : std::make_shared<BandObjects>(vantile_, vantile_.detail, target_);
      evaluation_.emplace(vantile_, view_);
    }
    evaluation_->moveTo(row);
    return *evaluation_;
  }

  const VnInstance& vantile_;
  const View& view_;
  const Target& target_;
  const int defaultHeight_;
  const bool areHeightsEqual_;
  std::shared_ptr<BandObjects> objects_;
  std::optional<Evaluation> evaluation_;
};

std::vector<int> groupBandsHeightByLevel(const VnInstance& vantile, VnBand VnGroup::*band, const Scale& scale) {
  std::vector<int> heights;
  for (std::size_t level = 0; level <= vantile.groups.size(); level++) heights.push_back(groupBandsHeight(vantile, band, level, scale));
  return heights;
}

}  // namespace

class LayoutBuilder {
 public:
  LayoutBuilder(const VnInstance& vantile, const View& view, const Target& target);
  Layout build();

 private:
  // A nested report is laid out as on paper even in a window.
  bool isScreen() const { return target_.mode == Target::screen && !target_.isNested; }
  int pageCapacity() const { return layout_.capacityOf(layout_.pages_.back()); }
  int levelCount() const { return groups_ ? groups_->levelCount() : 0; }
  int levelStartingAt(long row) const { return groups_ ? groups_->levelStartingAt(row) : 0; }
  int levelEndingAt(long row) const { return groups_ ? groups_->levelEndingAt(row) : 0; }
  long offsetOnPage(long y) const { return y - layout_.pages_.back().top; }

  int usablePageHeight() const;
  bool tallestRowFitsPage() const;
  long endOfLine(long row) const;
  bool needsNewPage(int startingLevel, long top, long height) const;
  long continuationTop(long row, long end);
  void addPage(long firstRow, long top);
  void startSection();
  void placeLine(long row, long end, long top, int height, int firstHeaderLevel);
  void placeEvenRows();
  void placeRows();

  const VnInstance& vantile_;
  const Target& target_;

  // This is null if there are no groups. It is shared because measuring a row can call the host, which may make the view drop its groups.
  const std::shared_ptr<const Groups> groups_;

  LineMeasurer measurer_;
  const int summaryHeight_;
  const int pageHeight_;
  int tallestRow_;

  // Whether the rest of a page that is not full stays empty. A window without groups counts pages but displays the rows without gaps.
  const bool padsPages_;

  // Element n is the height of the trailers of group n and of all groups inside it.
  std::vector<int> groupTrailerHeights_{0};

  Layout layout_;
};

LayoutBuilder::LayoutBuilder(const VnInstance& vantile, const View& view, const Target& target)
    : vantile_(vantile),
      target_(target),
      groups_(vantile.groups.empty() || view.criteria ? nullptr : view.groups().shared_from_this()),
      measurer_(vantile, view, target),
      summaryHeight_(summaryHeight(vantile, target.scale)),
      pageHeight_(usablePageHeight()),
      tallestRow_(measurer_.defaultHeight()),
      padsPages_(pageHeight_ > 0 && target.page.cy != Target::endlessPage &&
                 (target.hasSheets() || target.isNested || (isScreen() && groups_))) {
  layout_.rowCount_ = view.rowCount();
  layout_.rowsPerLine_ = std::max(vantile.rowsPerDetail, 1);
  layout_.rowHeight_ = measurer_.defaultHeight();
  layout_.pageHeight_ = pageHeight_;
  layout_.start_ = target.start.y;
  layout_.shortPageCount_ = target.shortPageCount;
  layout_.breaksReports_ = padsPages_ && target.hasSheets() && vantile.detail.heightAutosize && hasNestedReports(vantile);
  if (groups_) {
    layout_.groupHeaderHeights_ = groupBandsHeightByLevel(vantile, &VnGroup::header, target.scale);
    groupTrailerHeights_ = groupBandsHeightByLevel(vantile, &VnGroup::trailer, target.scale);
  }
}

Layout LayoutBuilder::build() {
  if (isScreen() && !groups_ && measurer_.areHeightsEqual()) {
    placeEvenRows();
  } else {
    placeRows();
  }
  layout_.hasRowTallerThanPage_ = !isScreen() && !hasNestedReports(vantile_) && !tallestRowFitsPage();
  return std::move(layout_);
}

int LayoutBuilder::usablePageHeight() const {
  const int available = std::max(target_.page.cy, 0);
  const int rowHeight = measurer_.defaultHeight();

  // A row that is taller than the window makes up a page of its own, and the window scrolls within it.
  if (isScreen() && available > 0 && available < rowHeight) return rowHeight;

  const bool holdsWholeRowsOnly = !target_.isNested && !groups_ && measurer_.areHeightsEqual() && rowHeight > 0 && available > rowHeight;
  return holdsWholeRowsOnly ? available / rowHeight * rowHeight : available;
}

bool LayoutBuilder::tallestRowFitsPage() const {
  const long needed =
      long(bandHeight(*vantile_.headers.front(), target_.scale)) + tallestRow_ + layout_.groupHeaderHeights_[0] + summaryHeight_;
  return needed <= long(pageHeight_) + headersHeight(vantile_, target_.scale);
}

// A line ends early where a new group starts.
long LayoutBuilder::endOfLine(long row) const {
  const long limit = std::min(row + layout_.rowsPerLine_, layout_.rowCount_);
  long end = row + 1;
  while (end < limit && levelStartingAt(end) == levelCount()) end++;
  return end;
}

bool LayoutBuilder::needsNewPage(int startingLevel, long top, long height) const {
  if (offsetOnPage(top) == 0) return false;

  const bool groupWantsNewPage = padsPages_ && startingLevel < levelCount() && vantile_.groups[startingLevel]->newPage;
  const bool overflows = pageHeight_ > 0 && offsetOnPage(top) + layout_.groupHeaderHeights_[startingLevel] + height > pageCapacity();
  return groupWantsNewPage || overflows;
}

// Returns the top of the next page for a line that overflows the current one. The break falls below the last line of text that fits, or
// below the detail band if only the bands after it overflow.
long LayoutBuilder::continuationTop(long row, long end) {
  const long pageTop = layout_.pages_.back().top;
  const long pageBottom = pageTop + pageCapacity();
  const long detailTop = layout_.detailTop(row);
  const long detailBottom = layout_.detailBottom(row);
  if (detailBottom <= pageBottom) return detailBottom > pageTop ? detailBottom : pageBottom;

  // In a row with nested reports each object has already avoided the edges of the pages.
  if (layout_.breaksReports_) return pageBottom;

  return detailTop + measurer_.pageBreak(row, end, int(std::max(pageTop - detailTop, 0L)), int(pageBottom - detailTop));
}

void LayoutBuilder::addPage(long firstRow, long top) {
  const Page& last = layout_.pages_.back();
  layout_.pages_.push_back({.firstRow = firstRow, .top = top, .number = last.number + 1, .numberInSection = last.numberInSection + 1});
}

void LayoutBuilder::startSection() {
  layout_.pages_.back().numberInSection = 1;
  layout_.pages_.back().startsSection = true;
}

void LayoutBuilder::placeLine(long row, long end, long top, int height, int firstHeaderLevel) {
  const auto setForLine = [&](auto& valuesByRow, auto value) {
    if (!valuesByRow.empty()) std::fill(valuesByRow.begin() + row, valuesByRow.begin() + end, value);
  };
  setForLine(layout_.detailTops_, top);
  setForLine(layout_.rowHeights_, height);
  setForLine(layout_.firstHeaderLevels_, std::uint16_t(firstHeaderLevel));
  tallestRow_ = std::max(tallestRow_, height);
}

// Evenly spaced rows need no table of positions; only the pages are recorded.
void LayoutBuilder::placeEvenRows() {
  const long rowsPerLine = layout_.rowsPerLine_;
  const long lineCount = (layout_.rowCount_ + rowsPerLine - 1) / rowsPerLine;
  const long lineHeight = layout_.rowHeight_;
  layout_.height_ = lineCount * lineHeight;
  if (lineCount == 0 || pageHeight_ == 0 || lineHeight == 0) return;

  const long linesPerPage = pageHeight_ / lineHeight;
  for (long line = linesPerPage; line < lineCount; line += linesPerPage) addPage(line * rowsPerLine, line * lineHeight);

  // The last line stays on the same page as the summary.
  const long lastTop = (lineCount - 1) * lineHeight;
  if (needsNewPage(0, lastTop, lineHeight + summaryHeight_)) addPage((lineCount - 1) * rowsPerLine, lastTop);
}

void LayoutBuilder::placeRows() {
  const std::size_t rowCount = std::size_t(layout_.rowCount_);
  layout_.detailTops_.resize(rowCount);
  if (!measurer_.areHeightsEqual()) layout_.rowHeights_.resize(rowCount);
  if (groups_) layout_.firstHeaderLevels_.resize(rowCount);

  // In a window without groups the summary hangs below the last row and is not part of the layout's height.
  const bool includesBandsBelow = groups_ || !isScreen();

  long top = 0;
  long row = 0;
  while (row < layout_.rowCount_) {
    const long end = endOfLine(row);
    const int startingLevel = levelStartingAt(row);
    int height = measurer_.heightOf(row, end);
    const long bandsBelow = groupTrailerHeights_[levelEndingAt(end - 1)] + (end == layout_.rowCount_ ? summaryHeight_ : 0);

    const bool startsPage = row == 0 || needsNewPage(startingLevel, top, height + bandsBelow);
    if (startsPage && row > 0) {
      if (padsPages_) top += std::max(pageCapacity() - offsetOnPage(top), 0L);
      addPage(row, top);
    }
    if (startsPage && startingLevel < levelCount() && vantile_.groups[startingLevel]->resetPageCount) startSection();

    // Every page repeats the headers of all groups.
    const int firstHeaderLevel = startsPage ? 0 : startingLevel;
    top += layout_.groupHeaderHeights_[firstHeaderLevel];
    if (layout_.breaksReports_) height = measurer_.heightOf(row, end, layout_.positionAt(top, layout_.pages_.back()));
    placeLine(row, end, top, height, firstHeaderLevel);
    top += height + (includesBandsBelow ? bandsBelow : 0);

    while (padsPages_ && target_.hasSheets() && offsetOnPage(top) > pageCapacity()) addPage(row, continuationTop(row, end));
    row = end;
  }
  layout_.height_ = top;
}

Layout buildLayout(const VnInstance& vantile, const View& view, const Target& target) {
  return LayoutBuilder(vantile, view, target).build();
}

namespace {

// Everything that a layout depends on.
struct LayoutKey {
  long definitionVersion = 0;
  long rowsVersion = 0;
  long heightsVersion = 0;
  long nestedVersion = 0;
  Scale scale{};
  Size page{};
  int start = 0;
  int shortPageCount = 0;

  bool operator==(const LayoutKey&) const = default;
};

struct CachedLayout {
  LayoutKey key;
  std::weak_ptr<const Rows> rows;
  std::shared_ptr<const Layout> layout;

  // This empty layout is alive only while the real one is being built. It ends the recursion when an expression asks for its page.
  std::weak_ptr<const Layout> placeholder;
};

// A Vantile may have a view for each of thousands of rows of its parent, so only the entries in use take up memory.
struct LayoutCache {
  std::map<Target::Mode, CachedLayout> paged;
  std::map<Target::Mode, CachedLayout> endless;
};

}  // namespace

std::shared_ptr<const Layout> layoutOf(VnInstance& vantile, const Target& target) { return layoutOf(vantile, viewOf(vantile), target); }

std::shared_ptr<const Layout> layoutOf(const VnInstance& vantile, View& view, const Target& target) {
  const std::shared_ptr<const Rows> rows = view.displayedRows();
  const LayoutKey key{.definitionVersion = definitionVersion(vantile),
                      .rowsVersion = layoutDependsOnItems(vantile) ? rows->version() : rows->generation(),
                      .heightsVersion = view.heightsVersion(),
                      .nestedVersion = nestedVersionOf(view),
                      .scale = target.scale,
                      .page = target.page,
                      .start = target.start.y,
                      .shortPageCount = target.shortPageCount};

  LayoutCache& cache = view.state.get<LayoutCache>();
  CachedLayout& cached = (target.page.cy == Target::endlessPage ? cache.endless : cache.paged)[target.mode];
  if (cached.layout && cached.key == key && cached.rows.lock() == rows) return cached.layout;
  if (const auto placeholder = cached.placeholder.lock()) return placeholder;

  const auto placeholder = std::make_shared<const Layout>();
  cached.placeholder = placeholder;
  cached.layout = std::make_shared<const Layout>(buildLayout(vantile, view, target));
  cached.key = key;
  cached.rows = rows;
  return cached.layout;
}

}  // namespace vn
