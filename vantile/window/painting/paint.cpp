#include "vantile/window/painting/paint.h"

#include <memory>
#include <utility>

#include "include/kqvne80.h"
#include "vantile/ole/objectdocuments.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/painting/paintbands.h"
#include "vantile/rows/owner.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/drag.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focusrect.h"
#include "vantile/window/embedded/nestedwindow.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/mouse/buttonpress.h"
#include "vantile/window/painting/paintpreview.h"
#include "vantile/window/painting/rowindicator.h"
#include "vantile/window/painting/timer.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/selectedcells.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

void fillWindowBackground(const VnInstance& vantile, Dc& dc, const Region& dirtyRegion) {
  if (vantile.color & transparentColor) return;
  for (const Rect& rect : dirtyRegion.rects()) dc.fillRect(rect, resolveColor(vantile.color));
}

ObjectOnRow cellWithFocus(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  return hasFocus(vantile) && cell.object ? ObjectOnRow{cell.object, cell.row} : ObjectOnRow{};
}

void paintPane(VnInstance& vantile, Dc& dc, const Pane& pane, Region dirtyRegion) {
  dirtyRegion &= Region(pane.area);
  const WindowGeometry geometry(vantile, pane);
  const PressedButton pressed = pressedButton(vantile);
  const CellSelection selectedCells = selectedCellsOf(vantile);
  View& view = viewOf(vantile);
  Evaluation evaluation(vantile, view);
  PaintContext context{.dc = dc,
                       .vantile = vantile,
                       .view = view,
                       .target = geometry.target(),
                       .evaluation = evaluation,
                       .dirtyRegion = dirtyRegion,
                       .focusedCell = pane.side == activePane(vantile).side ? cellWithFocus(vantile) : ObjectOnRow{},
                       .pressedButton = pressed.button,
                       .isButtonDown = pressed.isUnderPointer,
                       .selectedCells = &selectedCells};
  paintBands(context, geometry.page().layout(), geometry.page().viewport());
}

void paintRowsInWindow(VnInstance& vantile, Dc& dc, const Region& dirtyRegion) {
  fillWindowBackground(vantile, dc, dirtyRegion);
  for (const Pane& pane : panesOf(vantile)) paintPane(vantile, dc, pane, dirtyRegion);

  paintRowIndicator(vantile, dc);
  paintFocusRect(vantile, dc);
  if (const int split = splitPosition(vantile)) paintSplitBar(vantile, dc, split);
}

// Anything else that is painted meanwhile would cover what the server of the document has drawn.
bool isPaintingFillingDocument(const VnInstance& vantile) {
  bool isPainting = false;
  forEachObject(vantile, [&](const VnObject& object) {
    const auto* const ole = cast<VnOle>(&object);
    isPainting = isPainting || (ole && ole->sizeToDisplay && isPaintingDocument(*ole));
  });
  return isPainting;
}

struct RunningPaint {
  // This is alive during the outermost paint, and becomes true if another one begins meanwhile.
  std::weak_ptr<bool> isInterrupted;
  bool isRepairPending = false;
};

// A function of the application or a notification handler may have the window painted in the middle of a paint. The outer paint then
// draws its remaining texts over finished ones, and the inner one lacks a graph that is still being made, so the window is painted again.
// That is not repeated for the repair itself, because an application that interrupts every paint would keep the window painting forever.
void paintAndRepair(VnInstance& vantile, Dc& dc, const Region& dirtyRegion) {
  RunningPaint& running = vantile.state.get<RunningPaint>();
  if (const auto isOuterInterrupted = running.isInterrupted.lock()) {
    *isOuterInterrupted = true;
    if (!isPaintingFillingDocument(vantile)) paintWindow(vantile, dc, dirtyRegion);
    return;
  }

  const bool isRepair = std::exchange(running.isRepairPending, false);
  const auto isInterrupted = std::make_shared<bool>(false);
  running.isInterrupted = isInterrupted;
  paintWindow(vantile, dc, dirtyRegion);
  if (!*isInterrupted || isRepair) return;

  running.isRepairPending = true;
  windowOf(vantile).invalidateRect();
}

}  // namespace

void paintWindow(VnInstance& vantile, Dc& dc, const Region& dirtyRegion) {
  if (isInPreview(vantile)) {
    paintPreview(vantile, dc, dirtyRegion);
  } else {
    paintRowsInWindow(vantile, dc, dirtyRegion);
  }
  if (const Drag* const drag = currentDrag(vantile)) drag->paint(dc);
}

Param onPaint(VnInstance& vantile, Param, Param) {
  loadVisibleReports(vantile);

  // The edit window moves first, so that the area which it uncovers is painted in the same pass.
  placeEditWindow(vantile);

  platform::Paint paint = windowOf(vantile).beginPaint();
  paintAndRepair(vantile, paint.dc, paint.region);
  startAnimationTimers(vantile);
  return 0;
}

}  // namespace vn

int vnPaintDC(VnWindow handle, void* dc, const void* rect) {
  using namespace vn;
  const Window window(handle);
  enterVantile(window, [&](VnInstance& vantile) {
    loadVisibleReports(vantile);
    const Region dirtyRegion = rect ? Region(*static_cast<const Rect*>(rect)) : window.getUpdateRgn();
    paintWindow(vantile, *static_cast<Dc*>(dc), dirtyRegion);
    window.validateRect();
  });
  return VN_OK;
}
