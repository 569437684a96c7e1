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
  Length operator-(const Length& other) const { return {units - other.units, device - other.device}; }
};

// The distance between the default tab stops in a new document, in hundredths of a millimetre.
inline constexpr int standardTabDistance = 1500;

struct PageSetup {
  PrinterPage printer{};
  int unitsPerInch = metricUnitsPerInch;

  // The margins from the edges of the paper, and the size of the text area. The lines are laid out for this width.
  Length left{};
  Length top{};
  Length width{};
  Length height{};

  // How far the header may begin above the text area, and the footer end below it. The rest of their height is taken from the text.
  Length headerRoom{};
  Length footerRoom{};

  // While the lines are as wide as the window, `width` is the window's, and this is the width of the document's own text area.
  std::optional<Length> ownWidth{};

  // A right indent is stored as its place in the document's own text area. This moves it with the right edge of the lines.
  Length rightIndentShift{};

  // The sheet for which the document was written, in twips. Without one it is that of the printer.
  std::optional<platform::Size> paper{};

  // The distance between the default tab stops.
  Length defaultTab{};

  // These complete a horizontal or vertical length of which one measure is known.
  Length xFromUnits(int units) const { return {units, scaled(units, printer.device.logPixelsX, unitsPerInch)}; }
  Length yFromUnits(int units) const { return {units, scaled(units, printer.device.logPixelsY, unitsPerInch)}; }
  Length xFromDevice(int pixels) const { return {scaled(pixels, unitsPerInch, printer.device.logPixelsX), pixels}; }
  Length yFromDevice(int pixels) const { return {scaled(pixels, unitsPerInch, printer.device.logPixelsY), pixels}; }

  // The width of the document's own text area, whatever the width of the window.
  Length documentWidth() const { return ownWidth.value_or(width); }

  // The right edge of the text area for which the right indents are stored.
  Length rightIndentEdge() const { return width - rightIndentShift; }

  // Makes the lines as wide as that text area.
  void setDocumentWidth(Length length) {
    width = length;
    ownWidth.reset();
    rightIndentShift = {};
  }

  // The same, unless the lines are as wide as the window, which they stay.
  void changeDocumentWidth(Length length) {
    const Length windowWidth = width;
    const bool followsWindow = ownWidth.has_value();
    setDocumentWidth(length);
    if (followsWindow) followWindow(windowWidth);
  }

  // Makes the lines as wide as the window.
  void followWindow(Length windowWidth) {
    ownWidth = documentWidth();
    width = windowWidth;
    rightIndentShift = width - *ownWidth;
  }
};

// Returns the size of the sheet in document units: that for which the document was written, or else that of the printer. Without both it
// is zero.
platform::Size sheetSize(const PageSetup& page);

// Returns the page of a new document, whose text area is the printable area of the paper.
PageSetup newPageSetup(const PrinterPage& printer, int unitsPerInch = metricUnitsPerInch);

// Computes the pixels of all lengths from their units, as another resolution of the printer requires.
void measureInPixels(PageSetup& page);

// Adapts a page to another printer or paper. A document that names a sheet of its own keeps its margins and its text area.
void changePrinter(PageSetup& page, const PrinterPage& printer);

// Converts all lengths to another unit. Their measures in printer pixels stay.
void changeUnits(PageSetup& page, int unitsPerInch);

}  // namespace richtext
