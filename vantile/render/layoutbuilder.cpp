#include "vantile/render/layoutbuilder.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <span>
#include <utility>
#include <variant>
#include <vector>

#include "vantile/children/nestedrows.h"
#include "vantile/expr/forwardinginfo.h"
#include "vantile/expr/ownrow.h"
#include "vantile/render/bandstack.h"
#include "vantile/render/labels.h"
#include "vantile/render/objectplacer.h"
#include "vantile/rows/ordering/groups.h"

namespace vn {

namespace {

// A sheet of labels that is higher than the page is cut off instead of being continued. In a nested report it runs on, because the
// pages there are what the parent leaves.
int defaultLineHeight(const VnInstance& vantile, const Target& target) {
  const int height = bandHeight(vantile.detail, target.scale);
  const bool isCutOff = vantile.processing == labelStyle && target.hasSheets() && !target.isNested && target.page.cy > 0;
  return isCutOff ? std::min(height, target.page.cy) : height;
}

// While the rows are being measured, those of a band with "height.autosize" have the height of that band. The height in the window would
// leave its mark on the paper.
class MeasuringInfo : public ForwardingInfo {
 public:
  explicit MeasuringInfo(const VnInstance& vantile) : ForwardingInfo(layoutInfoOf(vantile)), detail_(vantile.detail) {}

  double rowHeight(long row) const override { return detail_.heightAutosize ? detail_.height : ForwardingInfo::rowHeight(row); }

 private:
  const VnBand& detail_;
};

// Measures the detail band of each line in pixels. A line is passed as its rows from `row` up to `end`.
class LineMeasurer {
 public:
  LineMeasurer(const VnInstance& vantile, const View& view, const Target& target)
      : vantile_(vantile),
        view_(view),
        target_(target),
        info_(vantile),
        defaultHeight_(defaultLineHeight(vantile, target)),
        areHeightsEqual_(rowsHaveEqualHeight(vantile, view)) {}

  int defaultHeight() const { return defaultHeight_; }
  bool areHeightsEqual() const { return areHeightsEqual_; }

  int heightOf(long row, long end, PagePosition position = {}) {
    if (vantile_.detail.heightAutosize && !areHeightsEqual_) {
      Evaluation& evaluation = evaluationOn(row);
      return objects_->placer.heightNeeded(evaluation, end, position);
    }

    const int height = fixedHeightOf(row, end);
    if (position.pageHeight == 0) return height;

    Evaluation& evaluation = evaluationOn(row);
    return objects_->placer.heightOnPages(evaluation, end, position, height);
  }

  // Returns where to break a line whose part between `top` and `bottom` fits on the page. All three are relative to the detail band.
  // Returns nullopt if every such place would cut an object or leave most of the page empty.
  std::optional<int> pageBreak(long row, long end, int top, int bottom) {
    if (vantile_.processing == labelStyle) {
      const int labelTop = topOfLabelsAt(vantile_.label, bottom, target_.scale);
      return labelTop > top ? labelTop : bottom;
    }

    Evaluation& evaluation = evaluationOn(row);
    objects_->placer.placeObjects(evaluation, end);
    const int cleanBreak = objects_->placer.pageBreakAbove(evaluation, bottom);
    return cleanBreak > top && cleanBreak - top >= (bottom - top) / 2 ? std::optional(cleanBreak) : std::nullopt;
  }

  // Whether only the free space below the objects of a line lies below `y`, which is relative to the detail band.
  bool endsAbove(long row, long end, int y, PagePosition position) {
    if (vantile_.processing == labelStyle || vantile_.detail.objects.empty()) return false;

    Evaluation& evaluation = evaluationOn(row);
    objects_->placer.placeObjects(evaluation, end, position);
    return !objects_->placer.hasObjectBelow(evaluation, y);
  }

  // The same questions about another band that displays `row`. `y` is relative to that band.
  int pageBreakIn(const VnBand& band, long row, int y) const { return askPlacer(&ObjectPlacer::pageBreakAbove, band, row, y); }
  bool endsAbove(const VnBand& band, long row, int y) const { return !askPlacer(&ObjectPlacer::hasObjectBelow, band, row, y); }

