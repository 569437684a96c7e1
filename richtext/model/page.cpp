#include "richtext/model/page.h"

#include <algorithm>

namespace richtext {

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

void changeUnits(PageSetup& page, int unitsPerInch) {
  const auto convert = [&](Length& length) { length.units = scaled(length.units, unitsPerInch, page.unitsPerInch); };
  for (Length* length : {&page.left, &page.top, &page.width, &page.height, &page.headerRoom, &page.footerRoom, &page.defaultTab})
    convert(*length);
  if (page.ownWidth) convert(*page.ownWidth);
  convert(page.rightIndentShift);
  page.unitsPerInch = unitsPerInch;
}

}  // namespace richtext
