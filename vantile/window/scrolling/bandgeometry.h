#pragma once
// Where bands and their objects stand in the window, in its pixels

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/appearance.h"

namespace vn {

struct PlacedBand {
  VnBand* band = nullptr;  // null: no band
  long row = -1;           // the first of a line that the band belongs to or shows
  long top = 0;
};
PlacedBand bandAt(VnInstance& vantile, Point point);                             // but background and foreground, which lie everywhere
std::optional<long> bandTop(VnInstance& vantile, const VnBand& band, long row);  // of bands that do not move any row will do

// Nothing: it is invisible or shows another row.
std::optional<Rect> objectRect(VnInstance& vantile, const VnObject& object, long row);
Appearance appearanceOf(VnInstance& vantile, const VnObject& object, long row);  // row: that of its value

}  // namespace vn
