#pragma once

namespace vn {

enum VnUnits { hostUnits, pixelUnits, inchUnits, centimetreUnits };

struct Scale {  // how report units become pixels, on any device; only a printer has another resolution than the screen
  int units = 0, screenDpiX = 96, screenDpiY = 96, deviceDpiX = 96, deviceDpiY = 96;
  int zoom = 0, previewZoom = 0;  // percent; 0: none, outside the preview
  bool printing = false;
  bool operator==(const Scale&) const = default;
  int toPixelsX(int length) const, toPixelsY(int length) const;
  int toUnitsX(int pixels) const, toUnitsY(int pixels) const;
};

}  // namespace vn
