// The painters of columns, computed fields and static texts.

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "hostapi/masks/maskedit.h"
#include "vantile/expr/attributes.h"
#include "vantile/render/appearance/border.h"
#include "vantile/render/appearance/dropdownrects.h"
#include "vantile/render/appearance/fittingtext.h"
#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/render/layout/dividedtext.h"
#include "vantile/render/layout/pageposition.h"
#include "vantile/render/painting/painters.h"
#include "vantile/render/painting/pictures.h"
#include "vantile/render/painting/textdrawing.h"
#include "vantile/render/texts/celltext.h"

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
  const auto surelyNeeded = std::ssize(text) * font.getTextMetrics().maxCharWidth;
  const int spare =
      surelyNeeded + 2 * padding <= rect.width() ? 2 * padding : rect.width() - font.calcRect(text, 0, flags & DT_NOPREFIX).cx;
  if (spare < 0 && flags & DT_WORDBREAK) {
    const Rect narrower{rect.left + padding, rect.top, rect.right - padding, rect.bottom};
    const Size size = font.calcRect(text, narrower.width(), flags);
    return size.cx <= narrower.width() && size.cy == font.calcRect(text, rect.width(), flags).cy ? narrower : rect;
  }

  // A text that fills its cell stands in the middle. In a grid only the line at the right is near.
  const int distance = std::clamp(isBesideGridLine ? spare : spare / 2, 0, padding);
  (isRight ? rect.right : rect.left) += isRight ? -distance : distance;
  return rect;
}

// Paints what the page being painted shows of a text that can continue on the next.
void drawTextOnPage(PaintContext& context, const Appearance& appearance, std::string_view text, const Rect& area, Color color,
                    unsigned flags) {
  const int lineHeight = std::max(appearance.font.getTextMetrics().height, 1);
  const PagePosition& pages = context.deviceOrigin;
  const bool isTurned = appearance.font.logFont().escapement != 0;
  const bool isDivided = isDividedBetweenPages(area.height(), lineHeight, pages);
  const bool beginsHere = area.top >= context.bandArea.top;
  if (!isOnPaper(context) || isTurned || (beginsHere && !isDivided)) return drawLabel(context, appearance, text, area, color, flags);

  // The clip region has space for borders above the band, where the last line of the page before would leave specks.
  const Rect printed = context.dc.getClipBox();
  const std::vector<TextPart> parts =
      isDivided ? dividedText(area.top, area.bottom, lineHeight, pages) : std::vector<TextPart>{{area.top, area.bottom, area.top}};
  for (const TextPart& part : parts) {
    const Rect visible{printed.left, std::max(part.top, context.bandArea.top), printed.right, std::min(part.bottom, printed.bottom)};
    if (visible.isRectEmpty()) continue;

    const auto savedDc = context.dc.saveDC();
    context.dc.intersectClipRect(visible);
    drawLabel(context, appearance, text, {area.left, part.textTop, area.right, part.bottom}, color, flags);
  }
}

// Rotated text does not follow its rectangle. It therefore gets no background, and may leave the rectangle.
void drawTextWithBackground(PaintContext& context, const Appearance& appearance, std::string_view text, const Rect& rect,
                            const TextColors& colors, unsigned flags) {
  const int escapement = appearance.font.logFont().escapement;
  if (colors.background && escapement <= 0) context.dc.fillRect(rect, *colors.background);
  if (escapement != 0) flags |= DT_NOCLIP;
  drawTextOnPage(context, appearance, text, textAreaIn(context, appearance, text, textRectOf(context, rect), flags), colors.text, flags);
}

// With "showdefinition" a column displays its name and a computed field its expression, left-aligned on a single line.
void drawDefinitionText(PaintContext& context, const VnObject& object, const Appearance& appearance, std::string_view text,
                        const Rect& rect) {
  const unsigned verticalAlignment = lineBreakFlags(context, object, appearance, rect) & DT_VCENTER;
  drawTextWithBackground(context, appearance, text, rect, textColorsOf(context, object, appearance),
                         DT_NOPREFIX | DT_LEFT | DT_SINGLELINE | verticalAlignment);
}

std::string_view definitionNameOf(const VnInstance& vantile, const VnColumnObject& column) {
  if (!column.name.empty()) return column.name;
  return vantile.table->columns[std::size_t(column.column.value) - 1].dbName;
}

// Whether a text that is too long is cut off at the edge instead of being wrapped.
bool scrollsHorizontally(const VnColumnObject& column, const VnEditStyle& style) {
  if (column.rightToLeft || column.heightAutosize) return false;
  const auto* edit = std::get_if<VnEdit>(&style);
  return edit ? edit->autoHScroll : dropDownOptionsOf(style).autoHScroll;
}

