#pragma once
// A device context for a print preview. It measures and lays out exactly like a printer's, but draws a scaled sheet into a bitmap.
// Lines and filled rectangles are aligned to the pixels of the bitmap and are at least one pixel thick, so that none of them fades away.

#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "platform/draw/device.h"
#include "platform/draw/geometry.h"

namespace platform {

class SheetDc : public Dc {
 public:
  // The corner of the sheet lies at `origin` of the bitmap, and one pixel of the printer becomes `scale` pixels of the bitmap. The bitmap
  // is complete once the SheetDc has been destroyed.
  SheetDc(const Device& printer, Bitmap& target, Point origin, double scale);
};

}  // namespace platform
