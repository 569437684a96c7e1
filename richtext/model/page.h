#pragma once
// The page of a document: the printer for which it is laid out, its margins and its text area. Lines are broken on the printer's widths, so
// that the screen shows the same line ends as the paper.

#include <optional>

#include "platform/draw/device.h"
#include "platform/print/printer.h"
#include "richtext/model/units.h"

namespace richtext {

struct PrinterPage {
  // The screen stands in if there is no printer.
  platform::Device device{};

  // The number of printer pixels to 1000 screen pixels.
  int scaleX = 1000;
  int scaleY = 1000;

  bool landscape = false;

  bool hasPrinter() const { return device.technology == platform::DT_RASPRINTER; }

  // These convert horizontal lengths between printer pixels and screen pixels.
  int toScreenX(long long printerPixels) const { return scaled(printerPixels, 1000, scaleX); }
  int toPrinterX(long long screenPixels) const { return scaled(screenPixels, scaleX, 1000); }

  // The same for vertical lengths.
  int toScreenY(long long printerPixels) const { return scaled(printerPixels, 1000, scaleY); }
  int toPrinterY(long long screenPixels) const { return scaled(screenPixels, scaleY, 1000); }
};

// Returns the page of a printer with these settings, or that of the screen if there is no printer.
PrinterPage printerPageOf(const std::optional<platform::Printer>& printer, const platform::DevMode& mode = {});
PrinterPage defaultPrinterPage();

// A length in document units and in printer pixels. Both are stored, because converting one to the other loses precision.
struct Length {
  int units = 0;
  int device = 0;

  bool operator==(const Length&) const = default;
};

// The distance between the default tab stops in a new document, in hundredths of a millimetre.
inline constexpr int standardTabDistance = 1500;

struct PageSetup {
  PrinterPage printer{};
  int unitsPerInch = metricUnitsPerInch;

  // The margins from the edges of the paper, and the size of the text area.
  Length left{};
  Length top{};
  Length width{};
  Length height{};

  // The distance between the default tab stops.
  Length defaultTab{};

  // These complete a horizontal or vertical length of which one measure is known.
  Length xFromUnits(int units) const { return {units, scaled(units, printer.device.logPixelsX, unitsPerInch)}; }
  Length yFromUnits(int units) const { return {units, scaled(units, printer.device.logPixelsY, unitsPerInch)}; }
  Length xFromDevice(int pixels) const { return {scaled(pixels, unitsPerInch, printer.device.logPixelsX), pixels}; }
  Length yFromDevice(int pixels) const { return {scaled(pixels, unitsPerInch, printer.device.logPixelsY), pixels}; }
};

// Returns the page of a new document, whose text area is the printable area of the paper.
PageSetup newPageSetup(const PrinterPage& printer, int unitsPerInch = metricUnitsPerInch);

// Converts the five lengths to another unit. Their measures in printer pixels stay.
void changeUnits(PageSetup& page, int unitsPerInch);

}  // namespace richtext
