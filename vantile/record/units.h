#pragma once

namespace vn {

struct Scale {  // how report units become pixels, on any device; only a printer has another resolution than the screen
  int units = 0, screenX = 96, screenY = 96, deviceX = 96, deviceY = 96;
  int zoom = 0, previewZoom = 0;  // percent; 0: none, outside the preview
  bool printing = false;
  bool operator==(const Scale&) const = default;
  int pixelsAcross(int length) const, pixelsDown(int length) const;
  int unitsAcross(int pixels) const, unitsDown(int pixels) const;
};

}  // namespace vn
