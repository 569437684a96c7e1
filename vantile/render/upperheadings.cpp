#include "vantile/render/upperheadings.h"

#include <algorithm>
#include <memory>
#include <numeric>
#include <optional>
#include <span>
#include <string_view>

#include "hostapi/text.h"
#include "platform/draw/constants.h"
#include "vantile/crosstab/headers.h"
#include "vantile/crosstab/headingspace.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/lifetime.h"
#include "vantile/render/celltext.h"
#include "vantile/render/displayedcontent.h"
#include "vantile/render/fittingtext.h"
#include "vantile/render/gridcolumns.h"
#include "vantile/render/objectplacer.h"
#include "vantile/render/painters/common.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace platform;

namespace {

struct CachedHeadings {
  long definitionVersion = 0;
  Scale scale{};
  std::optional<std::vector<UpperHeading>> headings{};
};

std::vector<UpperHeading> measureHeadings(VnInstance& vantile, Target target) {
  // On an endless page the places of the columns do not depend on the headings.
  target.page.cx = 0;
  const GridTable& table = *gridTableOf(vantile);
  const std::span<const GridTable::Entry> columns = table.entries().first(table.visibleCount());
  const auto firstColumnFrom = [&](long x) {
    const auto isThere = [x](const GridTable::Entry& column) { return middleOfColumn(*column.column) >= x; };
    return std::size_t(std::ranges::find_if(columns, isThere) - columns.begin());
  };

  // The font of a heading can call a function of the host, which must not change the columns meanwhile.
  const DefinitionInUse guard(vantile);
  std::vector<UpperHeading> headings;
  Evaluation evaluation(vantile, viewOf(vantile));
  for (std::size_t position = 0; position + 1 < vantile.headers.size(); position++) {
    const VnBand& band = *vantile.headers[position];
    BandAppearances appearances(vantile, band, target);
    std::vector<std::size_t> begins{columns.size()};
    for (const auto& object : band.objects) begins.push_back(firstColumnFrom(object->x.integer()));
    std::ranges::sort(begins);
    for (const auto& object : band.objects) {
      const auto* const text = cast<VnText>(object.get());
      if (!text || !text->text || hasExpression(text->text)) continue;

      const long left = text->x.integer();
      const std::size_t begin = firstColumnFrom(left);
      const std::size_t widthEnd = firstColumnFrom(left + text->width.integer());
      std::size_t end = position > 0 ? std::min(begin + 1, widthEnd) : widthEnd;
      for (std::size_t column = end; column < widthEnd; column++) {
        if (haveOneUpperHeading(vantile, *columns[begin].column, *columns[column].column, band)) end = column + 1;
      }
      const std::size_t next = *std::ranges::lower_bound(begins, end);
      const Font& font = appearances.of(*text, evaluation).font;
      headings.push_back({.begin = begin,
                          .end = end,
                          .next = next,
                          .textWidth = font.calcRect(text->text->constant(), 0, DT_SINGLELINE).cx,
                          .longestWord = widthOfLongestWord(font, text->text->constant()),
                          .widthInLines = widthInFewLines(font, text->text->constant())});
    }
  }
  return headings;
}

// The columns of a heading on one sheet, in pixels from the left edge of the page.
struct HeadingPart {
  int left;
  int right;
  int sheetEnd;

  // A long word can take the free paper behind the last column of a sheet, but no space of other columns.
  int limit;
};

std::vector<HeadingPart> partsOnSheets(const VnInstance& vantile, const VnObject& heading, const Target& target) {
  const int end = heading.x.integer() + heading.width.integer();
  std::vector<HeadingPart> parts;
  for (const GridColumn& column : gridColumnsOf(vantile, target)) {
    const int x = middleOfColumn(*column.object);
    if (!column.takesUpSpace() || x < heading.x.integer()) continue;

    const int sheetEnd = ((target.start.x + column.left) / target.page.cx + 1) * target.page.cx - target.start.x;
    const bool continuesPart = !parts.empty() && column.left < parts.back().sheetEnd;
    if (x >= end) {
      if (continuesPart) parts.back().limit = parts.back().right;
    } else if (continuesPart) {
      parts.back().right = column.right();
    } else {
      parts.push_back({column.left, column.right(), sheetEnd, sheetEnd});
    }
  }
  return parts;
}

// A heading that would need more lines than this has only one, which ends with dots.
constexpr int mostLinesOnPaper = 12;

struct HeaderHeightsKey {
  long definitionVersion = 0;
  Scale scale{};
  int sheetWidth = 0;
  int left = 0;

