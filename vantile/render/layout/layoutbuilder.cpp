#include "vantile/render/layout/layoutbuilder.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <utility>
#include <variant>
#include <vector>

#include "vantile/children/nestedrows.h"
#include "vantile/expr/ownrow.h"
#include "vantile/render/layout/labels.h"
#include "vantile/render/layout/objectplacer.h"
#include "vantile/render/layout/pageposition.h"
#include "vantile/rows/store/groups.h"

namespace vn {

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

// A nested report is laid out as on paper even in a window.
bool isWindow(const Target& target) { return target.mode == Target::screen && !target.isNested; }

}  // namespace

class LayoutBuilder {
 public:
  LayoutBuilder(const VnInstance& vantile, const View& view, const Target& target);
  Layout build();
  Layout update(Layout old, const ChangedRows& changed);

 private:
  // The pages of an earlier layout, from which on the rows are the same as before.
  struct OldPages {
    std::span<const Page> pages;

    // The rows that began there now begin this much later.
    long movedRows;

    // All rows behind this one have not changed.
    long lastChangedRow;

    // The height of the earlier layout.
    long height;
  };

  bool isScreen() const { return isWindow(target_); }

  // In a window without groups the pages only count the rows, which are displayed without gaps.
  bool havePagesNoInfluence() const { return isScreen() && !groups_; }
  int pageCapacity() const { return layout_.capacityOf(layout_.pages_.back()); }
  int levelCount() const { return groups_ ? groups_->levelCount() : 0; }
  int levelStartingAt(long row) const { return groups_ ? groups_->levelStartingAt(row) : 0; }
  int levelEndingAt(long row) const { return groups_ ? groups_->levelEndingAt(row) : 0; }
  long offsetOnPage(long y) const { return y - layout_.pages_.back().top; }

  int usablePageHeight() const;
  long endOfLine(long row) const;
  bool anyGroupFrom(int level, bool VnGroup::*property) const;
  bool needsNewPage(int startingLevel, long top, long height) const;
  long continuationTop(long row, long end);
  void addPage(long firstRow, long top);
  void startSection();
  void placeLine(long row, long end, long top, int height, int firstHeaderLevel);
  void measureRows(long row, long end);
  long placeRowsWithoutPages(long row, long end);
  void placeRows(long row, const OldPages* old = nullptr);
  bool reuseOldPages(long row, long top, const OldPages& old);

  const VnInstance& vantile_;
  const Target& target_;

  // This is null if there are no groups. It is shared because measuring a row can call the host, which may make the view drop its groups.
  const std::shared_ptr<const Groups> groups_;

