#pragma once
// What is drawn on: a window, a preview, paper or a picture. Whoever lays out or paints is given one.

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
  Size page{};     // the room between header and footer bands; a picture has one endless page
  Rect margins{};  // the width of each, from the edge of what the device can draw on
};
Target paperTarget(const VnInstance& vantile, const Device& printer);
int headersHeight(const VnInstance& vantile, const Scale& scale);  // of all header bands, each with the line below it

}  // namespace vn
