#pragma once

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"

namespace vn {

struct Hit {
  long row = -1;
  VnObject* object = nullptr;
  bool rightPane = false;
};
Hit hitAt(VnInstance& vantile, Point point);
std::optional<Rect> cellRect(VnInstance&vantile, long row, int column), rowRect(VnInstance&vantile, long row);

}  // namespace vn
