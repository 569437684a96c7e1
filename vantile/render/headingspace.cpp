// Measures the headings of crosstabs and the values below them.
#include "vantile/crosstab/headingspace.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/expr/attributes.h"
#include "vantile/expr/formatting.h"
#include "vantile/record/columns.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/celltext.h"
#include "vantile/render/fittingtext.h"
#include "vantile/render/objectplacer.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/objectstatements.h"

namespace vn {

namespace {

// A text does not touch the next column.
constexpr int spareWidth = 6;

// Numbers beside each other need more space than texts, which are less alike.
constexpr int spaceBetweenNumbers = 10;

// A column does not grow further for longer texts.
constexpr int mostForTexts = 280;

// A heading in an upper band is cut only if it would take up most of the paper.
constexpr int mostForUpperHeadings = 560;

Target screenTarget(const VnInstance& shown) {
  return {.mode = Target::screen, .device = platform::screenDevice(), .scale = gridScaleOf(shown)};
}

// Returns a target for measuring texts as a printer with this resolution draws them. There the letters of a small font can be wider than
// on the screen, which rounds them to whole pixels.
Target paperWithResolution(int dpi, const VnInstance& shown) {
  Target paper = screenTarget(shown);
  paper.mode = Target::paper;
  paper.scale.deviceDpiX = paper.scale.deviceDpiY = dpi;
  paper.scale.printing = true;
  return paper;
}

// Returns a number of about the same size whose last decimal is no zero, because the longest number need not be the greatest.
double withDecimals(double number, int decimals) {
  const double factor = std::pow(10, decimals);
  const double scaled = std::trunc(number * factor);
  return decimals > 0 && std::fmod(scaled, 10) == 0 ? (scaled + std::copysign(1, number)) / factor : number;
}

vm::DigitLimit limitFor(const crosstab::NumberRange& numbers) {
  return {.significant = vm::readableDigits.significant, .decimals = numbers.decimals};
}

// Returns the type of the values that the object displays, or VnValueType::none if it displays none. Codes are displayed as texts.
VnValueType displayedTypeOf(const VnInstance& shown, const VnObject& object) {
  if (const auto* const column = cast<VnColumnObject>(&object))
    return showsCodes(column->style) ? VnValueType::character : shown.table->columns[std::size_t(column->column.value) - 1].type.type;

  const auto* const compute = cast<VnCompute>(&object);
  return compute ? computedValueType(shown, compute->expression) : VnValueType::none;
}

// Returns whether the rows can have different fonts, such as a bold one for large amounts.
bool hasVaryingFont(const VnObject& object) {
  const VnFont& font = static_cast<const VnTextual&>(object).font;
  const VnAttr properties[] = {font.face, font.height, font.italic, font.weight, font.width};
  return std::ranges::any_of(properties, hasExpression);
}

void useShortDates(Evaluation& evaluation, crosstab::ShortDates dates) {
  // In most fonts a dash is wider than the points and slashes of other countries.
  if (dates == crosstab::ShortDates::longest) useShortDateMask(evaluation, "dd-mm-yyyy");
}

// Measures headings and values, each in its own font and format.
class WidthMeter {
 public:
  explicit WidthMeter(VnInstance& shown, crosstab::ShortDates dates = crosstab::ShortDates::ofUser)
      : shown_(shown), evaluation_(shown, viewOf(shown)), screen_{screenTarget(shown)}, paper_{paperWithResolution(paperDpi, shown)} {
    useShortDates(evaluation_, dates);
  }

  // The text is valid until the next call of any function.
  std::string_view textOfHeading(const VnObject& heading);

  int widthOfHeading(const VnObject& heading);
  int widthOfUpperHeading(const VnObject& heading);

  // `numbers` are those that the object displays.
  int widthOfValues(const VnObject& object, const crosstab::NumberRange& numbers);

  // Returns the numbers that a field displays, and their sum too if `hasSum` is set.
  crosstab::NumberRange numbersOf(const VnCompute& field, bool hasSum);

 private:
  static constexpr int paperDpi = 600;

  struct Surface {
    Target target;
    std::map<const VnBand*, BandAppearances> appearances{};
  };

  // Returns the font on the evaluation's row.
  platform::Font fontOf(const VnObject& object, Surface& surface);

