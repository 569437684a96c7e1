#include "vantile/render/painters/dropdown.h"

#include <algorithm>
#include <variant>

#include "platform/window/messages.h"
#include "platform/window/window.h"
#include "vantile/render/border.h"
#include "vantile/render/fittingtext.h"
#include "vantile/render/painters/common.h"

namespace vn {

using namespace platform;

namespace {

// The bevel of a low button is narrower, so that some of the face remains.
int arrowButtonInset(const Scale& scale, int buttonHeight) {
  constexpr int usualInset = 2;
  return std::clamp((buttonHeight - 1) / 2, 0, buttonHeight <= 2 * usualInset ? 1 : scaledPixels(usualInset, scale).cx);
}

// The triangle is about two thirds as wide as the face. It is drawn line by line, so that it is symmetrical to the pixel.
void drawDownArrow(Dc& dc, const Rect& face) {
  constexpr Color black = 0;
  const int height = std::max(std::min(2 * face.width() / 3, 2 * face.height() - 1), 2) / 2;
  const int width = std::max(2 * height - 1, 2);
  const int left = face.left + (face.width() - width) / 2;
  const int top = face.top + (face.height() - height + 1) / 2;
  for (int line = 0; line < height; line++) dc.fillRect({left + line, top + line, left + width - line, top + line + 1}, black);
}

void drawArrowButton(Dc& dc, const Scale& scale, const Rect& rect) {
  if (rect.isRectEmpty()) return;

  dc.fillRect(rect, getSysColor(COLOR_BTNFACE));
  drawBevel(dc, rect, 1, 1,
            {getSysColor(COLOR_BTNHIGHLIGHT), getSysColor(COLOR_3DLIGHT), getSysColor(COLOR_3DDKSHADOW), getSysColor(COLOR_BTNSHADOW)});

  const int inset = arrowButtonInset(scale, rect.height());
  drawDownArrow(dc, rect.inflateRect(-inset, -inset));
}

}  // namespace

DropDownOptions dropDownOptionsOf(const VnEditStyle& style) {
  const auto optionsOf = [](const auto& dropDown) {
    return DropDownOptions{.isDropDown = true,
                           .showList = dropDown.showList,
                           .allowEdit = dropDown.allowEdit,
                           .useAsBorder = dropDown.useAsBorder,
                           .autoHScroll = dropDown.autoHScroll};
  };
  if (const auto* list = std::get_if<VnDropDownList>(&style)) return optionsOf(*list);
  if (const auto* child = std::get_if<VnDropDownVantile>(&style)) return optionsOf(*child);
  return {};
}

DropDownRects dropDownRects(const VnColumnObject& column, const VnEditStyle& style, const Rect& cell, const Scale& scale) {
  const DropDownOptions options = dropDownOptionsOf(style);
  DropDownRects rects{.field = cell, .button = {}, .textArea = {}};

  if (!options.showList) {
    rects.button = cell.inflateRect(-1, -1);
    const int buttonWidth = std::min(scaledPixels(getSystemMetrics(SM_CXVSCROLL), scale).cx, std::max(rects.button.width(), 0));

    // A field that the user can type into is set further apart from its button.
    const int gap = 1 + (options.allowEdit ? (buttonWidth - 2 * arrowButtonInset(scale, rects.button.height())) / 2 : 0);
    if (column.rightToLeft) {
      rects.button.right = rects.button.left + buttonWidth;
      rects.field.left = rects.button.right + gap;
    } else {
      rects.button.left = rects.button.right - buttonWidth;
      rects.field.right = rects.button.left - gap;
    }
  }

  const int indent = options.showList || options.allowEdit ? 1 : 2;
  rects.textArea = rects.field;
  rects.textArea.left += indent;
  if (column.rightToLeft) rects.textArea.right -= indent;
  return rects;
}

void paintDropDown(PaintContext& context, const VnColumnObject& column, const Appearance& appearance, const Rect& rect) {
  const Scale& scale = context.target.scale;
  const DropDownRects rects = dropDownRects(column, editStyleOf(context, column), rect, scale);
  const TextColors colors = textColorsOf(context, column, appearance);

  if (colors.background) context.dc.fillRect(rect, *colors.background);
  drawArrowButton(context.dc, scale, rects.button);

  // On paper the text stands at the same height as in the cells without a button.
  const unsigned verticalAlignment = lineBreakFlags(context, column, appearance, rect) & DT_VCENTER;
  const unsigned flags = DT_SINGLELINE | DT_NOPREFIX | verticalAlignment | readingOrderFlags(column.rightToLeft);
  TextSpace space{appearance.font, rects.textArea, flags};
  const FormattedText value = fittingDisplayText(column, space, context.evaluation);
  drawLabel(context, appearance, value.text, rects.textArea, colors.text, space.flags);
  if (appearance.border == noBorder) drawBorder(context.dc, scale, rect, boxBorder);
}

}  // namespace vn
