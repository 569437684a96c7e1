// The painter of a drop-down cell with its arrow button.

#include <algorithm>

#include "platform/window/messages.h"
#include "platform/window/window.h"
#include "vantile/render/appearance/border.h"
#include "vantile/render/appearance/dropdownrects.h"
#include "vantile/render/appearance/fittingtext.h"
#include "vantile/render/painting/painters.h"
#include "vantile/render/painting/textdrawing.h"

namespace vn {

using namespace platform;

namespace {

// The triangle is about two thirds as wide as the face. It is drawn line by line, so that it is symmetrical to the pixel.
void drawDownArrow(Dc& dc, const Rect& face) {
  constexpr Color black = 0;
  const int height = std::max(std::min(2 * face.width() / 3, 2 * face.height() - 1), 2) / 2;
  const int width = std::max(2 * height - 1, 2);
  const int left = face.left + (face.width() - width) / 2;
  const int top = face.top + (face.height() - height + 1) / 2;
  for (int line = 0; line < height; line++) dc.fillRect({left + line, top + line, left + width - line, top + line + 1}, black);
}

void drawArrowButton(Dc& dc, const DropDownRects& rects) {
  if (rects.button.isRectEmpty()) return;

  dc.fillRect(rects.button, getSysColor(COLOR_BTNFACE));
  drawBevel(dc, rects.button, 1, 1,
            {getSysColor(COLOR_BTNHIGHLIGHT), getSysColor(COLOR_3DLIGHT), getSysColor(COLOR_3DDKSHADOW), getSysColor(COLOR_BTNSHADOW)});
  drawDownArrow(dc, rects.arrowArea);
}

}  // namespace

void paintDropDown(PaintContext& context, const VnColumnObject& column, const Appearance& appearance, const Rect& rect) {
  const Scale& scale = context.target.scale;
  const DropDownRects rects = dropDownRects(column, editStyleOf(context, column), rect, scale);
  const TextColors colors = textColorsOf(context, column, appearance);

  if (colors.background) context.dc.fillRect(rect, *colors.background);
  drawArrowButton(context.dc, rects);

  // On paper the text stands at the same height as in the cells without a button.
  const unsigned verticalAlignment = lineBreakFlags(context, column, appearance, rect) & DT_VCENTER;
  const unsigned flags = DT_SINGLELINE | DT_NOPREFIX | verticalAlignment | readingOrderFlags(column.rightToLeft);
  TextSpace space{appearance.font, rects.textArea, flags};
  const FormattedText value = fittingDisplayText(column, space, context.evaluation);
  drawLabel(context, appearance, value.text, rects.textArea, colors.text, space.flags);
  if (appearance.border == noBorder) drawBorder(context.dc, scale, rect, boxBorder);
}

}  // namespace vn
