#include "platform/draw/sheetdc.h"

#include "platform/draw/canvas.h"
#include "platform/draw/dccore.h"

namespace platform {

SheetDc::SheetDc(const Device& printer, Bitmap& target, Point origin, double scale) : Dc(printer) {
  core().canvases.push_back(makeSheetCanvas(target, printer, origin, scale));
  core().visible = Rect{0, 0, printer.horzRes, printer.vertRes};
}

}  // namespace platform
