#pragma once

namespace vn {

enum VnUnits { hostUnits, pixelUnits, inchUnits, centimetreUnits };

struct Scale {  // how report units become pixels, on any device; only a printer has another resolution than the screen
  int units = 0, screenDpiX = 96, screenDpiY = 96, deviceDpiX = 96, deviceDpiY = 96;
  int zoom = 0, previewZoom = 0;  // percent; 0: none, outside the preview
  bool printing = false;
  bool operator==(const Scale&) const = default;

  // No length is converted to more pixels than this, in either direction, so that sums of coordinates cannot overflow.
  static constexpr int maxPixels = 1 << 20;

  int toPixelsX(long length) const;
  int toPixelsY(long length) const;

  // Converts a position among all rows, which unlike a length may exceed maxPixels.
  int positionToPixelsY(long position) const;

  int toUnitsX(long pixels) const;
  int toUnitsY(long pixels) const;
};

}  // namespace vn
