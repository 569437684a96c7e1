#pragma once
// Draws a Vantile: its bands, and in them the rows that a layout has placed.

#include "platform/draw/geometry.h"
#include "vantile/record/value.h"
#include "vantile/render/layout.h"
#include "vantile/render/painters.h"

namespace vn {

struct Sight {     // which part of the layout appears where
  Rect window{};   // on the device, header and footer bands included
  long top = 0;    // of the layout, below the header bands
  int left = 0;    // pixels of the device that are scrolled away
  int column = 0;  // of newspaper columns: some objects appear in the first one only
};
void paintBands(Painting& painting, const Layout& layout, const Sight& sight);  // only what is due; nothing else is evaluated

}  // namespace vn
