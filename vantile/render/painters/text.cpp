// The painters of columns, computed fields and static texts.

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/masks/maskedit.h"
#include "mbcs/mbcs.h"
#include "platform/draw/textlines.h"
#include "vantile/expr/attributes.h"
#include "vantile/render/border.h"
#include "vantile/render/celltext.h"
#include "vantile/render/displayedcontent.h"
#include "vantile/render/dividedtext.h"
#include "vantile/render/fittingtext.h"
#include "vantile/render/gridcolumns.h"
#include "vantile/render/paintbands.h"
#include "vantile/render/painters/common.h"
#include "vantile/render/painters/dropdown.h"
#include "vantile/render/painters/pictures.h"
#include "vantile/render/painters/readablepart.h"
#include "vantile/render/painters/textacrosssheets.h"
#include "vantile/render/usablemask.h"
#include "vantile/rows/query/query.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

// Returns the part of the cell in which the text stands. It keeps a small distance from the sides of a border, and a right-aligned text
// from the next line of a grid, as far as it has space to spare.
Rect textAreaIn(const PaintContext& context, const Appearance& appearance, std::string_view text, Rect rect, unsigned flags) {
  const bool isRight = flags & DT_RIGHT;
  const bool isBesideGridLine = isRight && isGrid(context.vantile);
  const int padding = textPaddingInside(appearance.border, isBesideGridLine, context.target.scale).right;
  if (padding == 0 || flags & DT_CENTER || appearance.font.logFont().escapement != 0) return rect;

  const Font& font = appearance.font;
  const int spare =
      surelyFits(text, font, rect.width() - 2 * padding) ? 2 * padding : rect.width() - font.calcRect(text, 0, flags & DT_NOPREFIX).cx;
  if (spare < 0 && flags & DT_WORDBREAK) {
    const Rect narrower{rect.left + padding, rect.top, rect.right - padding, rect.bottom};
    const Size size = font.calcRect(text, narrower.width(), flags);
    const bool fits = size.cx <= narrower.width() && size.cy == font.calcRect(text, rect.width(), flags).cy;
    return fits && fittingText(text, {font, narrower, flags}) == text ? narrower : rect;
  }

  // A text that fills its cell stands in the middle. In a grid only the line at the right is near.
  const int distance = std::clamp(isBesideGridLine ? spare : spare / 2, 0, padding);
  (isRight ? rect.right : rect.left) += isRight ? -distance : distance;
  return rect;
}

// On paper, which does not scroll, a text that is too long ends with a whole line.
Rect withoutPartOfLine(const PaintContext& context, const Font& font, Rect area, unsigned flags) {
  if (!isOnPaper(context) || flags & (DT_SINGLELINE | DT_NOCLIP)) return area;

  area.bottom = std::min(area.bottom, area.top + vm::readableLinesIn(font, area.height()) * font.getTextMetrics().height);
  return area;
}

// Paints what the page being painted shows of a text that can continue on the next.
void drawTextOnPage(PaintContext& context, const Appearance& appearance, std::string_view text, const Rect& area, Color color,
                    unsigned flags) {
  const int lineHeight = std::max(appearance.font.getTextMetrics().height, 1);
  const PagePosition& pages = context.deviceOrigin;
  const bool isTurned = appearance.font.logFont().escapement != 0;
  const bool isDivided = !isTurned && isDividedBetweenPages(area.height(), lineHeight, pages);
  if (!isOnPaper(context) || (area.top >= context.bandArea.top && !isDivided))
    return drawLabel(context, appearance, text, withoutPartOfLine(context, appearance.font, area, flags), color, flags);

  // The clip region has space for borders above the band, where the last line of the page before would leave specks.
  const Rect printed = context.dc.getClipBox();
  const std::vector<TextPart> parts =
      isDivided ? dividedText(area.top, area.bottom, lineHeight, pages) : std::vector<TextPart>{{area.top, area.bottom, area.top}};
  for (const TextPart& part : parts) {
    const Rect visible{printed.left, std::max(part.top, context.bandArea.top), printed.right, std::min(part.bottom, printed.bottom)};
    const bool showsOnlyEndOfFrame = part.top < visible.top && visible.height() < lineHeight / 2;
    if (visible.isRectEmpty() || showsOnlyEndOfFrame) continue;

    const auto savedDc = context.dc.saveDC();
    context.dc.intersectClipRect(visible);
    const Rect partArea{area.left, part.textTop, area.right, part.bottom};
    drawLabel(context, appearance, text, withoutPartOfLine(context, appearance.font, partArea, flags), color, flags);
  }
}

