#pragma once
// Conversion between the units in which a definition gives its lengths and the pixels of a screen or a printer.

namespace vn {

// The values of the "units" setting.
enum VnUnits {
  // The units of the host application's windows: an inch has about 439 of them horizontally and 384 vertically.
  hostUnits,

  // Pixels of the screen.
  pixelUnits,

  // Thousandths of an inch and of a centimetre.
  inchUnits,
  centimetreUnits,
};

// Returns how many units of a rich text document make an inch, for a definition with these VnUnits.
constexpr int richTextUnitsPerInch(int units) {
  constexpr int thousandthsPerInch = 1000;
  constexpr int hundredthsOfMillimetersPerInch = 2540;
  return units == inchUnits ? thousandthsPerInch : hundredthsOfMillimetersPerInch;
}

// Everything that the conversion depends on. It is a value, so that one layout routine serves screen, preview and printer.
struct Scale {
  // No length is converted to more pixels than this, in either direction, so that sums of coordinates cannot overflow.
  static constexpr int maxPixels = 1 << 20;

  // A VnUnits.
  int units = hostUnits;

  int screenDpiX = 96;
  int screenDpiY = 96;

  // The resolution of the printer. It is used only if `printing` is set.
  int deviceDpiX = 96;
  int deviceDpiY = 96;

  // Both zooms are percentages and are applied one after the other; 0 means no zoom.
  int zoom = 0;
  int previewZoom = 0;

  bool printing = false;

  bool operator==(const Scale&) const = default;

  int toPixelsX(long length) const;
  int toPixelsY(long length) const;

  // Converts a position among all rows, which unlike a length may exceed maxPixels.
  int positionToPixelsY(long position) const;

  int toUnitsX(long pixels) const;
  int toUnitsY(long pixels) const;
};

// Returns the scale whose pixels are the units of a rich text document.
constexpr Scale richTextScale(int units) {
  const int unitsPerInch = richTextUnitsPerInch(units);
  return {.units = units, .deviceDpiX = unitsPerInch, .deviceDpiY = unitsPerInch, .printing = true};
}

}  // namespace vn
