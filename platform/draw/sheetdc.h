#pragma once
// A device context for a print preview. It measures and lays out exactly like a printer's, but draws a scaled sheet on the screen.
// Lines and filled rectangles are aligned to the pixels of the screen and are at least one pixel thick, so that none of them fades away.

#include "platform/draw/dc.h"
#include "platform/draw/device.h"
#include "platform/draw/geometry.h"

namespace platform {

class SheetDc : public Dc {
 public:
  // Draws within the present clip of a window or bitmap, whose mapping is ignored. The corner of the sheet lies at `origin`, and one pixel
  // of the printer becomes `scale` pixels there. The sheet is complete once the SheetDc has been destroyed.
  SheetDc(const Device& printer, Dc& target, Point origin, double scale);
};

}  // namespace platform
