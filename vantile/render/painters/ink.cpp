#include "vantile/render/painters/ink.h"

namespace vn {

bool isOnPaper(const Painting& painting) { return painting.target.scale.printing; }

bool isSelected(const Painting& painting, long row) {
  const View& view = painting.view;
  return painting.target.mode == Target::screen && !view.criteria && row >= 0 && row < view.rowCount() && view.isSelected(row);
}

bool isHighlighted(const Painting& painting, const VnObject& object) {
  return object.band && object.band->kind == VnBand::detail && isSelected(painting, painting.at.row());
}

// Where several rows stand side by side no band shows which of them are selected: the cells do.
Ink inkOf(const Painting& painting, const VnObject& object, const Look& look, Color ofFormat) {
  const bool isAlone = painting.vantile.rowsPerDetail <= 1;
  if ((isAlone || object.type == VnObjectType::column) && isHighlighted(painting, object))
    return {getSysColor(COLOR_HIGHLIGHTTEXT), isAlone ? std::nullopt : std::optional(getSysColor(COLOR_HIGHLIGHT))};
  return {ofFormat ? ofFormat : look.color, look.opaque ? std::optional(look.background) : std::nullopt};
}

unsigned lineFlags(const Painting& painting, const Look& look, const Rect& place) {
  const TextMetrics& metrics = look.font.getTextMetrics();
  const int line = metrics.height + metrics.externalLeading;
  if (place.height() >= line + line / 2) return DT_WORDBREAK;
  return isOnPaper(painting) ? DT_SINGLELINE | DT_VCENTER : DT_SINGLELINE;
}

void drawLabel(Painting& painting, const Look& look, std::string_view text, const Rect& place, Color color, unsigned flags) {
  if (text.empty()) return;
  painting.dc.selectObject(look.font);
  painting.dc.setTextColor(color);
  painting.dc.setBkMode(TRANSPARENT);
  painting.dc.drawText(text, place, flags);
}

}  // namespace vn