  LineMeasurer measurer_;
  const int summaryHeight_;
  const int pageHeight_;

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
      padsPages_(pageHeight_ > 0 && target.page.cy != Target::endlessPage &&
                 (target.hasSheets() || target.isNested || (isScreen() && groups_))) {
  layout_.rowCount_ = view.rowCount();
  layout_.rowsPerLine_ = std::max(vantile.rowsPerDetail, 1);
  layout_.rowHeight_ = measurer_.defaultHeight();
  layout_.pageHeight_ = pageHeight_;
  layout_.summaryHeight_ = summaryHeight_;
  layout_.start_ = target.start.y;
  layout_.shortPageCount_ = target.shortPageCount;
  layout_.breaksObjects_ = padsPages_ && target.hasSheets() && vantile.detail.heightAutosize && hasNestedReports(vantile);
  if (groups_) {
    layout_.groupHeaderHeights_ = groupBandsHeightByLevel(vantile, &VnGroup::header, target.scale);
    groupTrailerHeights_ = groupBandsHeightByLevel(vantile, &VnGroup::trailer, target.scale);
  }
}

Layout LayoutBuilder::build() {
  if (havePagesNoInfluence() && measurer_.areHeightsEqual()) {
    // Evenly spaced rows need no table of positions.
    const long lineCount = (layout_.rowCount_ + layout_.rowsPerLine_ - 1) / layout_.rowsPerLine_;
    layout_.height_ = lineCount * layout_.rowHeight_;
    layout_.pages_.clear();
    return std::move(layout_);
  }

  layout_.detailTops_.resize(layout_.rowCount_);
  if (!measurer_.areHeightsEqual()) layout_.rowHeights_.resize(std::size_t(layout_.rowCount_));
  if (groups_) layout_.firstHeaderLevels_.resize(std::size_t(layout_.rowCount_));

  // Where reports break, the height of a row depends on its place on the page.
  if (!layout_.breaksObjects_) measureRows(0, layout_.rowCount_);

  // Long texts side by side need not have lines at the same heights.
  const auto isHigherThanPage = [this](int height) { return height > pageHeight_; };
  const bool hasSeparateTexts =
      padsPages_ && target_.hasSheets() && vantile_.detail.heightAutosize && hasSeveralGrowingTexts(vantile_.detail);
  if (hasSeparateTexts && std::ranges::any_of(layout_.rowHeights_, isHigherThanPage)) layout_.breaksObjects_ = true;
  if (havePagesNoInfluence()) {
    layout_.height_ = placeRowsWithoutPages(0, layout_.rowCount_);
  } else {
    placeRows(0);
  }
  return std::move(layout_);
}

Layout LayoutBuilder::update(Layout old, const ChangedRows& changed) {
  if (old.detailTops_.empty() || layout_.rowCount_ == 0) return build();

  // The rows from `first` up to `newEnd` have replaced those up to `oldEnd`.
  const long first = changed.first;
  const long oldEnd = old.rowCount_ - changed.sameRowsBehind;
  const long newEnd = layout_.rowCount_ - changed.sameRowsBehind;

  // Whether a row starts a page can depend on the row behind it, and the row in front of the changed ones has another one there now.
  const long lastCertainRow = first - 2;
  const bool hasSamePages = old.pageHeight_ == pageHeight_ && !havePagesNoInfluence();
  const auto firstUncertainPage = std::ranges::upper_bound(old.pages_, lastCertainRow, {}, &Page::firstRow);
  const long samePageCount = hasSamePages ? firstUncertainPage - old.pages_.begin() : 0;

  layout_.detailTops_ = std::move(old.detailTops_);
  layout_.rowHeights_ = std::move(old.rowHeights_);
  layout_.firstHeaderLevels_ = std::move(old.firstHeaderLevels_);

  const long oldEndTop = oldEnd < old.rowCount_ ? layout_.detailTops_[oldEnd] : old.height_;
  layout_.detailTops_.replaceRows(first, oldEnd, newEnd);
  if (!layout_.rowHeights_.empty()) platform::resizePart(layout_.rowHeights_, first, oldEnd - first, newEnd - first);
  if (groups_) platform::resizePart(layout_.firstHeaderLevels_, first, oldEnd - first, newEnd - first);
  measureRows(first, newEnd);

  if (havePagesNoInfluence()) {
    const long shift = placeRowsWithoutPages(first, newEnd) - oldEndTop;
    layout_.detailTops_.shiftFrom(newEnd, shift);
    layout_.height_ = old.height_ + shift;
  } else if (hasSamePages) {
    const OldPages oldPages{old.pages_, newEnd - oldEnd, newEnd, old.height_};
    if (samePageCount > 0) layout_.pages_.assign(old.pages_.begin(), firstUncertainPage);
    placeRows(layout_.pages_.back().firstRow, &oldPages);
  } else {
    placeRows(0);
  }
  return std::move(layout_);
}

int LayoutBuilder::usablePageHeight() const {
  const int available = std::max(target_.page.cy, 0);
  const int rowHeight = measurer_.defaultHeight();

  if (!measurer_.areHeightsEqual()) return available;

  // A row that is taller than the window makes up a page of its own, and the window scrolls within it.
  if (isScreen() && available > 0 && available < rowHeight) return rowHeight;

  const bool holdsWholeRowsOnly = !target_.isNested && !groups_ && rowHeight > 0 && available > rowHeight;
  return holdsWholeRowsOnly ? available / rowHeight * rowHeight : available;
}

// A line ends early where a new group starts.
long LayoutBuilder::endOfLine(long row) const {
  const long limit = std::min(row + layout_.rowsPerLine_, layout_.rowCount_);
  long end = row + 1;
  while (end < limit && levelStartingAt(end) == levelCount()) end++;
  return end;
}

// Where a group starts, all groups inside it start, too.
bool LayoutBuilder::anyGroupFrom(int level, bool VnGroup::*property) const {
  return std::ranges::any_of(vantile_.groups.begin() + level, vantile_.groups.begin() + levelCount(),
                             [property](const auto& group) { return (*group).*property; });
}

bool LayoutBuilder::needsNewPage(int startingLevel, long top, long height) const {
  if (offsetOnPage(top) == 0) return false;

  const bool groupWantsNewPage = padsPages_ && anyGroupFrom(startingLevel, &VnGroup::newPage);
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

  // Each object has already avoided the edges of the pages.
  if (layout_.breaksObjects_) return pageBottom;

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
  for (; row < end; row++) {
    layout_.detailTops_.set(row, top);
    if (!layout_.rowHeights_.empty()) layout_.rowHeights_[std::size_t(row)] = height;
    if (!layout_.firstHeaderLevels_.empty()) layout_.firstHeaderLevels_[std::size_t(row)] = std::uint16_t(firstHeaderLevel);
  }
}

void LayoutBuilder::measureRows(long row, long end) {
  if (measurer_.areHeightsEqual()) return;
  while (row < end) {
    const long nextLine = endOfLine(row);
    std::fill(layout_.rowHeights_.begin() + row, layout_.rowHeights_.begin() + nextLine, measurer_.heightOf(row, nextLine));
    row = nextLine;
  }
}

// Returns the bottom of the last row. The summary hangs below it and is not part of the layout's height.
long LayoutBuilder::placeRowsWithoutPages(long row, long end) {
  long top = row > 0 ? layout_.detailBottom(row - 1) : 0;
  while (row < end) {
    const long nextLine = endOfLine(row);
    const int height = layout_.rowHeight(row);
    placeLine(row, nextLine, top, height, /*firstHeaderLevel=*/0);
    top += height;
    row = nextLine;
  }
  layout_.pages_.clear();
  return top;
}

// If the earlier layout had a page that begins with the same row, everything from there on is the same as before, only at another height.
bool LayoutBuilder::reuseOldPages(long row, long top, const OldPages& old) {
  if (row <= old.lastChangedRow) return false;
  const auto samePage = std::ranges::lower_bound(old.pages, row - old.movedRows, {}, &Page::firstRow);
  if (samePage == old.pages.end() || samePage->firstRow != row - old.movedRows) return false;

  const long shift = top - samePage->top;
  layout_.detailTops_.shiftFrom(row, shift);
  layout_.height_ = old.height + shift;

  const Page& before = layout_.pages_.back();
  const int addedPages = before.number + 1 - samePage->number;
  int addedPagesInSection = before.numberInSection + 1 - samePage->numberInSection;
  for (auto page = samePage; page != old.pages.end(); ++page) {
    if (page->startsSection) addedPagesInSection = 0;
    layout_.pages_.push_back({.firstRow = page->firstRow + old.movedRows,
                              .top = page->top + shift,
                              .number = page->number + addedPages,
                              .numberInSection = page->numberInSection + addedPagesInSection,
                              .startsSection = page->startsSection});
  }
  return true;
}

// Places the rows from `row` on, which must be the first row of the last page.
void LayoutBuilder::placeRows(long row, const OldPages* old) {
  long top = layout_.pages_.back().top;
  while (row < layout_.rowCount_) {
    const long end = endOfLine(row);
    const int startingLevel = levelStartingAt(row);
    int height = layout_.breaksObjects_ ? measurer_.heightOf(row, end) : layout_.rowHeight(row);
    const long bandsBelow = groupTrailerHeights_[levelEndingAt(end - 1)] + (end == layout_.rowCount_ ? summaryHeight_ : 0);

    const bool isFirstOfLastPage = row == layout_.pages_.back().firstRow;
    const long bandsTakingRowAlong = target_.showsOnlyFirstPage ? 0 : bandsBelow;
    const bool startsPage = isFirstOfLastPage || needsNewPage(startingLevel, top, height + bandsTakingRowAlong);
    if (startsPage && !isFirstOfLastPage) {
      if (padsPages_) top += std::max(pageCapacity() - offsetOnPage(top), 0L);
      if (old && reuseOldPages(row, top, *old)) return;
      addPage(row, top);
    }
    if (startsPage && anyGroupFrom(startingLevel, &VnGroup::resetPageCount)) startSection();

    // Every page repeats the headers of all groups.
    const int firstHeaderLevel = startsPage ? 0 : startingLevel;
    top += layout_.groupHeaderHeights_[firstHeaderLevel];
    if (layout_.breaksObjects_) height = measurer_.heightOf(row, end, layout_.positionAt(top, layout_.pages_.back()));
    placeLine(row, end, top, height, firstHeaderLevel);
    top += height + bandsBelow;

    const bool mayContinue = padsPages_ && (target_.hasSheets() || target_.showsOnlyFirstPage);
    while (mayContinue && offsetOnPage(top) > pageCapacity()) addPage(row, continuationTop(row, end));
    row = end;
  }
  layout_.height_ = top;
}

Layout buildLayout(const VnInstance& vantile, const View& view, const Target& target) {
  return LayoutBuilder(vantile, view, target).build();
}

namespace {

bool dependsOnOwnRow(const VnInstance& vantile, const VnAttr& attribute) {
  return !attribute || !attribute->expression || ownRowColumnsReadBy(vantile, *attribute->expression);
}

// A drop-down Vantile decides with its own rows what the column displays.
bool dependsOnOwnRow(const VnInstance& vantile, VnObject& object) {
  const auto* const column = cast<VnColumnObject>(&object);
  if (column && std::holds_alternative<VnDropDownVantile>(column->style)) return false;

  bool result = true;
  forEachAttr(propertiesOf(object.type), object, [&](const VnAttr& attribute) { result = result && dependsOnOwnRow(vantile, attribute); });
  return result;
}

}  // namespace

bool canUpdateLayout(const VnInstance& vantile, const View& view, const Target& target) {
  if (!isWindow(target) || vantile.rowsPerDetail > 1 || view.criteria || hasNestedReports(vantile)) return false;

  for (const auto& group : vantile.groups) {
    if (!std::ranges::all_of(group->by.keys, [&](const VnAttr& key) { return dependsOnOwnRow(vantile, key); })) return false;
  }
  return !vantile.detail.heightAutosize ||
         std::ranges::all_of(vantile.detail.objects, [&](const auto& object) { return dependsOnOwnRow(vantile, *object); });
}

Layout updateLayout(Layout old, const ChangedRows& changed, const VnInstance& vantile, const View& view, const Target& target) {
  return LayoutBuilder(vantile, view, target).update(std::move(old), changed);
}

}  // namespace vn
