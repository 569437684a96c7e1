#pragma once
// The window paints itself.

#include <optional>

#include "platform/draw/dc.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

Param onPaint(VnInstance& vantile, Param, Param);  // WM_PAINT
void paintWindow(VnInstance& vantile, Dc& dc, const Region& due);

}  // namespace vn
