#include "vantile/window/painting/rowindicator.h"

#include <optional>

#include "include/kqvne80.h"
#include "vantile/children/nestedrows.h"
#include "vantile/rows/owner.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/focusrect.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/panes.h"

namespace vn {

const RowIndicator& rowIndicatorOf(VnInstance& vantile) { return vantile.state.get<RowIndicator>(); }

int setRowIndicator(VnInstance& vantile, int kind, const platform::Bitmap* picture) {
  const bool isValid = kind == VNI_NONE || kind == VNI_FOCUSRECT || (kind == VNI_PICTURE && picture);
  if (!isValid) return VNE_FAILED;

  vantile.state.get<RowIndicator>() = {.kind = VnRowIndicator(kind),
                                       .picture = kind == VNI_PICTURE ? std::optional(*picture) : std::nullopt};
  windowOf(vantile).invalidateRect();
  return VN_DONE;
}

void paintRowIndicator(VnInstance& vantile, Dc& dc) {
  const RowIndicator& indicator = rowIndicatorOf(vantile);
  if (indicator.kind == VNI_NONE || hasNestedReports(vantile)) return;
  const std::optional<Rect> row = rowRect(vantile, currentCell(vantile).row);
  if (!row) return;

  // The indicator stays within the visible part of its row, which is all that gets repainted when another row becomes current.
  const auto savedDc = dc.saveDC();
  const Rect visible = row->intersectRect(detailArea(vantile));
  dc.intersectClipRect(visible);

  if (indicator.kind == VNI_PICTURE) {
    const Size size = indicator.picture->size();
    const Rect source{0, 0, size.cx, size.cy};
    for (const Pane& pane : panesOf(vantile)) {
      const auto savedPane = dc.saveDC();
      dc.intersectClipRect(pane.area);
      dc.bitBlt(source.offsetRect(pane.area.left - pane.scrollX, row->top), *indicator.picture, source);
    }
  } else if (hasFocus(vantile)) {
    dc.drawFocusRect(*row);
  }
}

}  // namespace vn
