#pragma once

#include "platform/draw/geometry.h"
#include "vantile/record/value.h"
#include "vantile/render/layout.h"
#include "vantile/render/painters.h"

namespace vn {

struct Sight {
  Rect window{};
  long top = 0;
  int left = 0;
};  // where on the device, and which part of the layout appears there
void paintBands(Painting& painting, const Layout& layout, const Sight& sight);

}  // namespace vn