 private:
  int fixedHeightOf(long row, long end) const {
    if (areHeightsEqual_) return defaultHeight_;

    int height = 0;
    for (; row < end; row++) {
      const std::optional<int> custom = view_.customHeight(row);
      height = std::max(height, custom ? target_.scale.toPixelsY(*custom) : defaultHeight_);
    }
    return height;
  }

  template <class Answer>
  Answer askPlacer(Answer (ObjectPlacer::*question)(Evaluation&, int), const VnBand& band, long row, int y) const {
    BandObjects objects(vantile_, band, target_);
    Evaluation evaluation(vantile_, view_, info_);
    evaluation.moveTo(row);
    objects.placer.placeObjects(evaluation, row + 1);
    return (objects.placer.*question)(evaluation, y);
  }

  // Most layouts never look at the objects of the band, so these are prepared on first use. The views of a nested report share them. A
  // root has its own, because an expression may ask for its layout in the middle of painting.
  Evaluation& evaluationOn(long row) {
    if (!objects_) {
      objects_ = target_.isNested ? bandObjectsOf(vantile_, vantile_.detail, target_)
                                  : std::make_shared<BandObjects>(vantile_, vantile_.detail, target_);
      evaluation_.emplace(vantile_, view_, info_);
    }
    evaluation_->moveTo(row);
    return *evaluation_;
  }

  const VnInstance& vantile_;
  const View& view_;
  const Target& target_;
  const MeasuringInfo info_;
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

// Whether the heights of the rows depend on nothing but their own values.
bool rowsGrowForThemselves(const VnInstance& vantile) {
  return !vantile.detail.heightAutosize ||
         std::ranges::all_of(vantile.detail.objects, [&](const auto& object) { return dependsOnOwnRow(vantile, *object); });
}

bool readsRowsOfPage(const Expression& expression) {
  bool result = expression.aggregate && expression.aggregate->range == Aggregate::pageRows;
  forEachChild(expression, [&](const Expression& child) { result = result || readsRowsOfPage(child); });
  return result;
}

// Whether a row can be higher or lower on another page, because a text in it displays a value "for page".
bool rowsGrowWithPage(const VnInstance& vantile, const Target& target) {
  if (!target.hasSheets() || rowsGrowForThemselves(vantile)) return false;

  bool result = false;
  forEachExpression(vantile, [&](const Expression& expression) { result = result || readsRowsOfPage(expression); });
  return result;
}

// A nested report is laid out as on paper even in a window.
bool isWindow(const Target& target) { return target.mode == Target::screen && !target.isNested; }

}  // namespace

class LayoutBuilder {
 public:
  LayoutBuilder(const VnInstance& vantile, View& view, const Target& target);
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

  // The page on which rows are being placed.
  struct PageInProgress {
    long firstRow;
    long top;

    // The number of pages up to this one.
    std::size_t pageCount;

    // The row in front of which the page ends. It is unknown until the page has been full once.
    std::optional<long> end;
  };

  PageInProgress beginPage(long row, long top) const {
    return {row, top, layout_.pages_.size(), padsPages_ ? std::nullopt : std::optional(layout_.rowCount_)};
  }

  bool isScreen() const { return isWindow(target_); }

  // In a window without groups the pages only count the rows, which are displayed without gaps.
  bool havePagesNoInfluence() const { return isScreen() && !groups_; }

  // Whether a row that is too tall for one page goes on to the next.
  bool continuesRows() const { return padsPages_ && target_.hasSheets(); }
  int pageCapacity() const { return layout_.capacityOf(layout_.pages_.back()); }
  long pageBottom() const { return layout_.pages_.back().top + pageCapacity(); }
  int levelCount() const { return groups_ ? groups_->levelCount() : 0; }
  int levelStartingAt(long row) const { return groups_ ? groups_->levelStartingAt(row) : 0; }
  int levelEndingAt(long row) const { return groups_ ? groups_->levelEndingAt(row) : 0; }

  // The outermost group whose trailer is displayed below the line that ends in front of `end`.
  std::size_t endingLevel(long end) const { return groups_ ? std::size_t(groups_->levelEndingAt(end - 1)) : vantile_.groups.size(); }
  long offsetOnPage(long y) const { return y - layout_.pages_.back().top; }