  bool operator==(const HeaderHeightsKey&) const = default;
};

struct CachedHeaderHeights {
  HeaderHeightsKey key{};
  std::vector<int> heights{};
};

std::vector<int> definedHeaderHeights(const VnInstance& vantile, const Scale& scale) {
  std::vector<int> heights;
  for (const auto& header : vantile.headers) heights.push_back(bandHeight(*header, scale));
  return heights;
}

// Returns how much higher the last header band has to be on paper because a heading has a narrower column there than in the definition.
int heightForNarrowerColumns(const VnInstance& vantile, const Target& target, Evaluation& evaluation) {
  if (std::ranges::none_of(gridColumnsOf(vantile, target), [](const GridColumn& column) { return column.addedWidth < 0; })) return 0;

  const VnBand& band = *vantile.headers.back();
  BandObjects objects(vantile, band, target);
  const int needed = objects.placer.heightNeeded(evaluation, evaluation.row() + 1);

  // What a crosstab has added for the lines of its headings is no gap that must stay free below them.
  const int added = target.scale.toPixelsY(band.height - crosstab::definedHeightOf(band, vantile));
  return std::max(needed - added - bandHeight(band, target.scale), 0);
}

// Returns by how many pixels a header band would have to grow for each of its headings on each sheet, in ascending order.
std::vector<int> growthForEachHeading(const VnInstance& vantile, const VnBand& band, const Target& target, Evaluation& evaluation) {
  std::vector<int> growths{0};
  BandAppearances appearances(vantile, band, target);
  for (const auto& object : band.objects) {
    const auto* const text = cast<VnText>(object.get());
    if (!text || !text->text || hasExpression(text->text) || !text->visible.integer(1)) continue;

    const Appearance& appearance = appearances.of(*text, evaluation);
    for (const Rect& rect : upperHeadingOnSheets(vantile, *text, appearance, target, evaluation))
      growths.push_back(std::max(rect.bottom - appearance.rect.bottom, 0));
  }
  std::ranges::sort(growths);
  return growths;
}

// Whether an object only draws something behind others, as an opaque text without words also does.
bool isDrawing(const VnObject& object) {
  const auto* const text = cast<VnText>(&object);
  const bool isEmpty = text && !hasExpression(text->text) && (!text->text || vm::trimSurroundingBlanks(text->text->constant()).empty());
  return isDecoration(object) || (isEmpty && text->background.mode.integer(TRANSPARENT) != TRANSPARENT);
}

// Whether a bar or a rule stands behind the heading, which would not grow with it.
bool isOnDrawing(const VnInstance& vantile, const VnText& heading) {
  const auto isBehind = [](const auto& object) { return isDrawing(*object); };
  return std::ranges::any_of(heading.band->objects, isBehind) ||
         (vantile.background && std::ranges::any_of(vantile.background->objects, isBehind));
}

// Returns the heights with space for the lines of the headings. If these would take up too much of the paper, the highest headings get no
// space, and have one line.
std::vector<int> heightsForHeadings(VnInstance& vantile, const Target& target) {
  constexpr int partOfPaper = 4;
  int available = target.device.vertRes / partOfPaper;

  // The font of a heading can call a function of the host, which must not change the columns meanwhile.
  const DefinitionInUse guard(vantile);
  Evaluation evaluation(vantile, viewOf(vantile));
  std::vector<int> heights = definedHeaderHeights(vantile, target.scale);
  const int growthOfLast = std::min(heightForNarrowerColumns(vantile, target, evaluation), available);
  heights.back() += growthOfLast;
  available -= growthOfLast;

  std::vector<std::vector<int>> growths;
  for (std::size_t position = 0; position + 1 < heights.size(); position++)
    growths.push_back(growthForEachHeading(vantile, *vantile.headers[position], target, evaluation));

  const auto total = [&] {
    return std::accumulate(growths.begin(), growths.end(), 0, [](int sum, const std::vector<int>& ofBand) { return sum + ofBand.back(); });
  };
  while (total() > available)
    std::ranges::max_element(growths, {}, [](const std::vector<int>& ofBand) { return ofBand.back(); })->pop_back();

  for (std::size_t position = 0; position < growths.size(); position++) heights[position] += growths[position].back();
  return heights;
}

}  // namespace

