// The painters of check boxes and radio buttons.

#include <algorithm>
#include <cstddef>
#include <optional>
#include <variant>

#include "platform/controls/controls.h"
#include "vantile/render/appearance/border.h"
#include "vantile/render/appearance/markrects.h"
#include "vantile/render/painting/painters.h"
#include "vantile/render/painting/textdrawing.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/codetable.h"

namespace vn {

using namespace platform;

namespace {

// The values are those that drawControlImage takes.
enum MarkState { markUnchecked, markChecked, markIndeterminate };

// An unknown value counts as unchecked, unless the style has no value for "off".
MarkState checkBoxState(const VnColumnObject& column, const VnCheckBox& style, Evaluation& evaluation) {
  if (!style.on.empty() && itemHasValue(column, style.on, evaluation)) return markChecked;
  if (!style.off.empty() && itemHasValue(column, style.off, evaluation)) return markUnchecked;
  if (style.threeState && itemHasValue(column, style.other, evaluation)) return markIndeterminate;
  return style.off.empty() ? markChecked : markUnchecked;
}

// The system's images have a fixed size, so marks that are scaled or printed are drawn with lines instead.
bool usesSystemImage(const PaintContext& context, const auto& style) { return !isOnPaper(context) && (!style.scale || style.threeD); }

void selectMarkPen(PaintContext& context, Color color) {
  context.dc.selectObject(Pen{PS_SOLID, scaledPixels(1, context.target.scale).cx, color});
}

void drawCheckBoxMark(PaintContext& context, const VnCheckBox& style, const Rect& mark, MarkState state, const Appearance& appearance,
                      const TextColors& colors) {
  Dc& dc = context.dc;
  if (usesSystemImage(context, style))
    return drawControlImage(dc, {mark.left, mark.top}, BS_CHECKBOX, state, appearance.color, style.threeD);

  // A transparent column may have any background color, even that of the cross.
  const Color color = colors.background ? colors.text : appearance.color;
  const Color inside = colors.background.value_or(appearance.background == color ? getSysColor(COLOR_WINDOW) : appearance.background);
  selectMarkPen(context, color);
  dc.selectObject(state == markIndeterminate ? ltGrayBrush : Brush(inside));
  dc.rectangle(mark);
  if (state != markChecked) return;

  dc.moveTo({mark.left, mark.top});
  dc.lineTo({mark.right, mark.bottom});
  dc.moveTo({mark.right - 1, mark.top});
  dc.lineTo({mark.left - 1, mark.bottom});
}

// The circle has the color of the label. Its inside looks the same on a selected row as on others, and so does the dot.
void drawRadioButtonMark(PaintContext& context, const VnRadioButtons& style, const Rect& mark, MarkState state,
                         const Appearance& appearance, const TextColors& colors) {
  const auto dotColorOn = [&](Color inside) { return appearance.color == inside ? getSysColor(COLOR_HIGHLIGHT) : appearance.color; };
  Dc& dc = context.dc;
  if (usesSystemImage(context, style)) {
    return drawControlImage(dc, {mark.left, mark.top}, BS_RADIOBUTTON, state, dotColorOn(appearance.background), style.threeD);
  }

  // A transparent column may have any background color, even that of the dot.
  const bool hidesDot = !colors.background && appearance.background == appearance.color;
  const Color inside = hidesDot ? getSysColor(COLOR_WINDOW) : appearance.background;
  selectMarkPen(context, colors.text);
  dc.selectObject(Brush(inside));
  dc.ellipse(mark);
  if (state != markChecked) return;

  const Size inset = scaledPixels(radioButtonInset, context.target.scale);
  dc.selectObject(Brush(dotColorOn(inside)));
  dc.ellipse(mark.inflateRect(-inset.cx, -inset.cy));
}

}  // namespace

void paintCheckBox(PaintContext& context, const VnColumnObject& column, const Appearance& appearance, const Rect& rect) {
  const auto& style = std::get<VnCheckBox>(column.style);
  const TextColors colors = textColorsOf(context, column, appearance);
  const MarkRects rects = checkBoxRects(column, appearance, rect, context.target);

  if (colors.background) context.dc.fillRect(rect, *colors.background);
  drawLabel(context, appearance, style.text, rects.label, colors.text, DT_SINGLELINE | readingOrderFlags(column.rightToLeft));
  drawCheckBoxMark(context, style, rects.mark, checkBoxState(column, style, context.evaluation), appearance, colors);
}

void paintRadioButtons(PaintContext& context, const VnColumnObject& column, const Appearance& appearance, const Rect& rect) {
  const auto& style = std::get<VnRadioButtons>(column.style);
  const CodeTable* codes = codeTableOf(context.vantile, column.column.value);
  if (!codes || codes->count() < 2) return;

  const TextColors colors = textColorsOf(context, column, appearance);
  if (colors.background) context.dc.fillRect(rect, *colors.background);

  const std::optional<int> checked = codeOfItem(column, context.evaluation);
  const std::vector<MarkRects> buttons = radioButtonRects(column, codes->count(), appearance, rect, context.target);
  const unsigned flags = DT_SINGLELINE | readingOrderFlags(column.rightToLeft);
  for (std::size_t index = 0; index < buttons.size(); index++) {
    const bool isChecked = int(index) == checked;
    const Rect& label = buttons[index].label;
    drawLabel(context, appearance, codes->displayOf(int(index)), label, colors.text, flags);
    drawRadioButtonMark(context, style, buttons[index].mark, isChecked ? markChecked : markUnchecked, appearance, colors);
  }
}

}  // namespace vn
