#include "vantile/render/gridcolumns.h"

#include <algorithm>
#include <cstddef>

#include "vantile/expr/attributes.h"
#include "vantile/record/lengths.h"
#include "vantile/record/lifetime.h"
#include "vantile/render/upperheadings.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

bool hasComputedWidth(const GridTable::Entry& entry) { return entry.column->width && entry.column->width->expression; }

// Places columns side by side, on whole sheets if the target has any.
class ColumnPlacer {
 public:
  ColumnPlacer(const VnInstance& vantile, const Target& target, std::vector<GridColumn>& columns)
      : columns_(columns),
        start_(target.start.x),
        gap_(gapBetweenColumns(target.scale)),
        sheetWidth_(target.hasSheets() ? target.page.cx : 0) {
    if (sheetWidth_ > 0 && vantile.headers.size() > 1) headings_ = upperHeadingsOf(vantile, target);
    if (sheetWidth_ > 0 && vantile.processing == crosstabStyle) narrowToSheet();
  }

  void placeAll() {
    int x = gap_;
    auto firstOnSheet = std::size_t(std::ranges::find_if(columns_, &GridColumn::takesUpSpace) - columns_.begin());
    for (std::size_t index = 0; index < columns_.size(); index++) {
      GridColumn& column = columns_[index];
      column.left = x;
      if (!column.takesUpSpace()) continue;

      if (sheetWidth_ > 0 &&
          (!fitsOnSheet(x, column.width + missingForHeadings(firstOnSheet, index)) || (beginsSheet(x) && index > firstOnSheet))) {
        // Columns before this one go with it if a heading over them would be cut at the edge.
        index = firstOfNextSheet(firstOnSheet, index);
        widenForHeadings(firstOnSheet, index);
        firstOnSheet = index;
        columns_[index].left = leftEdgeOnNextSheet(columns_[index].left, columns_[index].width);
      }
      x = std::min(columns_[index].right() + gap_, Scale::maxPixels);
    }
    widenForHeadings(firstOnSheet, columns_.size());
  }

 private:
  // The columns of a crosstab get wider for headings that come with the data, whatever the paper. Both lines beside a column need space
  // too.
  void narrowToSheet() {
    const int widest = std::max(sheetWidth_ - 2 * gap_, 1);
    for (GridColumn& column : columns_) {
      column.addedWidth = std::min(widest - column.width, 0);
      column.width += column.addedWidth;
    }
  }

  int sheetLeftOf(int x) const { return (start_ + x - gap_) / sheetWidth_ * sheetWidth_ - start_; }
  bool beginsSheet(int x) const { return x == sheetLeftOf(x) + gap_; }
  bool fitsOnSheet(int x, int width) const { return x + width <= sheetLeftOf(x) + sheetWidth_; }

  // A column that fits a sheet only without the gap before it gives up that gap.
  int leftEdgeOnNextSheet(int x, int width) const {
    const int indent = width <= sheetWidth_ ? std::min(gap_, sheetWidth_ - width) : gap_;
    return sheetLeftOf(x) + (beginsSheet(x) ? 0 : sheetWidth_) + indent;
  }

  int widthOf(std::size_t begin, std::size_t end) const {
    int width = -gap_;
    for (; begin < end; begin++) width += columns_[begin].takesUpSpace() ? columns_[begin].width + gap_ : 0;
    return width;
  }

  // Returns the width of those columns that the next sheet can show if it begins with the first of them.
  int widthOnNextSheet(std::size_t begin, std::size_t end) const {
    int width = widthOf(begin, begin + 1);
    for (std::size_t column = begin + 1; column < end; column++) {
      const int wider = width + gap_ + widthOf(column, column + 1);
      if (wider > sheetWidth_) break;
      width = wider;
    }
    return width;
  }

  // A text that is wider than the columns of its heading on a sheet is broken into lines. For a long word the columns can take the free
  // paper beside them.
  enum class HeadingLines { one, few };

  // The space that a heading has on the sheet that ends before `end`.
  int headingSpaceBefore(std::size_t begin, std::size_t end, HeadingLines lines) const {
    const int left = columns_[begin].left;
    const int freePaper = lines == HeadingLines::few ? sheetLeftOf(left) + sheetWidth_ - left : 0;
    return std::max(widthOf(begin, end), freePaper);
  }

  // The space that a heading has on the sheet that begins with `begin`. The next heading begins at `next`, and columns without a heading
  // make space for the words of this one; see missingForHeadings.
  int headingSpaceFrom(std::size_t begin, std::size_t next, HeadingLines lines) const {
    const bool isNextOnSheet = next < columns_.size() && columns_[next].takesUpSpace() && widthOf(begin, next + 1) <= sheetWidth_;
    return lines == HeadingLines::one || isNextOnSheet ? widthOnNextSheet(begin, next) : sheetWidth_;
  }

  // Returns by how much columns of the sheet will get wider for the words of headings that come from the sheet before and end ahead of
  // `index`. Such a heading takes no space from the columns behind it, which go to the next sheet instead.
  int missingForHeadings(std::size_t firstOnSheet, std::size_t index) const {
    int missing = 0;
    for (const UpperHeading& heading : headings_) {
      if (heading.begin >= firstOnSheet || heading.end <= firstOnSheet || heading.end > index) continue;
      const int needed = std::min(heading.longestWord, widthOf(heading.begin, heading.end));
      missing = std::max(missing, needed - widthOf(firstOnSheet, heading.end));
    }
    return missing;
  }

