#include "vantile/render/appearance/markrects.h"

#include <algorithm>
#include <variant>

#include "vantile/render/appearance/border.h"

namespace vn {

namespace {

// On the screen a mark is as tall as the system font, unless its style asks for it to scale with the column's font.
int markSize(const Appearance& appearance, bool scalesWithFont, const Target& target) {
  const bool followsFont = scalesWithFont || target.mode != Target::screen;
  return followsFont ? lineSpacingOf(appearance.font) : Font().getTextMetrics().height;
}

// The width of a mark together with the gap before its label.
int markAdvance(int size) { return size + size / 2; }

}  // namespace

bool hasMarks(const VnObject& object) {
  const auto* column = cast<VnColumnObject>(&object);
  return column && (std::holds_alternative<VnCheckBox>(column->style) || std::holds_alternative<VnRadioButtons>(column->style));
}

MarkRects checkBoxRects(const VnColumnObject& column, const Appearance& appearance, const Rect& cell, const Target& target) {
  const auto& style = std::get<VnCheckBox>(column.style);
  const int size = markSize(appearance, style.scale, target);

  int left = cell.left;
  if (style.text.empty() && appearance.alignment == alignCenter) {
    left = std::max((cell.left + cell.right - size) / 2, cell.left);
  } else if (style.leftText) {
    left = std::max(cell.right - size, cell.left);
  }

  Rect label = cell;
  if (style.leftText) {
    label.right -= markAdvance(size);
  } else {
    label.left += markAdvance(size);
  }
  return {.mark = {left, cell.top, left + size, cell.top + size}, .label = label};
}

std::vector<MarkRects> radioButtonRects(const VnColumnObject& column, int count, const Appearance& appearance, const Rect& cell,
                                        const Target& target) {
  const auto& style = std::get<VnRadioButtons>(column.style);
  if (count < 2 || style.columns < 1) return {};

  const int size = markSize(appearance, style.scale, target);
  const int lineHeight = lineSpacingOf(appearance.font);
  const int inset = scaledPixels(radioButtonInset, target.scale).cx;
  const int buttonsPerColumn = (count - 1) / style.columns + 1;
  const Size slot{cell.width() / style.columns, cell.height() / buttonsPerColumn};

  std::vector<MarkRects> buttons;
  for (int index = 0; index < count; index++) {
    const int left = cell.left + index / buttonsPerColumn * slot.cx;
    const int right = left + slot.cx;
    if (left >= cell.right) break;

    // Each button is centred vertically in its slot.
    const int slotTop = cell.top + index % buttonsPerColumn * slot.cy;
    const int top = std::max(slotTop + slot.cy / 2 - lineHeight / 2, cell.top);
    const int bottom = std::min(top + lineHeight, cell.bottom);

    const int markLeft = (style.leftText ? std::max(right - 2 * size, left) : left) + inset;
    const Rect label = style.leftText ? Rect{left, top, markLeft, bottom} : Rect{left + markAdvance(size), top, right, bottom};
    buttons.push_back({.mark = {markLeft, top, markLeft + size, top + size}, .label = label});
  }
  return buttons;
}

}  // namespace vn
