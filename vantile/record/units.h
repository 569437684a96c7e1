#pragma once

#include "vantile/record/value.h"

namespace vn {

struct Scale {  // how report units become pixels, on any device
  int units{}, screenX = 96, screenY = 96, deviceX = 96, deviceY = 96, zoom{}, previewZoom{};
  bool printing{};  // previewZoom: 0 outside the preview
  int pixelsAcross(int length) const, pixelsDown(int length) const, unitsAcross(int pixels) const, unitsDown(int pixels) const;
};

}  // namespace vn
