#pragma once
// Paints a Vantile's window: the background, the bands, and on top of them the marks of the current row and the current cell.

#include "platform/draw/dc.h"
#include "platform/draw/region.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

// Handles WM_PAINT.
Param onPaint(VnInstance& vantile, Param, Param);

// Paints the part `dirtyRegion` of the client area on any device context. The edit window is not included.
void paintWindow(VnInstance& vantile, Dc& dc, const Region& dirtyRegion);

}  // namespace vn