// A drop-down displays its arrow button only while the user can open it, unless its style says to display it always.
bool showsArrowButton(const PaintContext& context, const VnColumnObject& column, const VnEditStyle& style) {
  const DropDownOptions options = dropDownOptionsOf(style);
  if (!options.isDropDown) return false;
  if (options.useAsBorder) return true;

  const bool hasFocus = context.focusedCell == ObjectOnRow{&column, context.evaluation.row()};
  return hasFocus && column.tabSequence > 0 && evalInt(column.protect, context.evaluation) == 0;
}

// The cell that the user is in has space for a line of text, also while it grows and is empty.
Rect spaceOfDropDown(const PaintContext& context, const VnColumnObject& column, const Appearance& appearance, Rect rect) {
  const bool hasFocus = context.focusedCell == ObjectOnRow{&column, context.evaluation.row()};
  if (hasFocus && column.heightAutosize) rect.bottom = std::max(rect.bottom, rect.top + appearance.font.getTextMetrics().height);
  return rect;
}

bool showsSpinButtons(const PaintContext& context, const VnEditStyle& style) {
  const auto* mask = std::get_if<VnEditMask>(&style);
  return mask && mask->spin && !isOnPaper(context);
}

void paintColumnContent(PaintContext& context, const VnColumnObject& column, const Appearance& appearance, const Rect& rect) {
  const VnEditStyle& style = editStyleOf(context, column);
  if (std::holds_alternative<VnCheckBox>(style)) return paintCheckBox(context, column, appearance, rect);
  if (std::holds_alternative<VnRadioButtons>(style)) return paintRadioButtons(context, column, appearance, rect);
  if (showsArrowButton(context, column, style))
    return paintDropDown(context, column, appearance, spaceOfDropDown(context, column, appearance, rect));
  if (context.vantile.showDefinition)
    return drawDefinitionText(context, column, appearance, definitionNameOf(context.vantile, column), rect);

  if (column.bitmapName && &style == &column.style) {
    return drawPicture(context, column, {.name = std::string(displayText(column, context.evaluation).text)}, rect);
  }

  Rect textArea = rect;
  if (showsSpinButtons(context, style)) textArea.right -= spinButtonsWidth();
  unsigned flags = DT_NOPREFIX | lineBreakFlags(context, column, appearance, rect);
  if (scrollsHorizontally(column, style)) flags &= ~DT_WORDBREAK;
  flags |= column.rightToLeft ? DT_RIGHT | DT_RTLREADING : alignmentFlag(appearance.alignment);

  TextSpace space{appearance.font, textRectOf(context, textArea), flags};
  const FormattedText value = fittingDisplayText(column, space, context.evaluation);
  const TextColors colors = textColorsOf(context, column, appearance, value.color);
  if (showsSpinButtons(context, style)) {
    if (colors.background) context.dc.fillRect(rect, *colors.background);
    drawSpinButtons(context.dc, rect);
  }
  drawTextWithBackground(context, appearance, value.text, textArea, colors, space.flags);
}

void paintComputeContent(PaintContext& context, const VnCompute& compute, const Appearance& appearance, const Rect& rect) {
  if (context.vantile.showDefinition) return drawDefinitionText(context, compute, appearance, compute.expression->source, rect);

  const bool namesPicture = compute.expression->expression->type() == ResultType::bitmap;
  if (namesPicture) return drawPicture(context, compute, {.name = std::string(displayText(compute, context.evaluation).text)}, rect);

  const unsigned flags = DT_NOPREFIX | alignmentFlag(appearance.alignment) | lineBreakFlags(context, compute, appearance, rect);
  TextSpace space{appearance.font, textRectOf(context, rect), flags};
  const FormattedText value = fittingDisplayText(compute, space, context.evaluation);
  drawTextWithBackground(context, appearance, value.text, rect, textColorsOf(context, compute, appearance, value.color), space.flags);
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
  // A text can be slightly wider on paper than on the screen. It may overflow its rectangle unless that edge is visible.
  const bool mayOverflow =
      isOnPaper(context) && appearance.border == noBorder && !isGrid(context.vantile) && !context.vantile.print.clipText;
  const FormattedText value = displayText(object, context.evaluation);
  const unsigned flags =
      alignmentFlag(appearance.alignment) | lineBreakFlags(context, object, appearance, rect) | (mayOverflow ? DT_NOCLIP : 0);
  drawTextWithBackground(context, appearance, value.text, rect, textColorsOf(context, object, appearance), flags);
  drawBorder(context.dc, context.target.scale, rect, appearance.border);
}

}  // namespace vn