// Returns the space that a text has along its line. Rotated text may leave its field, but the edge of the band would cut it.
TextSpace textSpaceIn(const PaintContext& context, const Appearance& appearance, const Rect& rect, unsigned flags) {
  LogFont font = appearance.font.logFont();
  if (font.escapement == 0) return {appearance.font, rect, flags};

  // A slanted line needs a part of the height for itself. Digits have no descent.
  const double angle = rotationOf(appearance.font);
  const double heightOfLine = appearance.font.getTextMetrics().ascent * std::abs(std::cos(angle));
  const double available = std::max(context.bandBottom - rect.top - heightOfLine, 0.0);
  const double rise = std::max(std::abs(std::sin(angle)), 1.0 / Scale::maxPixels);
  const int length = int(std::min<double>(available / rise, Scale::maxPixels));
  font.escapement = 0;
  return {Font(font), {0, 0, length, rect.height()}, (flags & DT_NOPREFIX) | DT_SINGLELINE};
}

// Leaves out the characters at the end for which a single line has no space.
std::string_view withoutExcess(std::string_view text, const TextSpace& space) {
  while (!text.empty() && !fitsOnOneLine(space, text)) text = text.substr(0, mbcs::charStart(text, text.size() - 1));
  return text;
}

// Whether the field is too narrow for the text, or for one of its lines.
bool isTooWide(std::string_view text, const TextSpace& space) {
  const bool hasOneLine = !(space.flags & DT_WORDBREAK) && text.find_first_of("\r\n") == text.npos;
  if (hasOneLine) return !fitsOnOneLine(space, text);

  const int width = space.area.width();
  return space.font.calcRect(text, width, space.flags).cx > width + vm::readableExcess(space.font, text);
}

// A text that is too wide shows its beginning, which says more than its middle or its end.
unsigned withVisibleBeginning(unsigned flags, std::string_view text, const TextSpace& space) {
  const bool isAlignedElsewhere = flags & (DT_RIGHT | DT_CENTER) && !(flags & (DT_RTLREADING | DT_EDITCONTROL));
  return isAlignedElsewhere && isCutOff(space) && isTooWide(text, space) ? flags & ~(DT_RIGHT | DT_CENTER) : flags;
}

// Rotated text does not follow its rectangle, and therefore gets no background.
void fillTextBackground(PaintContext& context, const Appearance& appearance, const Rect& rect, const TextColors& colors) {
  if (colors.background && appearance.font.logFont().escapement <= 0) context.dc.fillRect(rect, *colors.background);
}

// Rotated text may leave the rectangle.
void drawTextIn(PaintContext& context, const Appearance& appearance, std::string_view text, const Rect& rect, Color color, unsigned flags) {
  flags = withVisibleBeginning(flags, text, {appearance.font, rect, flags});
  const TextSpace space = textSpaceIn(context, appearance, rect, flags);
  std::string fitting = fittingText(text, space);
  if (appearance.font.logFont().escapement != 0) {
    fitting.resize(withoutExcess(fitting, space).size());
    flags |= DT_NOCLIP;
  } else if (isOnPaper(context) && flags & DT_WORDBREAK && vm::isCutOff(space)) {
    fitting = vm::withDotsForMissingLines(fitting, space);
  }
  const Rect area = textAreaIn(context, appearance, fitting, rect, flags);
  drawTextOnPage(context, appearance, fitting, area, color, flags);
}

void drawTextWithBackground(PaintContext& context, const Appearance& appearance, std::string_view text, const Rect& rect,
                            const TextColors& colors, unsigned flags) {
  fillTextBackground(context, appearance, rect, colors);
  drawTextIn(context, appearance, text, rect, colors.text, flags);
}

// Paints a text that is wider than the paper, and its background. Returns false if it is not.
bool paintAcrossSheets(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  const std::optional<TextOnSheet> part = textOnSheet(context, object, appearance, rect);
  if (!part) return false;

  const TextColors colors = textColorsOf(context, object, appearance, displayText(object, context.evaluation).color);
  fillTextBackground(context, appearance, rect, colors);
  drawTextIn(context, appearance, part->text, part->space.area, colors.text, part->space.flags);
  return true;
}

