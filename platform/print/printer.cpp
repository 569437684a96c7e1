#include "platform/print/printer.h"

#include "platform/files/profile.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

constexpr int dotsPerInch = 600, border = 100;  // which no printer reaches, on every side
constexpr std::string_view pdf = "PDF";

struct Paper {
  int code, width, length;  // in tenths of a millimetre
};
constexpr Paper papers[] = {
    {1, 2159, 2794}, {3, 2794, 4318},  {5, 2159, 3556},  {7, 1842, 2667},  {8, 2970, 4200},
    {9, 2100, 2970}, {11, 1480, 2100}, {20, 1048, 2413}, {27, 1100, 2200}, {28, 1620, 2290},
};
const Paper& paperOf(int code) {
  const auto found = std::find_if(std::begin(papers), std::end(papers), [code](const Paper& paper) { return paper.code == code; });
  return found == std::end(papers) ? papers[0] : *found;
}

// Upright Letter, once, in colour on one side, from the tray that the printer takes.
constexpr DevMode usual{.orientation = 1,
                        .paperSize = 1,
                        .paperLength = 0,
                        .paperWidth = 0,
                        .scale = 100,
                        .copies = 1,
                        .defaultSource = 7,
                        .printQuality = dotsPerInch,
                        .color = 2,
                        .duplex = 1};
constexpr std::optional<int> DevMode::*members[] = {
    &DevMode::orientation, &DevMode::paperSize,     &DevMode::paperLength,  &DevMode::paperWidth, &DevMode::scale,
    &DevMode::copies,      &DevMode::defaultSource, &DevMode::printQuality, &DevMode::color,      &DevMode::duplex};

}  // namespace

std::optional<Printer> Printer::byName(std::string_view device) {
  const bool always = CodePage::active().compareNoCase(device, pdf) == 0;
  const std::string entry = getProfileString("devices", device, always ? pdf : "");
  if (entry.empty()) return {};
  const std::size_t comma = std::min(entry.find(','), entry.size());
  return Printer{entry.substr(0, comma), std::string(device), entry.substr(std::min(comma + 1, entry.size()))};
}

std::optional<Printer> Printer::defaultPrinter() {
  for (const std::string& device : getProfileKeys("devices")) {
    if (auto printer = byName(device)) return printer;
  }
  return byName(pdf);
}

DevMode Printer::documentProperties(const DevMode& wanted) const {
  DevMode mode = usual;
  for (const auto member : members) {
    if (wanted.*member) mode.*member = wanted.*member;
  }
  mode.paperSize = paperOf(*mode.paperSize).code;
  if (*mode.scale <= 0) mode.scale = usual.scale;
  if (*mode.copies <= 0) mode.copies = usual.copies;
  return mode;
}

Device Printer::deviceFor(const DevMode& wanted) const {
  const DevMode mode = documentProperties(wanted);
  const Paper& paper = paperOf(*mode.paperSize);
  const auto pixels = [&](int length) { return std::max(1, mulDiv(length, 100, *mode.scale)); };
  const auto side = [&](int own, int usual) { return pixels(mulDiv(own > 0 ? own : usual, dotsPerInch, 254)); };

  Device device{.technology = DT_RASPRINTER, .logPixelsX = dotsPerInch, .logPixelsY = dotsPerInch};
  device.physicalWidth = side(*mode.paperWidth, paper.width);
  device.physicalHeight = side(*mode.paperLength, paper.length);
  constexpr int landscape = 2, monochrome = 1;
  if (mode.orientation == landscape) std::swap(device.physicalWidth, device.physicalHeight);
  device.physicalOffsetX = device.physicalOffsetY = pixels(border);
  device.horzRes = std::max(1, device.physicalWidth - 2 * device.physicalOffsetX);
  device.vertRes = std::max(1, device.physicalHeight - 2 * device.physicalOffsetY);
  device.monochrome = mode.color == monochrome;
  return device;
}

std::unique_ptr<PrinterDc> Printer::createDC(const DevMode& mode) const {
  return std::make_unique<PrinterDc>(deviceFor(mode), documentProperties(mode), port);
}

}  // namespace platform
