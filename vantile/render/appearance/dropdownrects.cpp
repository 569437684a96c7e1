#include "vantile/render/appearance/dropdownrects.h"

#include <algorithm>
#include <variant>

#include "platform/window/messages.h"
#include "platform/window/window.h"
#include "vantile/render/appearance/border.h"

namespace vn {

using namespace platform;

namespace {

// The bevel of a low button is narrower, so that some of the face remains.
int arrowButtonInset(const Scale& scale, int buttonHeight) {
  constexpr int usualInset = 2;
  return std::clamp((buttonHeight - 1) / 2, 0, buttonHeight <= 2 * usualInset ? 1 : scaledPixels(usualInset, scale).cx);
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
  DropDownRects rects{.field = cell, .button = {}, .arrowArea = {}, .textArea = {}};

  if (!options.showList) {
    rects.button = cell.inflateRect(-1, -1);
    const int buttonWidth = std::min(scaledPixels(getSystemMetrics(SM_CXVSCROLL), scale).cx, std::max(rects.button.width(), 0));
    const int inset = arrowButtonInset(scale, rects.button.height());

    // A field that the user can type into is set further apart from its button.
    const int gap = 1 + (options.allowEdit ? (buttonWidth - 2 * inset) / 2 : 0);
    if (column.rightToLeft) {
      rects.button.right = rects.button.left + buttonWidth;
      rects.field.left = rects.button.right + gap;
    } else {
      rects.button.left = rects.button.right - buttonWidth;
      rects.field.right = rects.button.left - gap;
    }
    rects.arrowArea = rects.button.inflateRect(-inset, -inset);
  }

  const int indent = options.showList || options.allowEdit ? 1 : 2;
  rects.textArea = rects.field;
  rects.textArea.left += indent;
  if (column.rightToLeft) rects.textArea.right -= indent;
  return rects;
}

}  // namespace vn