// With "showdefinition" a column displays its name and a computed field its expression, left-aligned on a single line.
void drawDefinitionText(PaintContext& context, const VnObject& object, const Appearance& appearance, std::string_view text,
                        const Rect& rect) {
  const unsigned verticalAlignment = lineBreakFlags(context.target, object, appearance, rect) & DT_VCENTER;
  drawTextWithBackground(context, appearance, text, rect, textColorsOf(context, object, appearance),
                         DT_NOPREFIX | DT_LEFT | DT_SINGLELINE | verticalAlignment);
}

std::string_view definitionNameOf(const VnInstance& vantile, const VnColumnObject& column) {
  if (!column.name.empty()) return column.name;
  return vantile.table->columns[std::size_t(column.column.value) - 1].dbName;
}

// Whether a text that is too long is cut off at the edge instead of being wrapped.
bool scrollsHorizontally(const VnColumnObject& column, const VnEditStyle& style) {
  return !column.rightToLeft && !column.heightAutosize && hasSingleLine(style);
}

// A drop-down displays its arrow button only while the user can open it, unless its style says to display it always.
bool showsArrowButton(const PaintContext& context, const VnColumnObject& column, const VnEditStyle& style) {
  const DropDownOptions options = dropDownOptionsOf(style);
  if (!options.isDropDown) return false;
  if (options.useAsBorder) return true;

  const bool hasFocus = context.focusedCell == ObjectOnRow{&column, context.evaluation.row()};
  return hasFocus && column.tabSequence > 0 && evalInt(column.protect, context.evaluation) == 0;
}

bool showsSpinButtons(PaintContext& context, const VnColumnObject& column, const VnEditStyle& style) {
  const auto* mask = std::get_if<VnEditMask>(&style);
  return mask && mask->spin && !isOnPaper(context) && canUseMask(column, context.evaluation);
}

// Returns DT_NOCLIP if the text is only a little wider than its field, as one that fills the field on the screen can be on paper. It may
// then leave the field, but hardly cross a visible edge.
unsigned overflowFlag(PaintContext& context, std::string_view text, const Appearance& appearance, const Rect& rect, unsigned flags) {
  if (!isOnPaper(context) || cutsTextsOnPaper(context.vantile) || !(flags & DT_SINGLELINE)) return 0;
  if (surelyFits(text, appearance.font, rect.width())) return 0;

  const int excess = appearance.font.calcRect(text, 0, flags & (DT_SINGLELINE | DT_NOPREFIX)).cx - rect.width();
  const bool hasVisibleEdge = appearance.border != noBorder || isGrid(context.vantile);
  if (excess <= 0 || excess > appearance.font.getCharWidth()['0'] / (hasVisibleEdge ? 4 : 2)) return 0;

  // The edge of a sheet or a label would cut a digit: 8001 could read 3001.
  const Span printed = context.sides;
  const int excessAtLeft = flags & DT_RIGHT ? excess : flags & DT_CENTER ? (excess + 1) / 2 : 0;
  const int excessAtRight = flags & DT_RIGHT ? 0 : excess - excessAtLeft + (flags & DT_CENTER ? 1 : 0);
  return rect.left - excessAtLeft >= printed.left && rect.right + excessAtRight <= printed.right ? DT_NOCLIP : 0;
}

void paintColumnContent(PaintContext& context, const VnColumnObject& column, const Appearance& appearance, const Rect& rect) {
  const VnEditStyle& style = editStyleOf(context, column);
  if (std::holds_alternative<VnCheckBox>(style)) return paintCheckBox(context, column, appearance, rect);
  if (std::holds_alternative<VnRadioButtons>(style)) return paintRadioButtons(context, column, appearance, rect);
  if (showsArrowButton(context, column, style)) return paintDropDown(context, column, appearance, rect);
  if (context.vantile.showDefinition)
    return drawDefinitionText(context, column, appearance, definitionNameOf(context.vantile, column), rect);

  if (displaysNamedPicture(column, context.evaluation))
    return drawPicture(context, column, {.name = std::string(displayText(column, context.evaluation).text)}, rect);
  if (paintAcrossSheets(context, column, appearance, rect)) return;

  Rect textArea = rect;
  if (showsSpinButtons(context, column, style)) textArea.right -= spinButtonsWidth();
  const FormattedText whole = displayText(column, context.evaluation);
  unsigned flags = DT_NOPREFIX | lineBreakFlags(context.target, column, appearance, rect);
  if (scrollsHorizontally(column, style)) flags &= ~DT_WORDBREAK;

  // The words of a sort row differ at their beginnings, which a narrow column of numbers would cut.
  const int alignment = isSortRow(context.vantile, context.evaluation.row()) ? int(alignLeft) : appearance.alignment;
  flags |= column.rightToLeft ? DT_RIGHT | DT_RTLREADING : alignmentFlag(alignment);

  flags |= overflowFlag(context, whole.text, appearance, textArea, flags);
  const FormattedText value = fittingDisplayText(column, whole, textSpaceIn(context, appearance, textArea, flags), context.evaluation);
  flags |= wordSplittingFlags(value, {appearance.font, textArea, flags});
  const TextColors colors = textColorsOf(context, column, appearance, value.color);
  if (showsSpinButtons(context, column, style)) {
    if (colors.background) context.dc.fillRect(rect, *colors.background);
    drawSpinButtons(context.dc, rect);
  }
  drawTextWithBackground(context, appearance, value.text, textArea, colors, flags);
}

