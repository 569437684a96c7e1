// Columns, computed fields and texts.
#include "hostapi/masks/maskedit.h"
#include "platform/window/messages.h"
#include "platform/window/window.h"
#include "vantile/expr/attributes.h"
#include "vantile/render/border.h"
#include "vantile/render/celltext.h"
#include "vantile/render/painters/common.h"
#include "vantile/render/painters/dropdown.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

unsigned alignmentFlags(int alignment) {
  constexpr unsigned flags[] = {DT_LEFT, DT_RIGHT, DT_CENTER, DT_JUSTIFY};
  return alignment >= 0 && alignment < 4 ? flags[alignment] : DT_LEFT;
}

void drawCell(PaintContext& painting, const Appearance& look, std::string_view text, const Rect& place, const TextColors& ink,
              unsigned flags) {
  if (ink.background && look.font.logFont().escapement <= 0) painting.dc.fillRect(place, *ink.background);
  drawLabel(painting, look, text, place, ink.text, flags);
}

bool scrollsAcross(const VnEditStyle& style) {  // what does not fit goes on behind the edge, not on the next line
  if (const auto* edit = std::get_if<VnEdit>(&style)) return edit->autoHScroll;
  if (const auto* list = std::get_if<VnDropDownList>(&style)) return list->autoHScroll;
  const auto* vantile = std::get_if<VnDropDownVantile>(&style);
  return vantile && vantile->autoHScroll;
}

bool showsArrow(const PaintContext& painting, const VnColumnObject& column) {
  const auto* list = std::get_if<VnDropDownList>(&column.style);
  const auto* vantile = std::get_if<VnDropDownVantile>(&column.style);
  if (!list && !vantile) return false;
  if (list ? list->useAsBorder : vantile->useAsBorder) return true;
  const bool hasFocus = painting.focusedCell == ObjectOnRow{&column, painting.evaluation.row() - column.rowInDetail + 1};
  return hasFocus && column.tabSequence > 0 && evalInt(column.protect, painting.evaluation) == 0;
}

Rect besideSpinner(PaintContext& painting, const VnColumnObject& column, const Rect& place, const TextColors& ink) {
  const auto* mask = std::get_if<VnEditMask>(&column.style);
  if (!mask || !mask->spin || isOnPaper(painting)) return place;
  if (ink.background) painting.dc.fillRect(place, *ink.background);
  drawSpinButtons(painting.dc, place);
  return {place.left, place.top, place.right - spinButtonsWidth(), place.bottom};
}

void paintValue(PaintContext& painting, const VnColumnObject& column, const Appearance& look, const Rect& place) {
  const VnObject& object = column;
  if (std::holds_alternative<VnCheckBox>(column.style)) return paintCheckBox(painting, object, look, place);
  if (std::holds_alternative<VnRadioButtons>(column.style)) return paintRadioButtons(painting, object, look, place);
  if (showsArrow(painting, column)) return paintDropDown(painting, object, look, place);

  const FormattedText shown = displayText(object, painting.evaluation);
  if (column.bitmapName) return paintPicture(painting, object, shown.text, place);
  unsigned flags = DT_NOPREFIX | lineBreakFlags(painting, look, place);
  if (scrollsAcross(column.style) && !column.rightToLeft && !column.heightAutosize) flags &= ~DT_WORDBREAK;
  flags |= column.rightToLeft ? DT_RIGHT | DT_RTLREADING : alignmentFlags(look.alignment);
  const TextColors ink = textColorsOf(painting, object, look, shown.color);
  drawCell(painting, look, shown.text, besideSpinner(painting, column, place, ink), ink, flags);
}

}  // namespace

void paintColumn(PaintContext& painting, const VnObject& object, const Appearance& look, const Rect& place) {
  paintValue(painting, static_cast<const VnColumnObject&>(object), look, place);
  drawBorder(painting.dc, painting.target.scale, place, look.border);
}

void paintCompute(PaintContext& painting, const VnObject& object, const Appearance& look, const Rect& place) {
  const auto& compute = static_cast<const VnCompute&>(object);
  const Expression* expression = compute.expression ? compute.expression->expression.get() : nullptr;
  if (!expression) return;
  const FormattedText shown = displayText(object, painting.evaluation);
  if (expression->type() == ResultType::bitmap) {
    paintPicture(painting, object, shown.text, place);
  } else {
    drawCell(painting, look, shown.text, place, textColorsOf(painting, object, look, shown.color),
             DT_NOPREFIX | alignmentFlags(look.alignment) | lineBreakFlags(painting, look, place));
  }
  drawBorder(painting.dc, painting.target.scale, place, look.border);
}

void paintText(PaintContext& painting, const VnObject& object, const Appearance& look, const Rect& place) {
  constexpr int grid = 1, crosstab = 4;
  const int processing = painting.vantile.processing;
  const bool mayPassItsEdge =
      isOnPaper(painting) && look.border == noBorder && processing != grid && processing != crosstab && !painting.vantile.print.clipText;
  const unsigned flags = alignmentFlags(look.alignment) | lineBreakFlags(painting, look, place) | (mayPassItsEdge ? DT_NOCLIP : 0);
  drawCell(painting, look, displayText(object, painting.evaluation).text, place, textColorsOf(painting, object, look), flags);
  drawBorder(painting.dc, painting.target.scale, place, look.border);
}

}  // namespace vn