  int usablePageHeight() const;
  bool startsLine(long row) const;
  long endOfLine(long row) const;
  bool anyGroupFrom(int level, bool VnGroup::*property) const;
  bool needsNewPage(int startingLevel, long top, long height) const;
  std::optional<long> continuationTop(long row, long end);
  bool endsOnPage(long row, long end);
  long breakInBand(const VnBand& band, long row, long top) const;
  void breakHeaders(long row, int firstHeaderLevel, long detailTop);
  long continuationTopBelow(long row, long end) const;
  bool bandsBelowEndOnPage(long row, long end) const;
  void addPage(long firstRow, long top, bool continuesRow);
  void startSection();
  void placeLine(long row, long end, long top, int height, int firstHeaderLevel);
  void measureRows(long row, long end);
  void levelOutRounding();
  long placeRowsWithoutPages(long row, long end);
  bool placeRows(long row, const OldPages* old = nullptr);
  bool reuseOldPages(long row, long top, const OldPages& old);

  const VnInstance& vantile_;
  View& view_;
  const Target& target_;

  // This is null if there are no groups. It is shared because measuring a row can call the host, which may make the view drop its groups.
  const std::shared_ptr<const Groups> groups_;

  LineMeasurer measurer_;
  const int summaryHeight_;
  const int pageHeight_;

  // Whether the rest of a page that is not full stays empty. A window without groups counts pages but displays the rows without gaps.
  const bool padsPages_;

  const bool rowsGrowWithPage_;

  // Element n is the height of the trailers of group n and of all groups inside it.
  std::vector<int> groupTrailerHeights_{0};

