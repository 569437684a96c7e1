#include "vantile/crosstab/headingspace.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <iterator>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "hostapi/formats/arithmetic.h"
#include "hostapi/formats/digits.h"
#include "vantile/crosstab/words.h"
#include "vantile/record/gridtable.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/ordering/sort.h"
#include "vantile/rows/store/view.h"

namespace vn::crosstab {

namespace {

HeadingMeasure::WidthsFunction measureWidths = nullptr;
HeadingMeasure::WidthsForLongestDatesFunction measureWidthsForLongestDates = nullptr;
HeadingMeasure::HeightFunction measureHeight = nullptr;

// The last header band, after it has been raised. If the user has set another height since, that one is the defined height.
struct RaisedHeader {
  int definedHeight = 0;
  int height = 0;
};

constexpr int mostDecimalsInFull = 4;

// Adds the range of numbers that a total covers.
void include(NumberRange& total, const NumberRange& covered, bool addsUp) {
  total.least = addsUp ? total.least + covered.least : std::min(total.least, covered.least);
  total.greatest = addsUp ? total.greatest + covered.greatest : std::max(total.greatest, covered.greatest);
  total.isEmpty = total.isEmpty && covered.isEmpty;
  total.decimals = std::max(total.decimals, covered.decimals);
}

// Returns whether the number has more than this many decimals, of which there may be up to four.
bool hasMoreDecimals(double number, int decimals) {
  constexpr double unitsPerWhole[] = {1, 10, 100, 1000, 10000};
  static_assert(std::size(unitsPerWhole) == mostDecimalsInFull + 1);
  return vm::arithmetic::roundToWhole(number * unitsPerWhole[decimals]) / unitsPerWhole[decimals] != number;
}

// Returns how many decimals of a number a column should have space for. Amounts and measured values are shown in full, while an average
// can do without most of its decimals.
int neededDecimals(double number) {
  constexpr int usualDecimals = 2;
  if (!std::isfinite(number) || std::trunc(number) == number) return 0;

  vm::Digits digits(number);
  digits.limit(vm::readableDigits);
  const int decimals = std::max(digits.count - digits.pointPosition, 0);
  return decimals <= mostDecimalsInFull ? decimals : usualDecimals;
}

// The table has one column for each value of each key.
NumberRanges rangesOf(const View& view, const Lists& lists) {
  const std::size_t firstColumn = lists.rows.size();
  NumberRanges ranges{.columns = std::vector<NumberRange>(view.vantile().table->columns.size())};
  std::vector<char> addsUp(ranges.columns.size());
  for (std::size_t column = firstColumn; column < addsUp.size(); column++) {
    const std::string_view function = totalFunctionOf(lists.values[(column - firstColumn) % lists.values.size()].text);
    addsUp[column] = function == "sum" || function == "count";
  }

  // The cells of a row are numbered from 1.
  for (long row = 0; row < view.rowCount(); row++) {
    const Cell* const cells = view.cells(row) + 1;
    for (std::size_t column = 0; column < ranges.columns.size(); column++) {
      const double number = cells[column].number();
      if (!isNull(number)) ranges.columns[column].add(number, addsUp[column]);
    }
  }

  for (std::size_t value = 0; value < lists.values.size(); value++) {
    NumberRange total;
    for (std::size_t column = firstColumn + value; column < ranges.columns.size(); column += lists.values.size())
      include(total, ranges.columns[column], addsUp[column]);
    include(ranges.totals, total, /*addsUp=*/false);
  }
  return ranges;
}

// Measuring evaluates expressions, during which the definition must not change.
auto measure(VnInstance& shown, const auto& function) {
  return callForeign(shown, [&] {
    const DefinitionInUse guard(shown);
    return function();
  });
}

// Widens the columns below a heading alike.
void widenColumns(GridTable& grid, const NeededWidth& needed, const Scale& scale) {
  const auto widthOf = [&](const VnObject& object) { return scale.toPixelsX(object.width.integer()); };
  const auto entry = std::ranges::find_if(
      grid.entries(), [&](const GridTable::Entry& candidate) { return std::ranges::count(candidate.members, needed.heading) > 0; });
  if (entry == grid.entries().end() || widthOf(*entry->column) <= 0) return;

  const int right = needed.heading->x.integer() + needed.heading->width.integer();
  const auto isBelow = [&](const GridTable::Entry& column) { return middleOfColumn(*column.column) < right; };
  const auto end = std::find_if_not(entry + 1, grid.entries().begin() + std::ptrdiff_t(grid.visibleCount()), isBelow);
  const auto first = std::size_t(entry - grid.entries().begin());
  const auto count = std::max(int(end - entry), 1);

  const int missing = needed.width - std::max(widthOf(*needed.heading), widthOf(*entry->column));
  for (int index = 0; index < count && missing > 0; index++) {
    const int share = missing * (index + 1) / count - missing * index / count;
    const std::size_t column = first + std::size_t(index);
    grid.resize(column, scale.toUnitsX(widthOf(*grid.entries()[column].column) + share));
  }
}

void widenColumns(VnInstance& shown, std::span<const NeededWidth> widths) {
  for (const NeededWidth& needed : widths) widenColumns(*gridTableOf(shown), needed, gridScaleOf(shown));
  markDefinitionChanged(shown);
}

// Raises the last header band until all lines of its headings fit.
void raiseHeader(VnInstance& shown, ShortDates dates) {
  VnBand& header = *shown.headers.back();
  const int height = gridScaleOf(shown).toUnitsY(measure(shown, [&] { return measureHeight(shown, dates); }));
  if (height <= header.height) return;

  shown.state.set(std::make_shared<RaisedHeader>(RaisedHeader{definedHeightOf(header, shown), height}));
  header.height = height;
  markDefinitionChanged(shown);
}

}  // namespace

void NumberRange::add(double number, bool hasSum) {
  // Finding the digits of a number takes time, and hardly any number has more decimals than those before it.
  const int neededForNumber = hasMoreDecimals(number, decimals) ? neededDecimals(number) : 0;
  include(*this, {std::min(number, 0.0), std::max(number, 0.0), false, neededForNumber}, hasSum);
}

HeadingMeasure::HeadingMeasure(WidthsFunction widths, WidthsForLongestDatesFunction widthsForLongestDates, HeightFunction height) {
  measureWidths = widths;
  measureWidthsForLongestDates = widthsForLongestDates;
  measureHeight = height;
}

void makeSpaceForHeadings(VnInstance& shown, const Lists& lists) {
  VnBand& header = *shown.headers.back();
  header.height = definedHeightOf(header, shown);
  forgetSpaceForHeadings(shown);

  if (std::ranges::none_of(header.objects, &VnObject::heightAutosize)) return;

  // A total of a group can be measured only while the group's rows are together.
  if (!shown.groups.empty()) callForeign(shown, [&] { sortRows(viewOf(shown)); });

  const NumberRanges numbers = rangesOf(viewOf(shown), lists);
  widenColumns(shown, measure(shown, [&] { return measureWidths(shown, numbers); }));
  raiseHeader(shown, ShortDates::ofUser);
}

void makeSpaceForLongestDates(VnInstance& shown) {
  const std::vector<NeededWidth> widths = measure(shown, [&] { return measureWidthsForLongestDates(shown); });
  if (widths.empty()) return;

  widenColumns(shown, widths);
  raiseHeader(shown, ShortDates::longest);
}

int definedHeightOf(const VnBand& band, const VnInstance& shown) {
  const RaisedHeader* const raised = shown.state.find<RaisedHeader>();
  const bool isRaised = raised && &band == shown.headers.back().get() && band.height == raised->height;
  return isRaised ? raised->definedHeight : band.height;
}

void forgetSpaceForHeadings(VnInstance& shown) { shown.state.set<RaisedHeader>(nullptr); }

}  // namespace vn::crosstab
