// Each kind of unit has its own rounding, and it must not change: existing definitions rely on it for their objects to line up.
#include "vantile/record/units.h"

#include <algorithm>
#include <climits>
#include <cstdint>

namespace vn {

namespace {

// Wide enough for the product of a length and a resolution.
using Wide = std::int64_t;

constexpr Wide inchUnitsPerInch = 1000;
constexpr Wide centimetreUnitsPerInch = 2540;

// The factors for one direction.
struct Axis {
  Wide screenDpi;
  Wide outputDpi;

  // The length of one host unit, as a fraction of an inch.
  Wide hostNumerator;
  Wide hostDenominator;
};

Axis horizontalAxis(const Scale& scale) { return {scale.screenDpiX, scale.printing ? scale.deviceDpiX : scale.screenDpiX, 7, 3072}; }
Axis verticalAxis(const Scale& scale) { return {scale.screenDpiY, scale.printing ? scale.deviceDpiY : scale.screenDpiY, 1, 384}; }

Wide clampToInt(Wide value) { return std::clamp<Wide>(value, INT_MIN, INT_MAX); }

// Rounds halves away from zero. The divisor must be positive.
Wide roundedQuotient(Wide dividend, Wide divisor) { return (2 * dividend + (dividend < 0 ? -divisor : divisor)) / (2 * divisor); }

// Just under half a pixel is added before truncating, even to a negative length.
Wide metricToPixels(Wide length, Wide unitsPerInch, Wide dpi) { return (length * dpi + unitsPerInch / 2 - 1) / unitsPerInch; }

Wide toUnzoomedPixels(int units, const Axis& axis, Wide length) {
  if (units == inchUnits) return metricToPixels(length, inchUnitsPerInch, axis.outputDpi);
  if (units == centimetreUnits) return metricToPixels(length, centimetreUnitsPerInch, axis.outputDpi);

  const Wide screenPixels =
      units == pixelUnits ? length : roundedQuotient(length * axis.hostNumerator * axis.screenDpi, axis.hostDenominator);
  return axis.outputDpi == axis.screenDpi ? screenPixels : screenPixels * axis.outputDpi / axis.screenDpi;
}

Wide toUnzoomedUnits(int units, const Axis& axis, Wide pixels) {
  if (units == inchUnits) return pixels * inchUnitsPerInch / axis.outputDpi;
  if (units == centimetreUnits) return pixels * centimetreUnitsPerInch / axis.outputDpi;

  const Wide length = units == pixelUnits ? pixels : roundedQuotient(pixels * axis.hostDenominator, axis.hostNumerator * axis.screenDpi);
  return length * axis.screenDpi / axis.outputDpi;
}

int toPixels(const Scale& scale, const Axis& axis, Wide length) {
  Wide pixels = toUnzoomedPixels(scale.units, axis, clampToInt(length));
  if (scale.zoom) pixels = clampToInt(pixels) * scale.zoom / 100;
  if (scale.previewZoom) pixels = clampToInt(pixels) * scale.previewZoom / 100;
  return int(clampToInt(pixels));
}

int toUnits(const Scale& scale, const Axis& axis, Wide pixels) {
  Wide length = toUnzoomedUnits(scale.units, axis, clampToInt(pixels));
  if (scale.zoom) length = length * 100 / scale.zoom;
  if (scale.previewZoom) length = length * 100 / scale.previewZoom;
  return int(clampToInt(length));
}

}  // namespace

int Scale::toPixelsX(long length) const { return std::clamp(toPixels(*this, horizontalAxis(*this), length), -maxPixels, maxPixels); }

int Scale::toPixelsY(long length) const { return std::clamp(positionToPixelsY(length), -maxPixels, maxPixels); }

int Scale::positionToPixelsY(long position) const { return toPixels(*this, verticalAxis(*this), position); }

int Scale::toUnitsX(long pixels) const { return toUnits(*this, horizontalAxis(*this), pixels); }

int Scale::toUnitsY(long pixels) const { return toUnits(*this, verticalAxis(*this), pixels); }

}  // namespace vn
