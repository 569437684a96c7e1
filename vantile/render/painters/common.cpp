#include "vantile/render/painters/common.h"

namespace vn {

using namespace platform;

bool isOnPaper(const PaintContext& painting) { return painting.target.scale.printing; }

bool isSelected(const PaintContext& painting, long row) {
  const View& view = painting.view;
  return painting.target.mode == Target::screen && !view.criteria && row >= 0 && row < view.rowCount() && view.isSelected(row);
}

bool isHighlighted(const PaintContext& painting, const VnObject& object) {
  return object.band && object.band->kind == VnBand::detail && isSelected(painting, painting.evaluation.row());
}

// Where several rows stand side by side no band shows which of them are selected: the cells do.
TextColors textColorsOf(const PaintContext& painting, const VnObject& object, const Appearance& look, Color ofFormat) {
  const bool isAlone = painting.vantile.rowsPerDetail <= 1;
  if ((isAlone || object.type == VnObjectType::column) && isHighlighted(painting, object))
    return {getSysColor(COLOR_HIGHLIGHTTEXT), isAlone ? std::nullopt : std::optional(getSysColor(COLOR_HIGHLIGHT))};
  return {ofFormat ? ofFormat : look.color, look.opaque ? std::optional(look.background) : std::nullopt};
}

unsigned lineBreakFlags(const PaintContext& painting, const Appearance& look, const Rect& place) {
  const TextMetrics& metrics = look.font.getTextMetrics();
  const int line = metrics.height + metrics.externalLeading;
  if (place.height() >= line + line / 2) return DT_WORDBREAK;
  return isOnPaper(painting) ? DT_SINGLELINE | DT_VCENTER : DT_SINGLELINE;
}

void drawLabel(PaintContext& painting, const Appearance& look, std::string_view text, const Rect& place, Color color, unsigned flags) {
  if (text.empty()) return;
  painting.dc.selectObject(look.font);
  painting.dc.setTextColor(color);
  painting.dc.setBkMode(TRANSPARENT);
  painting.dc.drawText(text, place, flags);
}

}  // namespace vn