// Returns where a text stands that is drawn in `space`, without the blanks beside its first and last letters.
Span extentOf(std::string_view text, const TextSpace& space) {
  const DrawnText drawn(text, space.flags);
  std::optional<Span> extent;
  for (const TextLine& line : space.font.linesOf(drawn.text, space.area.width(), space.flags)) {
    const HorizontalExtent ink = space.font.getInkExtent(line.text);
    if (ink.left == ink.right) continue;

    const PlacedLine placed = placeLine(line, space.area.left, space.area.right, space.flags);
    const Span ofLine{placed.left + ink.left, placed.right - (line.width - ink.right)};
    extent = extent ? Span{std::min(extent->left, ofLine.left), std::max(extent->right, ofLine.right)} : ofLine;
  }
  return extent.value_or(Span{space.area.left, space.area.left});
}

// Returns the edges between which a static text has to end.
Span edgesOfTexts(const PaintContext& context, const VnObject& object) {
  Span edges = context.sides;
  if (!object.hideSnaked) edges.right = std::min(edges.right, context.nextNewspaperColumn);
  return edges;
}

// The next newspaper column begins without a gap.
Span spaceInside(Span edges, const PaintContext& context, const Font& font) {
  if (edges.right == context.nextNewspaperColumn) edges.right -= font.getCharWidth()['0'];
  return edges.intersect({context.bandArea.left, context.bandArea.right});
}

// A text that may leave its field moves inwards where one of the edges would cut it, such as that of the sheet or of the label. If it is
// wider than the space between them, it gets all of that, unless its field has most of it.
TextSpace spaceBetween(Span edges, const PaintContext& context, std::string_view text, TextSpace space) {
  const Span extent = extentOf(text, space);
  if (extent.left >= edges.left && extent.right <= edges.right) return space;

  const Span inside = spaceInside(edges, context, space.font);
  if (extent.width() <= inside.width()) {
    space.area = space.area.offsetRect(movedBetween(inside, extent).left - extent.left, 0);
    return space;
  }
  const Span field = inside.intersect({space.area.left, space.area.right});
  return cutBetween(field.width() >= mostOf(inside.width()) ? field : inside, space);
}

// Returns where a text stands of which `space` may cut off a part.
Span visibleExtentOf(std::string_view text, const TextSpace& space) {
  const Span extent = extentOf(text, space);
  return isCutOff(space) ? extent.intersect({space.area.left, space.area.right}) : extent;
}

// Returns the rectangle that the text and its field take up together. A text that is too high can leave its field above or below.
Rect withTextOutside(const Rect& field, std::string_view text, const TextSpace& space) {
  const Span extent = visibleExtentOf(text, space);
  const int excess = std::max(space.font.calcRect(text, space.area.width(), space.flags).cy - field.height(), 0);
  return {std::min(extent.left, field.left), field.top - excess, std::max(extent.right, field.right), field.bottom + excess};
}

void paintComputeContent(PaintContext& context, const VnCompute& compute, const Appearance& appearance, const Rect& rect) {
  if (context.vantile.showDefinition) return drawDefinitionText(context, compute, appearance, compute.expression->source, rect);

  if (displaysNamedPicture(compute, context.evaluation))
    return drawPicture(context, compute, {.name = std::string(displayText(compute, context.evaluation).text)}, rect);

  if (paintAcrossSheets(context, compute, appearance, rect)) return;

  const FormattedText whole = displayText(compute, context.evaluation);
  unsigned flags = DT_NOPREFIX | alignmentFlag(appearance.alignment) | lineBreakFlags(context.target, compute, appearance, rect);
  flags |= overflowFlag(context, whole.text, appearance, rect, flags);
  const FormattedText value = fittingDisplayText(compute, whole, textSpaceIn(context, appearance, rect, flags), context.evaluation);
  flags |= wordSplittingFlags(value, {appearance.font, rect, flags});
  drawTextWithBackground(context, appearance, value.text, rect, textColorsOf(context, compute, appearance, value.color), flags);
}

