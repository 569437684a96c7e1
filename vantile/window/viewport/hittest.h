#pragma once
// Finds the band, the row and the object at a point of a window.

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"

namespace vn {

struct HitResult {
  // The band at the point, or null. It is never the background or the foreground, even if the object lies in one of those.
  VnBand* band = nullptr;

  // The row whose values the band or the column displays, counted from 0, or -1. Headers display the first visible row, the footer the
  // last.
  long row = -1;

  // The object that a click is meant for. A column takes precedence over any other object that is painted on top of it.
  VnObject* object = nullptr;

  // The object that is painted last at the point.
  VnObject* topmostObject = nullptr;
};

// Returns whether the object displays an item of the row.
bool isCellObject(const VnObject& object);

// `point` is in pixels of the client area. Outside that area nothing is hit.
HitResult hitTest(VnInstance& vantile, Point point);

}  // namespace vn
