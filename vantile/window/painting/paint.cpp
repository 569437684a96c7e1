#include "vantile/window/painting/paint.h"

#include "include/kqvne80.h"
#include "vantile/render/appearance.h"
#include "vantile/render/paintbands.h"
#include "vantile/rows/owner.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focus.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/input/buttons.h"
#include "vantile/window/painting/rowindicator.h"
#include "vantile/window/scrolling/screentarget.h"
#include "vantile/window/scrolling/scroll.h"

namespace vn {

namespace {

void fillBackground(const VnInstance& vantile, Dc& dc, const Region& due) {
  if (vantile.color != windowColor && vantile.color & transparentColor) return;
  for (const Rect& rect : due.rects()) dc.fillRect(rect, resolveColor(vantile.color));
}

ObjectOnRow focusedCell(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  return hasFocus(vantile) && cell.object ? ObjectOnRow{cell.object, cell.row} : ObjectOnRow{};
}

}  // namespace

void paintWindow(VnInstance& vantile, Dc& dc, const Region& due) {
  fillBackground(vantile, dc, due);
  const Target screen = screenTargetOf(vantile);
  const auto layout = layoutOf(vantile, screen);
  View& view = viewOf(vantile);
  Evaluation at(vantile, view);
  const PressedButton pressed = pressedButton(vantile);
  PaintContext painting{.dc = dc,
                        .vantile = vantile,
                        .view = view,
                        .target = screen,
                        .evaluation = at,
                        .dirtyRegion = due,
                        .focusedCell = focusedCell(vantile),
                        .pressedButton = pressed.button,
                        .isButtonDown = pressed.isUnderPointer};
  const ScrollPosition& scrolled = scrollPositionOf(vantile);
  paintBands(painting, *layout,
             {.deviceRect = windowOf(vantile).getClientRect(), .scrollY = scrolled.y + scrolled.offsetInRow, .scrollX = scrolled.x});
  paintRowIndicator(vantile, dc);
  paintFocusRect(vantile, dc);
}

Param onPaint(VnInstance& vantile, Param, Param) {
  Paint paint = windowOf(vantile).beginPaint();
  paintWindow(vantile, paint.dc, paint.region);
  placeEditWindow(vantile);
  return 0;
}

}  // namespace vn

int vnPaintDC(VnWindow window, void* dc, const void* rect) {
  using namespace vn;
  const Window painted(window);
  enterVantile(painted, [&](VnInstance& vantile) {
    const Region due = rect ? Region(*static_cast<const Rect*>(rect)) : painted.getUpdateRgn();
    paintWindow(vantile, *static_cast<Dc*>(dc), due);
    painted.validateRect();
  });
  return 0;
}