// The space of a static text, and how far down it can be read.
struct StaticTextSpace {
  TextSpace space;
  int bottom;
};

// A static text that may leave its field does so only as far as it can be read.
StaticTextSpace staticTextSpace(const PaintContext& context, const VnObject& object, std::string_view text, const TextSpace& field,
                                const TextColors& colors) {
  const bool mayLeaveField = field.flags & DT_NOCLIP && field.font.logFont().escapement == 0;
  if (!mayLeaveField) return {field, context.bandBottom};

  const Span edges = edgesOfTexts(context, object);
  const TextSpace moved = spaceBetween(edges, context, text, field);
  const Rect place = withTextOutside(field.area, text, moved);
  const OtherTexts otherTexts = moved.area == field.area ? OtherTexts::crossed : OtherTexts::avoided;
  const ReadablePart readable =
      readablePartOf(text, moved, field.area, colors, context.paintedAreas(place, context.strip.index), otherTexts);
  if (readable.isWhole()) return {moved, context.bandBottom};

  const int bottom = std::min(readable.bottom.value_or(context.bandBottom), context.bandBottom);
  if (!readable.left && !readable.right) return {moved, bottom};

  // A text of which hardly a word would be left stays as it is.
  constexpr int digitsOfShortWord = 4;
  const Span part{readable.left.value_or(place.left), readable.right.value_or(place.right)};
  if (part.width() < std::min(field.area.width(), digitsOfShortWord * field.font.getCharWidth()['0'])) return {moved, bottom};

  return {cutBetween(part.intersect(spaceInside(edges, context, field.font)), field), bottom};
}

}  // namespace

void paintColumn(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  paintColumnContent(context, static_cast<const VnColumnObject&>(object), appearance, rect);
  drawBorder(context.dc, context.target.scale, rect, appearance.border);
}

void paintCompute(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  const auto& compute = static_cast<const VnCompute&>(object);
  if (!compute.expression || !compute.expression->expression) return;

  paintComputeContent(context, compute, appearance, rect);
  drawBorder(context.dc, context.target.scale, rect, appearance.border);
}

void paintText(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  if (paintAcrossSheets(context, object, appearance, rect)) return drawBorder(context.dc, context.target.scale, rect, appearance.border);

  FormattedText value = displayText(object, context.evaluation);
  std::string text(value.text);
  unsigned flags = alignmentFlag(appearance.alignment) | lineBreakFlags(context.target, object, appearance, rect);
  if (mayOverflow(context.vantile, object, appearance, context.target.scale)) flags |= DT_NOCLIP;

  const TextColors colors = textColorsOf(context, object, appearance);
  value.text = text;
  auto [space, bottom] = staticTextSpace(context, object, text, {appearance.font, rect, flags}, colors);
  flags = space.flags | wordSplittingFlags(value, space);
  if (isOnPaper(context) || isUpperHeading(context.vantile, object)) {
    // The band can end above the field, or below a text that leaves its field.
    Rect visible = space.area;
    visible.bottom = flags & DT_NOCLIP ? bottom : std::min(visible.bottom, bottom);
    if (flags & DT_WORDBREAK) {
      // Further lines follow on the last one, which can then reach the edges of the sheet although no line of the text does.
      const Span inside = edgesOfTexts(context, object).intersect({visible.left, visible.right});
      visible.left = inside.left;
      visible.right = inside.right;
    }
    const bool isTurned = appearance.font.logFont().escapement != 0;
    std::string shown = isTurned ? text : vm::withDotsWhereCut(text, {appearance.font, visible, flags});
    if (shown != text) {
      space.area.left = visible.left;
      space.area.right = visible.right;
      text = std::move(shown);
    }
  }
  fillTextBackground(context, appearance, rect, colors);
  drawTextIn(context, appearance, text, space.area, colors.text, flags);
  drawBorder(context.dc, context.target.scale, rect, appearance.border);
}

}  // namespace vn
