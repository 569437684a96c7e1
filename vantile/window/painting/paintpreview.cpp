#include "vantile/window/painting/paintpreview.h"

#include "platform/draw/sheetdc.h"
#include "vantile/rows/owner.h"
#include "vantile/window/mouse/buttonpress.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/viewport/selectedcells.h"

namespace vn {

using namespace platform;

namespace {

void paintSheet(VnInstance& vantile, Dc& target, const Preview& preview, const Rect& area, Point frameOrigin) {
  const PreviewFrame& frame = preview.frame();
  const Point sheetOrigin{frameOrigin.x + frame.rulers.cx, frameOrigin.y + frame.rulers.cy};
  SheetDc dc(preview.sheets().target().device, target, sheetOrigin, frame.scale);

  // A thin line just outside the area may be widened into it.
  constexpr int overlap = 3;
  const Rect dirty = area.inflateRect(overlap, overlap);
  const Rect dirtyOnPaper = Rect::spanning(preview.toPrinter({dirty.left, dirty.top}), preview.toPrinter({dirty.right, dirty.bottom}));

  const PressedButton pressed = pressedButton(vantile);
  const CellSelection selectedCells = selectedCellsOf(vantile);
  preview.sheets().paint(dc, preview.sheet(), dirtyOnPaper,
                         {.pressedButton = pressed.button, .isButtonDown = pressed.isUnderPointer, .selectedCells = &selectedCells});
}

void paintOnScreen(VnInstance& vantile, Dc& dc, const Rect& area) {
  const Preview preview(vantile);
  const Point frameOrigin{-preview.offset().x, -preview.offset().y};
  const auto savedDc = dc.saveDC();
  dc.intersectClipRect(area);
  dc.fillRect(area, getSysColor(COLOR_BTNFACE));
  paintPreviewFrame(dc, preview.frame(), frameOrigin,
                    {.showsMargins = hasPrintMargins(vantile), .isMetric = hasMetricRulers(vantile.units)});
  paintSheet(vantile, dc, preview, area, frameOrigin);
}

}  // namespace

void paintPreview(VnInstance& vantile, Dc& dc, const Region& dirtyRegion) {
  const Rect area = dirtyRegion.getRgnBox().intersectRect(windowOf(vantile).getClientRect());
  if (area.isRectEmpty()) return;
  if (dc.isScreen() && dc.mapping() == Mapping{}) return paintOnScreen(vantile, dc, area);

  // The application paints the window on paper, in a metafile or in another size.
  Bitmap picture(area.right, area.bottom);
  Dc pictureDc(picture);
  paintOnScreen(vantile, pictureDc, area);
  dc.bitBlt(area, picture, area);
}

}  // namespace vn
