#include "vantile/record/units.h"

#include <algorithm>
#include <cstdint>
#include <limits>

namespace vn {

namespace {

using Wide = std::int64_t;  // lengths times resolutions

struct Axis {
  Wide screen, device;
  Wide across, down;  // an inch of the screen has down / across host units
};

Wide clampToInt(Wide value) { return std::clamp<Wide>(value, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()); }

// The rounding of each unit is part of how definitions look: what lines up in one must line up on every device.
int toPixels(const Scale& scale, const Axis& axis, Wide length) {
  const Wide used = scale.printing ? axis.device : axis.screen;
  length = clampToInt(length);
  Wide pixels = length;
  switch (scale.units) {
    case 2:
      pixels = (length * used + 499) / 1000;
      break;
    case 3:
      pixels = (length * used + 1269) / 2540;
      break;
    case 1:
      if (scale.printing) pixels = axis.device * length / axis.screen;
      break;
    default:
      pixels = (axis.across * length * axis.screen + (length < 0 ? -axis.down : axis.down) / 2) / axis.down;
      if (scale.printing) pixels = axis.device * pixels / axis.screen;
  }
  if (scale.zoom) pixels = clampToInt(pixels) * scale.zoom / 100;
  if (scale.previewZoom) pixels = clampToInt(pixels) * scale.previewZoom / 100;
  return int(clampToInt(pixels));
}

int toUnits(const Scale& scale, const Axis& axis, Wide pixels) {
  const Wide used = scale.printing ? axis.device : axis.screen;
  pixels = clampToInt(pixels);
  Wide length = pixels;
  switch (scale.units) {
    case 2:
      length = 1000 * pixels / used;
      break;
    case 3:
      length = 2540 * pixels / used;
      break;
    case 1:
      if (scale.printing) length = axis.screen * pixels / axis.device;
      break;
    default:
      length = (2 * axis.down * pixels + axis.across * (pixels < 0 ? -axis.screen : axis.screen)) / (2 * axis.across * axis.screen);
      if (scale.printing) length = length * axis.screen / axis.device;
  }
  if (scale.zoom) length = 100 * length / scale.zoom;
  if (scale.previewZoom) length = 100 * length / scale.previewZoom;
  return int(clampToInt(length));
}

Axis across(const Scale& scale) { return {scale.screenDpiX, scale.deviceDpiX, 7, 3072}; }
Axis down(const Scale& scale) { return {scale.screenDpiY, scale.deviceDpiY, 1, 384}; }

}  // namespace

int Scale::toPixelsX(long length) const { return std::clamp(toPixels(*this, across(*this), length), -maxPixels, maxPixels); }
int Scale::toPixelsY(long length) const { return std::clamp(positionToPixelsY(length), -maxPixels, maxPixels); }
int Scale::positionToPixelsY(long position) const { return toPixels(*this, down(*this), position); }
int Scale::toUnitsX(long pixels) const { return toUnits(*this, across(*this), pixels); }
int Scale::toUnitsY(long pixels) const { return toUnits(*this, down(*this), pixels); }

}  // namespace vn
