#pragma once
// Paints the sheet that a window displays in the print preview, with its rulers and the marks of its margins.

#include "platform/draw/dc.h"
#include "platform/draw/region.h"
#include "vantile/record/instance.h"

namespace vn {

void paintPreview(VnInstance& vantile, Dc& dc, const Region& dirtyRegion);

}  // namespace vn
