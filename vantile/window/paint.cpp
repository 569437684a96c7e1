#include "vantile/window/paint.h"

#include "include/kqvne80.h"
#include "vantile/render/bands.h"
#include "vantile/render/look.h"
#include "vantile/rows/owner.h"
#include "vantile/window/buttons.h"
#include "vantile/window/cell.h"
#include "vantile/window/edit.h"
#include "vantile/window/enter.h"
#include "vantile/window/focus.h"
#include "vantile/window/indicator.h"
#include "vantile/window/screen.h"
#include "vantile/window/scroll.h"

namespace vn {

namespace {

void fillBackground(const VnInstance& vantile, Dc& dc, const Region& due) {
  if (vantile.color != windowColor && vantile.color & transparentColor) return;
  for (const Rect& rect : due.rects()) dc.fillRect(rect, resolveColor(vantile.color));
}

ObjectOnRow focusedCell(VnInstance& vantile) {
  const DataCell cell = dataCellOf(vantile);
  return hasFocus(vantile) && cell.object ? ObjectOnRow{cell.object, cell.row} : ObjectOnRow{};
}

}  // namespace

void paintOn(VnInstance& vantile, Dc& dc, const Region& due) {
  fillBackground(vantile, dc, due);
  const Target screen = screenOf(vantile);
  const auto layout = layoutOf(vantile, screen);
  View& view = viewOf(vantile);
  Evaluation at(vantile, view);
  const PressedButton pressed = pressedButton(vantile);
  Painting painting{.dc = dc,
                    .vantile = vantile,
                    .view = view,
                    .target = screen,
                    .at = at,
                    .due = due,
                    .focus = focusedCell(vantile),
                    .pressed = pressed.button,
                    .isDown = pressed.isDown};
  const ScrollState& scrolled = scrollState(vantile);
  paintBands(painting, *layout,
             {.window = windowOf(vantile).getClientRect(), .top = scrolled.down + scrolled.inRow, .left = scrolled.across});
  paintIndicator(vantile, dc);
  paintFocus(vantile, dc);
}

Param onPaint(VnInstance& vantile, Param, Param) {
  Paint paint = windowOf(vantile).beginPaint();
  paintOn(vantile, paint.dc, paint.region);
  placeEditWindow(vantile);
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
