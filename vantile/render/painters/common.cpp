#include "vantile/render/painters/common.h"

#include <numbers>

#include "hostapi/fittingtext.h"
#include "vantile/render/border.h"
#include "vantile/render/celltext.h"
#include "vantile/rows/query/querystyle.h"

namespace vn {

using namespace platform;

bool isOnPaper(const PaintContext& context) { return context.target.scale.printing; }

Span edgesOfReport(const PaintContext& context) {
  return context.target.isNested ? Span{context.bandArea.left, context.bandArea.right} : noEdges;
}

Font documentNameFont(const PaintContext& context) {
  constexpr int points = 8;
  return Font({.height = fontHeightInPixels(-points, context.target.scale), .faceName = "Arial"});
}

const VnEditStyle& editStyleOf(const PaintContext& context, const VnColumnObject& column) {
  return editStyleOn(context.vantile, column, context.evaluation.row());
}

bool isSelected(const PaintContext& context, long row) {
  const View& view = context.view;
  return context.target.mode == Target::screen && row >= 0 && row < view.rowCount() && view.isSelected(row);
}

TextColors textColorsOf(const PaintContext& context, const VnObject& object, const Appearance& appearance, Color formatColor) {
  constexpr Color white = 0xFFFFFF;
  constexpr Color black = 0;
  const bool isCell = object.type == VnObjectType::column || object.type == VnObjectType::compute;
  if (isCell && context.selectedCells && context.selectedCells->contains(object, context.evaluation.row())) return {white, black};

  if (object.band->kind == VnBand::detail && isSelected(context, context.evaluation.row())) {
    // A single row is highlighted by the background of its band. Where rows are side by side, each column highlights itself.
    if (context.vantile.rowsPerDetail <= 1) return {getSysColor(COLOR_HIGHLIGHTTEXT), std::nullopt};
    if (object.type == VnObjectType::column) return {getSysColor(COLOR_HIGHLIGHTTEXT), getSysColor(COLOR_HIGHLIGHT)};
  }
  return {formatColor ? formatColor : appearance.color, appearance.opaque ? std::optional(appearance.background) : std::nullopt};
}

double rotationOf(const Font& font) {
  constexpr int halfTurn = 1800;
  return font.logFont().escapement * std::numbers::pi / halfTurn;
}

int lineSpacingOf(const Font& font) {
  const TextMetrics& metrics = font.getTextMetrics();
  return metrics.height + metrics.externalLeading;
}

bool hasSeveralLines(const Font& font, const Rect& rect) { return rect.height() >= lineSpacingOf(font) * 3 / 2; }

unsigned lineBreakFlags(const Target& target, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  if (hasSeveralLines(appearance.font, rect)) {
    // On paper, where nobody sees that a second line follows, a value in a field that is not high enough for two shows as much of its text
    // on one line as in a lower field. A static text may leave its field instead.
    const bool isValueOnPaper = target.scale.printing && object.type != VnObjectType::text;
    return isValueOnPaper && vm::readableLinesIn(appearance.font, rect.height()) == 1 ? DT_SINGLELINE : DT_WORDBREAK;
  }

  // In a row that grows, all texts begin at the top as the growing ones do. A text that is too high stands in the middle there too, because
  // a comma without its lower half is a point.
  const bool isTooHigh = appearance.font.getTextMetrics().height > rect.height();
  return isTooHigh || (target.scale.printing && !object.band->heightAutosize) ? DT_SINGLELINE | DT_VCENTER : DT_SINGLELINE;
}

void paintWithoutText(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  const auto* const box = cast<VnGroupBox>(&object);
  const std::string_view text = displayText(object, context.evaluation).text;
  const Rect frame = box ? groupBoxRects(*box, appearance, text, rect, context.target.scale).frame : rect;
  if (const TextColors colors = textColorsOf(context, object, appearance); colors.background)
    context.dc.fillRect(frame, *colors.background);
  drawBorder(context.dc, context.target.scale, frame, appearance.border);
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
