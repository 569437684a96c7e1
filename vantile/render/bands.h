#pragma once

#include "platform/draw/geometry.h"
#include "vantile/record/value.h"
#include "vantile/render/layout.h"
#include "vantile/render/painters.h"

namespace vn {

struct Sight {    // which part of a layout appears where
  Rect window{};  // on the device, with room for the header and footer bands
  long top = 0;   // at the top of the detail area, which is as high as the layout's pages; on paper it is a whole page
  int left = 0;
  int column = 0;  // of a newspaper page; objects with "hidesnaked" show only in the first one
};
void paintBands(Painting& painting, const Layout& layout, const Sight& sight);

}  // namespace vn
