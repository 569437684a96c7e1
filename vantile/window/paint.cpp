#include "vantile/window/paint.h"

#include "include/kqvne80.h"
#include "vantile/render/look.h"
#include "vantile/rows/owner.h"
#include "vantile/window/enter.h"

namespace vn {

void paintOn(VnInstance& vantile, Dc& dc, const Region& due) {
  if (vantile.color != windowColor && vantile.color & transparentColor) return;
  for (const Rect& rect : due.rects()) dc.fillRect(rect, resolveColor(vantile.color));
}

Param onPaint(VnInstance& vantile, Param, Param) {
  Paint paint = windowOf(vantile).beginPaint();
  paintOn(vantile, paint.dc, paint.region);
  return 0;
}

}  // namespace vn

int vnPaintDC(VnWindow window, void* dc, const void* rect) {
  using namespace vn;
  const Window painted(window);
  enter(painted, [&](VnInstance& vantile) {
    const Region due = rect ? Region(*static_cast<const Rect*>(rect)) : painted.getUpdateRgn();
    paintOn(vantile, *static_cast<Dc*>(dc), due);
    painted.validateRect();
  });
  return 0;
}