  // Whether the headings that continue on the next sheet are whole on both, if that sheet begins at `index`.
  bool leavesSpaceForHeadings(std::size_t firstOnSheet, std::size_t index, HeadingLines lines) const {
    return std::ranges::all_of(headings_, [&](const UpperHeading& heading) {
      if (heading.begin >= index || heading.end <= index) return true;
      const int textWidth = lines == HeadingLines::one ? heading.textWidth : heading.widthInLines;
      const int needed = std::min(textWidth, widthOf(heading.begin, heading.end));
      return headingSpaceBefore(std::max(heading.begin, firstOnSheet), index, lines) >= needed &&
             headingSpaceFrom(index, heading.next, lines) >= needed;
    });
  }

  // Returns `index`, or a column before it for the sake of a heading. More than half of the sheet stays empty only if the heading would
  // otherwise be cut.
  std::size_t firstOfNextSheet(std::size_t firstOnSheet, std::size_t index) const {
    // The column at `index` may stand exactly where the next sheet begins.
    const int sheetLeft = sheetLeftOf(columns_[index].left - 1);
    const bool isWholeAnyway = leavesSpaceForHeadings(firstOnSheet, index, HeadingLines::few);
    const int leftmost = isWholeAnyway ? sheetLeft + sheetWidth_ / 2 : sheetLeft;
    for (const HeadingLines lines : {HeadingLines::one, HeadingLines::few}) {
      for (std::size_t first = index; first > firstOnSheet && columns_[first].left >= leftmost; first--) {
        if (columns_[first].takesUpSpace() && leavesSpaceForHeadings(firstOnSheet, first, lines)) return first;
      }
    }
    return index;
  }

  // Widens columns of a sheet, as far as it has free paper, where only a part of the columns of a heading is there. `end` is the first
  // column of the next sheet.
  void widenForHeadings(std::size_t firstOnSheet, std::size_t end) {
    for (const UpperHeading& heading : headings_) {
      const std::size_t begin = std::max(heading.begin, firstOnSheet);
      std::size_t last = std::min(heading.end, end);
      const bool isDivided = begin < last && (begin > heading.begin || last < heading.end);
      if (!isDivided) continue;

      while (last > begin && !columns_[last - 1].takesUpSpace()) last--;
      if (last == begin) continue;

      std::size_t lastOnSheet = end;
      while (!columns_[lastOnSheet - 1].takesUpSpace()) lastOnSheet--;
      const int freePaper = sheetLeftOf(columns_[begin].left) + sheetWidth_ - columns_[lastOnSheet - 1].right();
      const int added = std::min(heading.widthInLines - widthOf(begin, last), freePaper);
      if (added <= 0) continue;

      columns_[last - 1].width += added;
      columns_[last - 1].addedWidth += added;
      for (std::size_t column = last; column < end; column++) columns_[column].left += added;
    }
  }

  std::vector<GridColumn>& columns_;
  std::vector<UpperHeading> headings_;
  const int start_;
  const int gap_;
  const int sheetWidth_;
};

}  // namespace

int GridColumn::widthOfMember(int memberWidth) const {
  // A member that is narrower than its column keeps its width if the column still has space for it.
  const int changed = memberWidth + addedWidth;
  return addedWidth < 0 ? std::max(changed, std::min(memberWidth, width)) : changed;
}

int gapBetweenColumns(const Scale& scale) { return scale.printing ? gridColumnGap * scale.deviceDpiX / scale.screenDpiX : gridColumnGap; }

std::vector<GridColumn> gridColumnsOf(const VnInstance& vantile, const Target& target) {
  const GridTable* const table = gridTableOf(vantile);
  if (!table) return {};

  std::vector<GridColumn> columns;
  columns.reserve(table->entries().size());
  for (const GridTable::Entry& entry : table->entries()) {
    columns.push_back({.object = entry.column,
                       .width = std::max(target.scale.toPixelsX(entry.column->width.integer()), 0),
                       .isHidden = columns.size() >= table->visibleCount(),
                       .members = entry.members});
  }
  ColumnPlacer(vantile, target, columns).placeAll();
  return columns;
}

bool hasComputedGridWidths(const VnInstance& vantile) {
  const GridTable* const table = gridTableOf(vantile);
  return table && std::ranges::any_of(table->entries(), hasComputedWidth);
}

bool evaluateGridWidths(VnInstance& vantile) {
  if (!hasComputedGridWidths(vantile) || viewOf(vantile).rowCount() == 0) return false;

  // An expression can call a function of the host, which must not change the columns meanwhile.
  const DefinitionInUse guard(vantile);
  Evaluation evaluation(vantile, viewOf(vantile), 0);
  for (const GridTable::Entry& entry : gridTableOf(vantile)->entries()) {
    if (!hasComputedWidth(entry)) continue;

    VnAttr& width = entry.column->width;
    const int units = std::max(evalInt(width, evaluation), 0);
    if (units != width.integer()) setLength(width, units, OldExpression::keep);
  }
  return updateGridTable(vantile);
}

bool showsGridLines(const VnInstance& vantile, const Target& target) {
  enum GridLinesProperty { always, never, onlyOnScreen, onlyOnPaper };
  return isGrid(vantile) && (vantile.gridLines == always || vantile.gridLines == (target.hasSheets() ? onlyOnPaper : onlyOnScreen));
}

}  // namespace vn