  Layout layout_;
};

LayoutBuilder::LayoutBuilder(const VnInstance& vantile, View& view, const Target& target)
    : vantile_(vantile),
      view_(view),
      target_(target),
      groups_(vantile.groups.empty() || view.criteria ? nullptr : view.groups().shared_from_this()),
      measurer_(vantile, view, target),
      summaryHeight_(summaryHeight(vantile, target.scale)),
      pageHeight_(usablePageHeight()),
      padsPages_(pageHeight_ > 0 && target.page.cy != Target::endlessPage &&
                 (target.hasSheets() || target.isNested || (isScreen() && groups_))),
      rowsGrowWithPage_(rowsGrowWithPage(vantile, target)) {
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

    // Headers that fill most of a page would spread a row over far too many.
    const int headersHeight = layout_.groupHeaderHeights_.front();
    if (continuesRows() && headersHeight <= pageHeight_ / 2) layout_.repeatedHeadersHeight_ = headersHeight;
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

  // A row loses the free space that would need a further page, also below the headers of its groups.
  const int headersHeight = groups_ ? layout_.groupHeaderHeights_.front() : 0;
  const bool canLoseSpace = continuesRows() && headersHeight + layout_.rowHeight_ > pageHeight_;
  if (canLoseSpace || !measurer_.areHeightsEqual()) layout_.rowHeights_.assign(std::size_t(layout_.rowCount_), layout_.rowHeight_);
  if (groups_) layout_.firstHeaderLevels_.resize(std::size_t(layout_.rowCount_));

  // Where reports break, the height of a row depends on its place on the page.
  if (!layout_.breaksObjects_) measureRows(0, layout_.rowCount_);
  if (target_.isNested && vantile_.processing != labelStyle) levelOutRounding();

  const auto isHigherThanPage = [this](int height) { return height > pageHeight_; };
  const bool hasSeparateTexts = vantile_.detail.heightAutosize && hasSeveralGrowingTexts(vantile_.detail);
  if (continuesRows() && hasSeparateTexts && std::ranges::any_of(layout_.rowHeights_, isHigherThanPage)) layout_.breaksObjects_ = true;
  if (havePagesNoInfluence()) {
    layout_.height_ = placeRowsWithoutPages(0, layout_.rowCount_);
  } else if (!placeRows(0)) {
    layout_.breaksObjects_ = true;
    layout_.rowHeights_.resize(std::size_t(layout_.rowCount_));
    layout_.pages_ = {Page{}};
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

  // If all rows are taller than the window, each makes up a page of its own, and the window scrolls within it.
  if (isScreen() && available > 0 && available < rowHeight && measurer_.areHeightsEqual()) return rowHeight;

  const bool holdsWholeRowsOnly = !target_.isNested && !groups_ && measurer_.areHeightsEqual() && rowHeight > 0 && available > rowHeight;
  return holdsWholeRowsOnly ? available / rowHeight * rowHeight : available;
}

// Groups of labels have no headers and share a sheet unless they ask for a new one.
bool LayoutBuilder::startsLine(long row) const {
  const int level = levelStartingAt(row);
  return vantile_.processing == labelStyle ? anyGroupFrom(level, &VnGroup::newPage) : level < levelCount();
}

// A line ends early where a new group starts.
long LayoutBuilder::endOfLine(long row) const {
  const long limit = std::min(row + layout_.rowsPerLine_, layout_.rowCount_);
  long end = row + 1;
  while (end < limit && !startsLine(end)) end++;
  return end;
}

// Where a group starts, all groups inside it start, too.
bool LayoutBuilder::anyGroupFrom(int level, bool VnGroup::*property) const {
  return std::ranges::any_of(vantile_.groups.begin() + level, vantile_.groups.begin() + levelCount(),
                             [property](const auto& group) { return (*group).*property; });
}

bool LayoutBuilder::needsNewPage(int startingLevel, long top, long height) const {
  if (offsetOnPage(top) == 0) return false;

  // Each line of labels is a sheet of its own, however much of the paper is left.
  if (vantile_.processing == labelStyle && target_.hasSheets() && !target_.isNested) return true;

  const bool groupWantsNewPage = padsPages_ && anyGroupFrom(startingLevel, &VnGroup::newPage);
  const bool overflows = pageHeight_ > 0 && offsetOnPage(top) + layout_.groupHeaderHeights_[startingLevel] + height > pageCapacity();
  return groupWantsNewPage || overflows;
}

// Returns the top of the next page for a line that overflows the current one. The break falls below the last line of text that fits, or
// below the detail band if only the bands after it overflow. Returns nullopt if there is no good place for it.
std::optional<long> LayoutBuilder::continuationTop(long row, long end) {
  const long pageTop = layout_.pages_.back().top;
  const long detailTop = layout_.detailTop(row);
  const long detailBottom = layout_.detailBottom(row);
  if (detailBottom <= pageBottom()) return detailBottom > pageTop ? detailBottom : continuationTopBelow(row, end);

  if (layout_.breaksObjects_) return pageBottom();

  const std::optional<int> pageBreak = measurer_.pageBreak(row, end, int(std::max(pageTop - detailTop, 0L)), int(pageBottom() - detailTop));
  return pageBreak ? std::optional(detailTop + *pageBreak) : std::nullopt;
}

// Whether a line reaches the next page only with the free space below its objects, which is not worth a page.
bool LayoutBuilder::endsOnPage(long row, long end) {
  return layout_.detailBottom(row) > pageBottom() &&
         measurer_.endsAbove(row, end, int(pageBottom() - layout_.detailTop(row)), layout_.positionOf(row));
}

// Returns where to break a band that begins at `top` and overflows the page. The break cuts neither a line of text nor a picture, unless
// the whole page has no such place.
long LayoutBuilder::breakInBand(const VnBand& band, long row, long top) const {
  const long cleanBreak = top + measurer_.pageBreakIn(band, row, int(pageBottom() - top));
  return cleanBreak > layout_.pages_.back().top ? cleanBreak : pageBottom();
}

// Adds the pages on which group headers continue that are higher than a page.
void LayoutBuilder::breakHeaders(long row, int firstHeaderLevel, long detailTop) {
  while (continuesRows() && detailTop > pageBottom()) {
    long nextTop = pageBottom();
    visitGroupHeaders(vantile_, std::size_t(firstHeaderLevel), target_.scale, detailTop, [&](const VnBand& header, long top, long bottom) {
      if (top < pageBottom() && bottom > pageBottom()) nextTop = breakInBand(header, row, top);
    });
    addPage(row, nextTop, /*continuesRow=*/true);
  }
}

// Returns the top of the next page for the group trailers and the summary below a line, which overflow a page of their own.
long LayoutBuilder::continuationTopBelow(long row, long end) const {
  long nextTop = pageBottom();
  visitBandsBelow(vantile_, endingLevel(end), end == layout_.rowCount_, target_.scale, layout_.detailBottom(row),
                  [&](const VnBand& band, long top, long bottom) {
                    if (top < pageBottom() && bottom > pageBottom()) nextTop = breakInBand(band, end - 1, top);
                  });
  return nextTop;
}

// Whether the group trailers and the summary below a line reach the next page only with free space.
bool LayoutBuilder::bandsBelowEndOnPage(long row, long end) const {
  if (layout_.detailBottom(row) > pageBottom()) return false;

  bool result = true;
  visitBandsBelow(vantile_, endingLevel(end), end == layout_.rowCount_, target_.scale, layout_.detailBottom(row),
                  [&](const VnBand& band, long top, long bottom) {
                    result = result && (bottom <= pageBottom() || measurer_.endsAbove(band, end - 1, int(pageBottom() - top)));
                  });
  return result;
}

void LayoutBuilder::addPage(long firstRow, long top, bool continuesRow) {
  const Page& last = layout_.pages_.back();
  layout_.pages_.push_back({.firstRow = firstRow,
                            .top = top,
                            .number = last.number + 1,
                            .numberInSection = last.numberInSection + 1,
                            .continuesRow = continuesRow});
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

// Each band is rounded to whole pixels. In a nested report, whose object may be exactly as high as all bands together, the differences must
// not add up. So a row is lower by as many pixels as the bands up to there would be too high. Rows that have grown keep their height.
void LayoutBuilder::levelOutRounding() {
  constexpr Scale unitScale{.units = pixelUnits};
  const std::vector<int> headerUnits = groupBandsHeightByLevel(vantile_, &VnGroup::header, unitScale);
  const std::vector<int> trailerUnits = groupBandsHeightByLevel(vantile_, &VnGroup::trailer, unitScale);
  const int detailUnits = bandHeight(vantile_.detail, unitScale);
  const int detailPixels = measurer_.defaultHeight();

  // A position that is further down cannot be converted to pixels.
  constexpr long lastPosition = std::numeric_limits<int>::max() / 2;
  long units = 0;
  long pixels = 0;
  for (long row = 0; row < layout_.rowCount_ && units < lastPosition;) {
    const long end = endOfLine(row);
    const std::size_t startingLevel = groups_ ? std::size_t(levelStartingAt(row)) : vantile_.groups.size();
    const bool isLast = end == layout_.rowCount_;
    units += headerUnits[startingLevel] + detailUnits + trailerUnits[endingLevel(end)] + (isLast ? summaryHeight(vantile_, unitScale) : 0);
    pixels += layout_.groupHeaderHeights_[groups_ ? startingLevel : 0] + detailPixels +
              groupTrailerHeights_[std::size_t(levelEndingAt(end - 1))] + (isLast ? summaryHeight_ : 0);

    const long excess = std::min<long>(pixels - target_.scale.positionToPixelsY(units), detailPixels);
    if (excess > 0 && layout_.rowHeight(row) == detailPixels) {
      if (layout_.rowHeights_.empty()) layout_.rowHeights_.assign(std::size_t(layout_.rowCount_), detailPixels);
      std::fill(layout_.rowHeights_.begin() + row, layout_.rowHeights_.begin() + end, int(detailPixels - excess));
      pixels -= excess;
    }
    row = end;
  }
}

// Returns the bottom of the last row.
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

// Places the rows from `row` on, which must be the first row of the last page. Returns false if a line that is higher than the page has no
// place where all its objects can be broken together.
bool LayoutBuilder::placeRows(long row, const OldPages* old) {
  // In a window without groups the summary hangs below the last row and is not part of the layout's height.
  const bool includesBandsBelow = groups_ || !isScreen();

  long top = layout_.pages_.back().top;
  PageInProgress page = beginPage(row, top);

  // Returns whether the rows were measured with the values "for page" that they have if the page ends in front of `end`. If not, the page
  // is placed again. It then ends there at the latest, so that this comes to an end.
  const auto completesPage = [&](long end) {
    if (!rowsGrowWithPage_ || page.end == end) return true;

    layout_.pages_.resize(page.pageCount);
    page.end = end;
    row = page.firstRow;
    top = page.top;
    return false;
  };

  while (row < layout_.rowCount_) {
    const long end = endOfLine(row);
    const int startingLevel = levelStartingAt(row);
    if (rowsGrowWithPage_) setRowsOfPage(view_, {page.firstRow, page.end.value_or(end)});
    int height = layout_.breaksObjects_ || rowsGrowWithPage_ ? measurer_.heightOf(row, end) : layout_.rowHeight(row);
    const long bandsBelow = groupTrailerHeights_[levelEndingAt(end - 1)] + (end == layout_.rowCount_ ? summaryHeight_ : 0);

    const bool startsPage = row == layout_.pages_.back().firstRow;
    if (!startsPage && (row == page.end || needsNewPage(startingLevel, top, height + bandsBelow))) {
      if (!completesPage(row)) continue;
      if (padsPages_) top += std::max(pageCapacity() - offsetOnPage(top), 0L);
      if (old && reuseOldPages(row, top, *old)) return true;
      addPage(row, top, /*continuesRow=*/false);
      page = beginPage(row, top);
      continue;
    }
    if (startsPage && anyGroupFrom(startingLevel, &VnGroup::resetPageCount)) startSection();

    // Every page repeats the headers of all groups.
    const int firstHeaderLevel = startsPage ? 0 : startingLevel;
    top += layout_.groupHeaderHeights_[firstHeaderLevel];
    breakHeaders(row, firstHeaderLevel, top);
    if (layout_.breaksObjects_) height = measurer_.heightOf(row, end, layout_.positionAt(top, layout_.pages_.back()));
    placeLine(row, end, top, height, firstHeaderLevel);
    top += height + (includesBandsBelow ? bandsBelow : 0);

    while (continuesRows() && offsetOnPage(top) > pageCapacity()) {
      if (endsOnPage(row, end)) {
        const long excess = layout_.detailBottom(row) - pageBottom();
        placeLine(row, end, layout_.detailTop(row), int(layout_.rowHeight(row) - excess), firstHeaderLevel);
        top -= excess;
        continue;
      }
      if (bandsBelowEndOnPage(row, end)) {
        top = pageBottom();
        break;
      }

      const std::optional<long> nextTop = continuationTop(row, end);
      if (!nextTop) return false;
      addPage(row, *nextTop, /*continuesRow=*/true);
    }
    row = end;

    const bool isLastOfPage = row == layout_.rowCount_ || layout_.pages_.size() > page.pageCount;
    if (isLastOfPage && completesPage(row)) page = beginPage(row, top);
  }
  layout_.height_ = top;
  return true;
}

Layout buildLayout(const VnInstance& vantile, View& view, const Target& target) {
  // The rows that the window shows have no influence on paper.
  const auto [windowFirst, windowEnd] = view.pageRows();
  if (target.hasSheets()) setRowsOfPage(view, {});
  Layout layout = LayoutBuilder(vantile, view, target).build();
  setRowsOfPage(view, {windowFirst, windowEnd});
  return layout;
}

bool canUpdateLayout(const VnInstance& vantile, const View& view, const Target& target) {
  if (!isWindow(target) || vantile.rowsPerDetail > 1 || view.criteria || hasNestedReports(vantile)) return false;

  for (const auto& group : vantile.groups) {
    if (!std::ranges::all_of(group->by.keys, [&](const VnAttr& key) { return dependsOnOwnRow(vantile, key); })) return false;
  }
  return rowsGrowForThemselves(vantile);
}

Layout updateLayout(Layout old, const ChangedRows& changed, const VnInstance& vantile, View& view, const Target& target) {
  return LayoutBuilder(vantile, view, target).update(std::move(old), changed);
}

}  // namespace vn
