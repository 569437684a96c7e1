#include "vantile/render/painting/textdrawing.h"

#include <algorithm>

namespace vn {

using namespace platform;

Font documentNameFont(const PaintContext& context) {
  constexpr int points = 8;
  return Font({.height = fontHeightInPixels(-points, context.target.scale), .faceName = "Arial"});
}

TextColors textColorsOf(const PaintContext& context, const VnObject& object, const Appearance& appearance, Color formatColor) {
  constexpr Color white = 0xFFFFFF;
  constexpr Color black = 0;
  if (displaysValue(object) && context.selectedCells && context.selectedCells->contains(object, context.evaluation.row()))
    return {white, black};

  if (object.band->kind == VnBand::detail && isSelected(context, context.evaluation.row())) {
    // A single row is highlighted by the background of its band. Where rows are side by side, each column highlights itself.
    if (context.vantile.rowsPerDetail <= 1) return {getSysColor(COLOR_HIGHLIGHTTEXT), std::nullopt};
    if (object.type == VnObjectType::column) return {getSysColor(COLOR_HIGHLIGHTTEXT), getSysColor(COLOR_HIGHLIGHT)};
  }
  return {formatColor ? formatColor : appearance.color, appearance.opaque ? std::optional(appearance.background) : std::nullopt};
}

unsigned lineBreakFlags(const PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  // A field that grows divides the words that are wider than it.
  const bool hasSeveralLines = rect.height() >= lineSpacingOf(appearance.font) * 3 / 2;
  if (hasSeveralLines) return object.heightAutosize ? DT_WORDBREAK | DT_EDITCONTROL : DT_WORDBREAK;

  const bool isTooHigh = appearance.font.getTextMetrics().height > rect.height();
  return isOnPaper(context) || isTooHigh ? DT_SINGLELINE | DT_VCENTER : DT_SINGLELINE;
}

Rect textRectOf(const PaintContext& context, const Rect& field) {
  return {field.left, field.top, std::min(field.right, context.endOfText), field.bottom};
}

unsigned readingOrderFlags(bool isRightToLeft) { return isRightToLeft ? DT_RIGHT | DT_RTLREADING : DT_LEFT; }

void drawLabel(PaintContext& context, const Appearance& appearance, std::string_view text, const Rect& rect, Color color, unsigned flags) {
  if (text.empty()) return;

  context.dc.selectObject(appearance.font);
  context.dc.setTextColor(color);
  context.dc.setBkMode(TRANSPARENT);
  context.dc.drawText(text, rect, flags);
}

}  // namespace vn
