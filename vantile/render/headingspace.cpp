// Measures the headings of crosstabs and the numbers below them.
#include "vantile/crosstab/headingspace.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/record/gridtable.h"
#include "vantile/render/celltext.h"
#include "vantile/render/objectplacer.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

// A longer heading gets a wider column instead of more lines.
constexpr int usualLines = 4;

// On paper, letters can be a little wider than on the screen.
constexpr int spareWidth = 6;

// Numbers beside each other need more space than headings, which are less alike.
constexpr int spaceBetweenNumbers = 10;

int widthNeededBy(std::string_view text, const platform::Font& font) {
  const int longestWord = font.calcRect(text, 1, platform::DT_WORDBREAK).cx;
  return std::max(longestWord, font.calcRect(text, 0, platform::DT_LEFT).cx / usualLines) + spareWidth;
}

Target screenTarget(const VnInstance& shown) {
  return {.mode = Target::screen, .device = platform::screenDevice(), .scale = gridScaleOf(shown)};
}

// Returns a number of about the same size whose last decimal is no zero, because the longest number need not be the greatest.
double withDecimals(double number, int decimals) {
  const double factor = std::pow(10, decimals);
  const double scaled = std::trunc(number * factor);
  return decimals > 0 && std::fmod(scaled, 10) == 0 ? (scaled + std::copysign(1, number)) / factor : number;
}

int widthNeededBy(const crosstab::NumberRange& range, const VnColumnObject& column, const platform::Font& font, Evaluation& evaluation) {
  const bool isZero = !range.isEmpty && range.least == 0 && range.greatest == 0;
  int width = 0;
  for (const double number : {range.least, range.greatest}) {
    if (number == 0 && !isZero) continue;

    const vm::DigitLimit limit{.significant = vm::readableDigits.significant, .decimals = range.decimals};
    const std::string text = itemText(column, withDecimals(number, range.decimals), evaluation, limit);
    width = std::max(width, font.getTextExtent(text).cx + spaceBetweenNumbers);
  }
  return width;
}

// Returns whether an object beside the values shows a text that is not broken into lines.
bool showsLine(const VnInstance& shown, const VnObject& object) {
  if (object.heightAutosize || object.band->kind == VnBand::header) return false;
  if (const auto* const compute = cast<VnCompute>(&object)) {
    const bool isCompiled = compute->expression && compute->expression->expression;
    return isCompiled && compute->expression->expression->type() == ResultType::text;
  }

  const auto* const column = cast<VnColumnObject>(&object);
  return column && shown.table->columns[std::size_t(column->column.value) - 1].type.type == VnValueType::character;
}

// A column does not grow further for longer texts.
constexpr int mostForTexts = 280;

// Measures the texts of a column, which are those of a row expression and of its totals.
int widthOfTexts(const VnInstance& shown, const GridTable::Entry& column, const platform::Font& font, Evaluation& evaluation) {
  if (column.column->type != VnObjectType::column || !showsLine(shown, *column.column)) return 0;

  int width = 0;
  for (const VnObject* const member : column.members) {
    if (!showsLine(shown, *member)) continue;

    const long rowCount = member->band->kind == VnBand::summary ? 1 : evaluation.rows().rowCount();
    for (long row = 0; row < rowCount && width < mostForTexts; row++) {
      evaluation.moveTo(row);
      width = std::max(width, font.getTextExtent(displayText(*member, evaluation).text).cx + spareWidth);
    }
  }
  return std::min(width, mostForTexts);
}

// Returns the numbers that a column shows, as far as the crosstab has computed them.
crosstab::NumberRange rangeOf(const VnObject& column, const crosstab::NumberRanges& numbers) {
  if (const auto* const stored = cast<VnColumnObject>(&column)) return numbers.columns[std::size_t(stored->column.value) - 1];

  const auto* const compute = cast<VnCompute>(&column);
  return compute && compute->expression && compute->expression->source.starts_with("crosstab") ? numbers.totals : crosstab::NumberRange();
}

// A heading in an upper band has one line, and is cut only if it would take up most of the paper.
void measureUpperHeadings(VnInstance& shown, Evaluation& evaluation, std::vector<crosstab::NeededWidth>& widths) {
  constexpr int mostForHeadings = 560;
  for (const auto& header : shown.headers) {
    if (header == shown.headers.back()) return;

    BandAppearances appearances(shown, *header, screenTarget(shown));
    for (const auto& heading : header->objects) {
      if (heading->type != VnObjectType::text) continue;
      const int width = appearances.of(*heading, evaluation).font.getTextExtent(displayText(*heading, evaluation).text).cx + spareWidth;
      widths.push_back({heading.get(), std::min(width, mostForHeadings)});
    }
  }
}

// Totals are as bold as headings, and have the format of the columns before them.
std::vector<crosstab::NeededWidth> measureWidths(VnInstance& shown, const crosstab::NumberRanges& numbers) {
  const VnBand& header = *shown.headers.back();
  BandAppearances appearances(shown, header, screenTarget(shown));
  Evaluation evaluation(shown, viewOf(shown));

  std::vector<crosstab::NeededWidth> widths;
  const VnColumnObject* lastColumn = nullptr;
  for (const GridTable::Entry& entry : gridTableOf(shown)->entries()) {
    if (const auto* const column = cast<VnColumnObject>(entry.column)) lastColumn = column;

    for (const VnObject* const heading : entry.members) {
      if (heading->band != &header || heading->type != VnObjectType::text || !heading->heightAutosize) continue;

      const platform::Font& font = appearances.of(*heading, evaluation).font;
      const int headingWidth = widthNeededBy(displayText(*heading, evaluation).text, font);
      const int numberWidth = lastColumn ? widthNeededBy(rangeOf(*entry.column, numbers), *lastColumn, font, evaluation) : 0;
      widths.push_back({heading, std::max({headingWidth, numberWidth, widthOfTexts(shown, entry, font, evaluation)})});
    }
  }
  measureUpperHeadings(shown, evaluation, widths);
  return widths;
}

int measureHeight(VnInstance& shown) {
  const Target target = screenTarget(shown);
  BandObjects band(shown, *shown.headers.back(), target);
  Evaluation evaluation(shown, viewOf(shown));
  return band.placer.heightNeeded(evaluation, evaluation.row() + 1);
}

const crosstab::HeadingMeasure measure(measureWidths, measureHeight);

}  // namespace

}  // namespace vn