const std::vector<UpperHeading>& upperHeadingsOf(const VnInstance& vantile, const Target& target) {
  // The cache is no part of the definition, and no caller can observe its creation.
  VnInstance& owner = const_cast<VnInstance&>(vantile);
  CachedHeadings& cached = owner.state.get<CachedHeadings>();
  const long version = definitionVersion(vantile);
  if (!cached.headings || cached.definitionVersion != version || cached.scale != target.scale)
    cached = {version, target.scale, measureHeadings(owner, target)};
  return *cached.headings;
}

bool haveOneUpperHeading(VnInstance& vantile, const VnObject& left, const VnObject& right, const VnBand& header) {
  const auto* const leftColumn = cast<VnColumnObject>(&left);
  const auto* const rightColumn = cast<VnColumnObject>(&right);
  const auto position = std::size_t(std::ranges::find(vantile.headers, &header, &std::unique_ptr<VnBand>::get) - vantile.headers.begin());
  if (position == 0 || !leftColumn || !rightColumn) {
    return std::ranges::any_of(header.objects, [&](const auto& object) {
      const long x = object->x.integer();
      return object->type == VnObjectType::text && x <= middleOfColumn(left) && middleOfColumn(right) < x + object->width.integer();
    });
  }

  const auto* const shape = primaryVantile(vantile).state.find<crosstab::TableShape>();
  return !shape || shape->standUnderOneHeader(leftColumn->column.value, rightColumn->column.value, position - 1);
}

std::vector<Rect> upperHeadingOnSheets(const VnInstance& vantile, const VnText& heading, const Appearance& appearance, const Target& target,
                                       Evaluation& evaluation) {
  const std::vector<HeadingPart> parts = partsOnSheets(vantile, heading, target);
  const std::string_view text = displayText(heading, evaluation).text;
  const int widthInLines = widthInFewLines(appearance.font, text);

  // A heading keeps its height on a bar or above a rule, and in a grid also if it stands once and lines would break its words.
  const bool breaksWords = widthOfLongestWord(appearance.font, text) > appearance.rect.width();
  const bool canGrow = !isOnDrawing(vantile, heading) && (parts.size() > 1 || vantile.processing == crosstabStyle || !breaksWords);

  std::vector<Rect> rects;
  Appearance onSheet = appearance;
  for (const HeadingPart& part : parts) {
    Rect rect = appearance.rect;
    if (parts.size() > 1) {
      rect.left = part.left;
      rect.right = std::max(part.right, std::min(part.left + widthInLines, part.limit));
    }
    rect.right = std::min(rect.right, part.sheetEnd);
    onSheet.rect = rect;
    if (canGrow && !vm::fitsOnOneLine({appearance.font, rect, DT_SINGLELINE}, text)) {
      const int height = heightOfContent(heading, onSheet, target, evaluation);
      if (height <= mostLinesOnPaper * lineSpacingOf(appearance.font)) rect.bottom = std::max(rect.bottom, rect.top + height);
    }
    rects.push_back(rect);
  }
  return rects;
}

std::vector<int> headerHeightsOf(const VnInstance& vantile, const Target& target) {
  const bool canGrow =
      target.hasSheets() && target.page.cx > 0 && vantile.headers.size() > 1 && gridTableOf(vantile) && !cutsTextsOnPaper(vantile);
  if (!canGrow) return definedHeaderHeights(vantile, target.scale);

  // The cache is no part of the definition, and no caller can observe its creation.
  VnInstance& owner = const_cast<VnInstance&>(vantile);
  const HeaderHeightsKey key{definitionVersion(vantile), target.scale, target.page.cx, target.start.x};
  CachedHeaderHeights& cached = owner.state.get<CachedHeaderHeights>();
  if (cached.heights.empty() || cached.key != key) {
    // An expression that asks for the page while the headings are measured gets the defined heights.
    cached = {key, definedHeaderHeights(vantile, target.scale)};
    cached = {key, heightsForHeadings(owner, target)};
  }
  return cached.heights;
}

int headersHeight(const VnInstance& vantile, const Target& target) {
  int height = 0;
  for (const int header : headerHeightsOf(vantile, target)) height = std::min(height + header + gapBelowHeader, Scale::maxPixels);
  return height;
}

}  // namespace vn
