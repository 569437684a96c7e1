#include "vantile/window/painting/rowindicator.h"

#include "vantile/rows/owner.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/focus.h"
#include "vantile/window/scrolling/hittest.h"

namespace vn {

using namespace platform;

namespace {

struct ShownIndicator {
  int kind = noIndicator;
  std::optional<Bitmap> picture;
};

}  // namespace

int setRowIndicator(VnInstance& vantile, int kind, const Bitmap* picture) {
  if (kind < noIndicator || kind > pictureIndicator || (kind == pictureIndicator && !picture)) return -1;
  vantile.state.get<ShownIndicator>() = {kind, picture ? std::optional(*picture) : std::nullopt};
  windowOf(vantile).invalidateRect();
  return 1;
}

void paintRowIndicator(VnInstance& vantile, Dc& dc) {
  const ShownIndicator& shown = vantile.state.get<ShownIndicator>();
  const auto row = shown.kind ? rowRect(vantile, currentCell(vantile).row) : std::nullopt;
  if (!row) return;
  if (shown.kind == frameIndicator && hasFocus(vantile)) dc.drawFocusRect(*row);
  if (!shown.picture) return;
  const Size size = shown.picture->size();
  dc.bitBlt(Rect{0, 0, size.cx, size.cy}.offsetRect(row->left, row->top), *shown.picture, {0, 0, size.cx, size.cy});
}

}  // namespace vn
