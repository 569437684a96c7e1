#pragma once
// What stands where in the window

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"

namespace vn {

struct HitResult {
  long row = -1;               // also of a group header or trailer, the first or last one shown of other bands
  VnObject* object = nullptr;  // the topmost
  VnBand* band = nullptr;
  bool rightPane = false;
};
HitResult hitTest(VnInstance& vantile, Point point);

// In pixels of the window; nothing when it is not to be seen.
std::optional<Rect> cellRect(VnInstance& vantile, const VnColumnObject& column, long row);
std::optional<Rect> rowRect(VnInstance& vantile, long row);

}  // namespace vn
