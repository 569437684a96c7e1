#include "richtext/model/page.h"

#include <algorithm>
#include <utility>

namespace richtext {
namespace {

// The text area turns with the sheet, and grows or shrinks by as much as the sheet does, unless the document names a sheet of its own. The
// page still has its former printer.
void adaptTextArea(PageSetup& page, const PrinterPage& printer) {
  if (page.paper) return;

  // The screen has no unprintable border, so it corresponds to the printable area of a sheet.
  const bool involvesScreen = !page.printer.hasPrinter() || !printer.hasPrinter();
  const auto sheetOf = [&](const platform::Device& device) {
    return involvesScreen ? platform::Size{device.horzRes, device.vertRes} : platform::Size{device.physicalWidth, device.physicalHeight};
  };

  const platform::Device& former = page.printer.device;
  platform::Size formerSheet = sheetOf(former);
  Length& width = page.ownWidth ? *page.ownWidth : page.width;
  if (printer.landscape != page.printer.landscape) {
    std::swap(width, page.height);
    std::swap(formerSheet.cx, formerSheet.cy);
  }

  const platform::Device& device = printer.device;
  const int wider = sheetOf(device).cx * former.logPixelsX / device.logPixelsX - formerSheet.cx;
  const int higher = sheetOf(device).cy * former.logPixelsY / device.logPixelsY - formerSheet.cy;
  if (wider == 0 && higher == 0) return;

  width = page.xFromDevice(std::max(width.device + wider, 1));
  page.height = page.yFromDevice(std::max(page.height.device + higher, 1));
}

void keepMarginsPrintable(PageSetup& page) {
  const platform::Device& device = page.printer.device;
  if (page.left.device < device.physicalOffsetX) page.left = page.xFromDevice(device.physicalOffsetX);
  if (page.top.device < device.physicalOffsetY) page.top = page.yFromDevice(device.physicalOffsetY);
}

}  // namespace

PrinterPage printerPageOf(const std::optional<platform::Printer>& printer, const platform::DevMode& mode) {
  const platform::Device& screen = platform::screenDevice();
  if (!printer) return {.device = screen};

  const platform::Device device = printer->deviceFor(mode);
  return {.device = device,
          .scaleX = device.logPixelsX * 1000 / screen.logPixelsX,
          .scaleY = device.logPixelsY * 1000 / screen.logPixelsY,
          .landscape = mode.orientation == platform::DMORIENT_LANDSCAPE};
}

PrinterPage defaultPrinterPage() { return printerPageOf(platform::Printer::defaultPrinter()); }

platform::Size sheetSize(const PageSetup& page) {
  if (page.paper) return {unitsOfTwips(page.paper->cx, page.unitsPerInch), unitsOfTwips(page.paper->cy, page.unitsPerInch)};
  if (!page.printer.hasPrinter()) return {};
  return {page.xFromDevice(page.printer.device.physicalWidth).units, page.yFromDevice(page.printer.device.physicalHeight).units};
}

PageSetup newPageSetup(const PrinterPage& printer, int unitsPerInch) {
  const platform::Device& device = printer.device;
  PageSetup page{.printer = printer};

  // The lengths pass through the document's unit and the metric one. The pixels follow from the result, so they may lose one.
  const auto metric = [&](int pixels, int perInch) {
    return scaled(scaled(pixels, unitsPerInch, perInch), metricUnitsPerInch, unitsPerInch);
  };
  page.left = page.xFromUnits(metric(device.physicalOffsetX, device.logPixelsX));
  page.top = page.yFromUnits(metric(device.physicalOffsetY, device.logPixelsY));
  page.width = page.xFromUnits(metric(device.horzRes, device.logPixelsX));
  page.height = page.yFromUnits(metric(device.vertRes, device.logPixelsY));
  page.defaultTab = page.xFromUnits(standardTabDistance);
  page.defaultTab.device = std::max(page.defaultTab.device, 1);

  changeUnits(page, unitsPerInch);
  return page;
}

void measureInPixels(PageSetup& page) {
  for (Length* length : {&page.left, &page.width, &page.defaultTab}) *length = page.xFromUnits(length->units);
  for (Length* length : {&page.top, &page.height, &page.headerRoom, &page.footerRoom}) *length = page.yFromUnits(length->units);
  if (page.ownWidth) page.ownWidth = page.xFromUnits(page.ownWidth->units);
  page.rightIndentShift = page.xFromUnits(page.rightIndentShift.units);
  page.defaultTab.device = std::max(page.defaultTab.device, 1);
}

void changePrinter(PageSetup& page, const PrinterPage& printer) {
  const bool rescales = printer.scaleX != page.printer.scaleX || printer.scaleY != page.printer.scaleY;
  adaptTextArea(page, printer);
  if (page.ownWidth) page.rightIndentShift = page.width - *page.ownWidth;
  page.printer = printer;
  if (rescales) measureInPixels(page);
  if (!page.paper) keepMarginsPrintable(page);
}

void changeUnits(PageSetup& page, int unitsPerInch) {
  const auto convert = [&](Length& length) { length.units = scaled(length.units, unitsPerInch, page.unitsPerInch); };
  for (Length* length : {&page.left, &page.top, &page.width, &page.height, &page.headerRoom, &page.footerRoom, &page.defaultTab})
    convert(*length);
  if (page.ownWidth) convert(*page.ownWidth);
  convert(page.rightIndentShift);
  page.unitsPerInch = unitsPerInch;
}

}  // namespace richtext
