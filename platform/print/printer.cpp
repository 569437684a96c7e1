#include "platform/print/printer.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <string_view>
#include <utility>

#include "platform/draw/lengthunits.h"
#include "platform/files/profile.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

constexpr std::string_view builtInPrinter = "PDF";
constexpr int printerDpi = 600;

// The width in pixels of the border that cannot be printed on, at each edge of the sheet.
constexpr int unprintableBorder = 100;

constexpr int fullScale = 100;

// Both lengths are in tenths of a millimetre.
struct PaperFormat {
  int paperSize;
  int width;
  int length;
  const char* name;
};
constexpr PaperFormat paperFormats[] = {
    {DMPAPER_LETTER, 2159, 2794, "Letter"},
    {DMPAPER_TABLOID, 2794, 4318, "Tabloid"},
    {DMPAPER_LEGAL, 2159, 3556, "Legal"},
    {DMPAPER_EXECUTIVE, 1842, 2667, "Executive"},
    {DMPAPER_A3, 2970, 4200, "A3"},
    {DMPAPER_A4, 2100, 2970, "A4"},
    {DMPAPER_A5, 1480, 2100, "A5"},
    {DMPAPER_ENV_10, 1048, 2413, "Envelope #10"},
    {DMPAPER_ENV_DL, 1100, 2200, "Envelope DL"},
    {DMPAPER_ENV_C5, 1620, 2290, "Envelope C5"},
};

// An unknown size gives the first format.
const PaperFormat& paperFormatOf(int paperSize) {
  const auto found = std::ranges::find(paperFormats, paperSize, &PaperFormat::paperSize);
  return found == std::end(paperFormats) ? paperFormats[0] : *found;
}

// Returns the name of the system's locale for paper, such as "de_DE.UTF-8", or an empty text.
std::string_view paperLocale() {
  for (const char* variable : {"LC_ALL", "LC_PAPER", "LANG"}) {
    if (const char* const locale = std::getenv(variable); locale && *locale) return locale;
  }
  return {};
}

// The territory of the locale decides, so that the locale itself need not be installed. One without a territory, such as "C", gives Letter.
int usualPaperSize() {
  constexpr std::string_view territoriesWithLetter[] = {"BZ", "CA", "CL", "CO", "CR", "GT", "MX", "NI", "PA", "PH", "PR", "SV", "US", "VE"};
  const std::string_view locale = paperLocale();
  const std::size_t underscore = locale.find('_');
  if (underscore == locale.npos) return DMPAPER_LETTER;

  const std::string_view territory = locale.substr(underscore + 1, 2);
  return std::ranges::find(territoriesWithLetter, territory) == std::end(territoriesWithLetter) ? DMPAPER_A4 : DMPAPER_LETTER;
}

int positiveOr(std::optional<int> value, int fallback) { return value && *value > 0 ? *value : fallback; }

bool isBuiltInPrinter(std::string_view device) { return CodePage::active().compareNoCase(device, builtInPrinter) == 0; }

std::optional<Printer> chosenPrinter;
DevMode chosenMode;

}  // namespace

void Printer::setCurrent(const Printer& printer, const DevMode& mode) {
  chosenPrinter = printer;
  chosenMode = mode;
}

void Printer::resetCurrent() {
  chosenPrinter.reset();
  chosenMode = {};
}

DevMode Printer::currentMode() { return chosenMode; }

std::optional<Printer> Printer::byName(std::string_view device) {
  const std::string entry = getProfileString("devices", device, isBuiltInPrinter(device) ? builtInPrinter : "");
  if (entry.empty()) return std::nullopt;

  const std::size_t comma = entry.find(',');
  return Printer{
      .driver = entry.substr(0, comma), .device = std::string(device), .port = comma == entry.npos ? "" : entry.substr(comma + 1)};
}

std::vector<Printer> Printer::installedPrinters() {
  std::vector<std::string> devices = getProfileKeys("devices");
  if (std::ranges::none_of(devices, isBuiltInPrinter)) devices.emplace_back(builtInPrinter);

  std::vector<Printer> printers;
  for (const std::string& device : devices) {
    if (const auto printer = byName(device)) printers.push_back(*printer);
  }
  return printers;
}

std::optional<Printer> Printer::defaultPrinter() {
  if (chosenPrinter) return chosenPrinter;

  const std::vector<Printer> printers = installedPrinters();
  return printers.empty() ? std::nullopt : std::optional(printers.front());
}

std::vector<PrinterOption> Printer::papers() const {
  std::vector<PrinterOption> papers;
  for (const PaperFormat& format : paperFormats) papers.push_back({format.paperSize, format.name});
  return papers;
}

std::vector<PrinterOption> Printer::bins() const { return {{DMBIN_AUTO, "Automatically Select"}}; }

DevMode Printer::documentProperties(const DevMode& wanted) const {
  return {.orientation = wanted.orientation.value_or(DMORIENT_PORTRAIT),
          .paperSize = paperFormatOf(wanted.paperSize.value_or(usualPaperSize())).paperSize,
          .paperLength = wanted.paperLength.value_or(0),
          .paperWidth = wanted.paperWidth.value_or(0),
          .scale = positiveOr(wanted.scale, fullScale),
          .copies = positiveOr(wanted.copies, 1),
          .defaultSource = wanted.defaultSource.value_or(DMBIN_AUTO),
          .printQuality = wanted.printQuality.value_or(printerDpi),
          .color = wanted.color.value_or(DMCOLOR_COLOR),
          .duplex = wanted.duplex.value_or(DMDUP_SIMPLEX)};
}

Device Printer::deviceFor(const DevMode& wanted) const {
  const DevMode mode = documentProperties(wanted);
  const PaperFormat& paper = paperFormatOf(*mode.paperSize);

  // The resolution stays the same at every scale, so a smaller scale gives the sheet more pixels.
  const auto scaled = [&](int pixels) { return std::max(1, mulDiv(pixels, fullScale, *mode.scale)); };
  const auto toPixels = [&](int tenthsOfMillimetre) { return scaled(mulDiv(tenthsOfMillimetre, printerDpi, tenthsOfMillimetrePerInch)); };

  Device device{.technology = DT_RASPRINTER, .logPixelsX = printerDpi, .logPixelsY = printerDpi};
  device.physicalWidth = toPixels(positiveOr(mode.paperWidth, paper.width));
  device.physicalHeight = toPixels(positiveOr(mode.paperLength, paper.length));
  if (mode.orientation == DMORIENT_LANDSCAPE) std::swap(device.physicalWidth, device.physicalHeight);

  const int border = scaled(unprintableBorder);
  device.physicalOffsetX = border;
  device.physicalOffsetY = border;
  device.horzRes = std::max(1, device.physicalWidth - 2 * border);
  device.vertRes = std::max(1, device.physicalHeight - 2 * border);
  device.monochrome = mode.color == DMCOLOR_MONOCHROME;
  return device;
}

std::unique_ptr<PrinterDc> Printer::createDC(const DevMode& mode) const {
  return std::make_unique<PrinterDc>(deviceFor(mode), documentProperties(mode), port);
}

}  // namespace platform
