#pragma once

#include "platform/draw/device.h"
#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/record/units.h"
#include "vantile/record/value.h"

namespace vn {

struct Target {
  enum Mode { screen, preview, paper, picture } mode = screen;
  Device device{};
  Scale scale{};
  Size page{};  // the room between header and footer bands; a picture has one endless page
  Rect margins{};
};
Target paperOf(const VnInstance& vantile, const Device& printer);

}  // namespace vn