  // Returns the width in pixels of the screen that a text needs to be whole there, with `spare` pixels beside it, and on paper. `measure`
  // returns its width in a font.
  template <class Measure>
  int neededWidth(const VnObject& object, int spare, const Measure& measure);

  int widthOfNumbers(const VnObject& object, const crosstab::NumberRange& numbers);
  int widthOfEachValue(const VnObject& object, vm::DigitLimit limit);

  // The fields of the summary appear once.
  long rowsWith(const VnObject& object) const { return object.band->kind == VnBand::summary ? 1 : evaluation_.rows().rowCount(); }

  VnInstance& shown_;
  Evaluation evaluation_;
  Surface screen_;
  Surface paper_;
};

platform::Font WidthMeter::fontOf(const VnObject& object, Surface& surface) {
  BandAppearances& appearances = surface.appearances.try_emplace(object.band, shown_, *object.band, surface.target).first->second;
  return appearances.of(object, evaluation_).font;
}

template <class Measure>
int WidthMeter::neededWidth(const VnObject& object, int spare, const Measure& measure) {
  const int onPaper = measure(fontOf(object, paper_)) * paper_.target.scale.screenDpiX / paperDpi + 1;
  return std::max(measure(fontOf(object, screen_)) + spare, onPaper);
}

std::string_view WidthMeter::textOfHeading(const VnObject& heading) {
  evaluation_.moveTo(0);
  return displayText(heading, evaluation_).text;
}

int WidthMeter::widthOfHeading(const VnObject& heading) {
  const std::string_view text = textOfHeading(heading);
  return neededWidth(heading, spareWidth, [&](const platform::Font& font) { return widthInFewLines(font, text); });
}

int WidthMeter::widthOfUpperHeading(const VnObject& heading) {
  const std::string_view text = textOfHeading(heading);
  const int width = neededWidth(heading, spareWidth, [&](const platform::Font& font) { return font.getTextExtent(text).cx; });
  return std::min(width, mostForUpperHeadings);
}

int WidthMeter::widthOfValues(const VnObject& object, const crosstab::NumberRange& numbers) {
  const VnValueType type = displayedTypeOf(shown_, object);
  if (type == VnValueType::none || object.band->kind == VnBand::header) return 0;

  const bool isNumber = isNumericType(type);
  const auto* const column = cast<VnColumnObject>(&object);
  const bool isBrokenIntoLines = !isNumber && object.heightAutosize && !(column && hasSingleLine(column->style));
  if (isBrokenIntoLines || (isNumber && numbers.isEmpty)) return 0;
  return isNumber && !hasVaryingFont(object) ? widthOfNumbers(object, numbers) : widthOfEachValue(object, limitFor(numbers));
}

// There can be many numbers, but only the least and the greatest need a text.
int WidthMeter::widthOfNumbers(const VnObject& object, const crosstab::NumberRange& numbers) {
  evaluation_.moveTo(0);
  const bool isZero = numbers.least == 0 && numbers.greatest == 0;

  int width = 0;
  for (const double number : {numbers.least, numbers.greatest}) {
    if (number == 0 && !isZero) continue;
    const std::string text = itemText(object, withDecimals(number, numbers.decimals), evaluation_, limitFor(numbers));
    const auto measure = [&](const platform::Font& font) { return font.getTextExtent(text).cx; };
    width = std::max(width, neededWidth(object, spaceBetweenNumbers, measure));
  }
  return width;
}

int WidthMeter::widthOfEachValue(const VnObject& object, vm::DigitLimit limit) {
  int width = 0;
  for (long row = 0; row < rowsWith(object); row++) {
    evaluation_.moveTo(row);
    const FormattedText value = displayText(object, evaluation_, limit);
    const bool isText = value.kind == FormattedText::Kind::text;
    const int needed = neededWidth(object, isText ? spareWidth : spaceBetweenNumbers,
                                   [&](const platform::Font& font) { return font.getTextExtent(value.text).cx; });
    width = std::max(width, isText ? std::min(needed, mostForTexts) : needed);
  }
  return width;
}

crosstab::NumberRange WidthMeter::numbersOf(const VnCompute& field, bool hasSum) {
  crosstab::NumberRange numbers;
  for (long row = 0; row < rowsWith(field); row++) {
    evaluation_.moveTo(row);
    const double number = field.expression->expression->number(evaluation_);
    if (!isNull(number)) numbers.add(number, hasSum);
  }
  return numbers;
}

// Returns the field if it displays numbers, or else null.
const VnCompute* numberField(const VnObject& object) {
  const auto* const field = cast<VnCompute>(&object);
  const Expression* const expression = field && field->expression ? field->expression->expression.get() : nullptr;
  return expression && expression->type() == ResultType::number ? field : nullptr;
}

// Returns whether the object is a total such as sum(amount for group 1).
bool isAggregateField(const VnObject* object) {
  const VnCompute* const field = numberField(*object);
  return field && field->expression->expression->aggregate;
}

bool isSumField(const VnObject* object) {
  return isAggregateField(object) && cast<VnCompute>(object)->expression->expression->code() == OpCode::sum;
}

// Returns the numbers that a grid column displays on its rows, and their totals.
crosstab::NumberRange numbersOfColumn(const GridTable::Entry& entry, const crosstab::NumberRanges& numbers, WidthMeter& meter) {
  if (const auto* const stored = cast<VnColumnObject>(entry.column)) return numbers.columns[std::size_t(stored->column.value) - 1];

  const VnCompute* const field = numberField(*entry.column);
  if (!field) return {};

  const bool isTotalOfRow = field->expression->expression->kind() == NodeKind::crosstabFunction;
  return isTotalOfRow ? numbers.totals : meter.numbersOf(*field, std::ranges::any_of(entry.members, isSumField));
}

// Returns whether an object of the last header band is a heading whose column grows with it.
bool isGrowingHeading(const VnObject& object) { return object.type == VnObjectType::text && object.heightAutosize; }

std::vector<crosstab::NeededWidth> measureWidths(VnInstance& shown, const crosstab::NumberRanges& numbers) {
  WidthMeter meter(shown);
  std::vector<crosstab::NeededWidth> widths;
  for (const GridTable::Entry& entry : gridTableOf(shown)->entries()) {
    const auto isGrowing = [&](const VnObject* member) { return member->band == shown.headers.back().get() && isGrowingHeading(*member); };
    const auto heading = std::ranges::find_if(entry.members, isGrowing);
    if (heading == entry.members.end()) continue;

    // The totals of a column lie in the range of its numbers, unless they are computed in another way.
    const crosstab::NumberRange ofColumn = numbersOfColumn(entry, numbers, meter);
    int width = 0;
    for (const VnObject* const member : entry.members) {
      const VnCompute* const field = member == entry.column || isAggregateField(member) ? nullptr : numberField(*member);
      width =
          std::max(width, isGrowing(member) ? meter.widthOfHeading(*member)
                                            : meter.widthOfValues(*member, field ? meter.numbersOf(*field, /*hasSum=*/false) : ofColumn));
    }
    widths.push_back({*heading, width});
  }

  for (const auto& header : shown.headers) {
    if (header == shown.headers.back()) break;
    for (const auto& heading : header->objects)
      if (heading->type == VnObjectType::text) widths.push_back({heading.get(), meter.widthOfUpperHeading(*heading)});
  }
  return widths;
}

std::vector<crosstab::NeededWidth> measureWidthsForLongestDates(VnInstance& shown) {
  WidthMeter ofUser(shown);
  WidthMeter longest(shown, crosstab::ShortDates::longest);
  std::vector<crosstab::NeededWidth> widths;
  const auto hasDate = [&](const VnObject& heading) { return ofUser.textOfHeading(heading) != longest.textOfHeading(heading); };
  for (const auto& heading : shown.headers.back()->objects)
    if (isGrowingHeading(*heading) && hasDate(*heading)) widths.push_back({heading.get(), longest.widthOfHeading(*heading)});

  for (const auto& header : std::span(shown.headers).first(shown.headers.size() - 1)) {
    for (const auto& heading : header->objects)
      if (heading->type == VnObjectType::text && hasDate(*heading))
        widths.push_back({heading.get(), longest.widthOfUpperHeading(*heading)});
  }
  return widths;
}

int measureHeight(VnInstance& shown, crosstab::ShortDates dates) {
  const Target target = screenTarget(shown);
  BandObjects band(shown, *shown.headers.back(), target);
  Evaluation evaluation(shown, viewOf(shown));
  useShortDates(evaluation, dates);
  return band.placer.heightNeeded(evaluation, evaluation.row() + 1);
}

const crosstab::HeadingMeasure measure(measureWidths, measureWidthsForLongestDates, measureHeight);

}  // namespace

}  // namespace vn
