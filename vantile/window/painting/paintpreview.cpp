#include "vantile/window/painting/paintpreview.h"

#include "platform/draw/sheetdc.h"
#include "vantile/rows/owner.h"
#include "vantile/window/mouse/buttonpress.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/viewport/selectedcells.h"

namespace vn {

using namespace platform;

namespace {

void paintSheet(VnInstance& vantile, const Preview& preview, Bitmap& picture, const Rect& area, Point frameOrigin) {
  const PreviewFrame& frame = preview.frame();
  const Point sheetOrigin{frameOrigin.x + frame.rulers.cx, frameOrigin.y + frame.rulers.cy};
  SheetDc dc(preview.sheets().target().device, picture, sheetOrigin, frame.scale);

  // A thin line just outside the area may be widened into it.
  constexpr int overlap = 3;
  const Rect dirty = area.inflateRect(overlap, overlap);
  const Rect dirtyOnPaper = Rect::spanning(preview.toPrinter({dirty.left, dirty.top}), preview.toPrinter({dirty.right, dirty.bottom}));

  const PressedButton pressed = pressedButton(vantile);
  const CellSelection selectedCells = selectedCellsOf(vantile);
  preview.sheets().paint(dc, preview.sheet(), dirtyOnPaper,
                         {.pressedButton = pressed.button, .isButtonDown = pressed.isUnderPointer, .selectedCells = &selectedCells});
}

}  // namespace

// The picture covers only what has to be painted, so its size does not grow with the zoom.
void paintPreview(VnInstance& vantile, Dc& dc, const Region& dirtyRegion) {
  const Rect area = dirtyRegion.getRgnBox().intersectRect(windowOf(vantile).getClientRect());
  if (area.isRectEmpty()) return;

  const Preview preview(vantile);
  const Point frameOrigin{-preview.offset().x - area.left, -preview.offset().y - area.top};
  Bitmap picture(area.width(), area.height(), getSysColor(COLOR_BTNFACE));
  {
    Dc frameDc(picture);
    paintPreviewFrame(frameDc, preview.frame(), frameOrigin,
                      {.showsMargins = hasPrintMargins(vantile), .isMetric = hasMetricRulers(vantile.units)});
  }
  paintSheet(vantile, preview, picture, area, frameOrigin);
  dc.bitBlt(area, picture, {0, 0, area.width(), area.height()});
}

}  // namespace vn
