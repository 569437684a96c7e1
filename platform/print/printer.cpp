#include "platform/print/printer.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>
#include <utility>

#include "platform/draw/lengthunits.h"
#include "platform/files/profile.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

constexpr std::string_view builtInPrinter = "PDF";
constexpr int printerDpi = 600;

// The width in pixels of the border that stays free at each edge of the sheet, unless a job is borderless.
constexpr int unprintableBorder = 100;

constexpr int fullScale = 100;

// Both lengths are in tenths of a millimetre.
struct PaperFormat {
  int paperSize;
  int width;
  int length;
  const char* name;
};
// The first column has the numbers that Windows gives to these sizes. Definitions store them.
constexpr PaperFormat paperFormats[] = {
    {DMPAPER_LETTER, 2159, 2794, "Letter"},
    {2, 2159, 2794, "Letter Small"},
    {DMPAPER_TABLOID, 2794, 4318, "Tabloid"},
    {4, 4318, 2794, "Ledger"},
    {DMPAPER_LEGAL, 2159, 3556, "Legal"},
    {6, 1397, 2159, "Statement"},
    {DMPAPER_EXECUTIVE, 1842, 2667, "Executive"},
    {DMPAPER_A3, 2970, 4200, "A3"},
    {DMPAPER_A4, 2100, 2970, "A4"},
    {10, 2100, 2970, "A4 Small"},
    {DMPAPER_A5, 1480, 2100, "A5"},
    {12, 2570, 3640, "B4 (JIS)"},
    {13, 1820, 2570, "B5 (JIS)"},
    {14, 2159, 3302, "Folio"},
    {15, 2150, 2750, "Quarto"},
    {16, 2540, 3556, "10 x 14 in"},
    {17, 2794, 4318, "11 x 17 in"},
    {18, 2159, 2794, "Note"},
    {19, 984, 2254, "Envelope #9"},
    {DMPAPER_ENV_10, 1048, 2413, "Envelope #10"},
    {21, 1143, 2635, "Envelope #11"},
    {22, 1207, 2794, "Envelope #12"},
    {23, 1270, 2921, "Envelope #14"},
    {24, 4318, 5588, "C Sheet"},
    {25, 5588, 8636, "D Sheet"},
    {26, 8636, 11176, "E Sheet"},
    {DMPAPER_ENV_DL, 1100, 2200, "Envelope DL"},
    {DMPAPER_ENV_C5, 1620, 2290, "Envelope C5"},
    {29, 3240, 4580, "Envelope C3"},
    {30, 2290, 3240, "Envelope C4"},
    {31, 1140, 1620, "Envelope C6"},
    {32, 1140, 2290, "Envelope C65"},
    {33, 2500, 3530, "Envelope B4"},
    {34, 1760, 2500, "Envelope B5"},
    {35, 1760, 1250, "Envelope B6"},
    {36, 1100, 2300, "Envelope Italy"},
    {37, 984, 1905, "Envelope Monarch"},
    {38, 921, 1651, "Envelope 6 3/4"},
    {39, 3778, 2794, "US Fanfold"},
    {40, 2159, 3048, "German Fanfold"},
    {41, 2159, 3302, "German Legal Fanfold"},
    {42, 2500, 3530, "B4 (ISO)"},
    {43, 1000, 1480, "Japanese Postcard"},
    {44, 2286, 2794, "9 x 11 in"},
    {45, 2540, 2794, "10 x 11 in"},
    {46, 3810, 2794, "15 x 11 in"},
    {47, 2200, 2200, "Envelope Invite"},
    {50, 2356, 3048, "Letter Extra"},
    {51, 2356, 3810, "Legal Extra"},
    {52, 2969, 4572, "Tabloid Extra"},
    {53, 2355, 3223, "A4 Extra"},
    {54, 2102, 2794, "Letter Transverse"},
    {55, 2100, 2970, "A4 Transverse"},
    {56, 2356, 3048, "Letter Extra Transverse"},
    {57, 2270, 3560, "Super A"},
    {58, 3050, 4870, "Super B"},
    {59, 2159, 3223, "Letter Plus"},
    {60, 2100, 3300, "A4 Plus"},
    {61, 1480, 2100, "A5 Transverse"},
    {62, 1820, 2570, "B5 (JIS) Transverse"},
    {63, 3220, 4450, "A3 Extra"},
    {64, 1740, 2350, "A5 Extra"},
    {65, 2010, 2760, "B5 (ISO) Extra"},
    {66, 4200, 5940, "A2"},
    {67, 2970, 4200, "A3 Transverse"},
    {68, 3220, 4450, "A3 Extra Transverse"},
    {69, 2000, 1480, "Double Japanese Postcard"},
    {70, 1050, 1480, "A6"},
    {71, 2400, 3320, "Japanese Envelope Kaku 2"},
    {72, 2160, 2770, "Japanese Envelope Kaku 3"},
    {73, 1200, 2350, "Japanese Envelope Chou 3"},
    {74, 900, 2050, "Japanese Envelope Chou 4"},
    {75, 2794, 2159, "Letter Rotated"},
    {76, 4200, 2970, "A3 Rotated"},
    {77, 2970, 2100, "A4 Rotated"},
    {78, 2100, 1480, "A5 Rotated"},
    {79, 3640, 2570, "B4 (JIS) Rotated"},
    {80, 2570, 1820, "B5 (JIS) Rotated"},
    {81, 1480, 1000, "Japanese Postcard Rotated"},
    {82, 1480, 2000, "Double Japanese Postcard Rotated"},
    {83, 1480, 1050, "A6 Rotated"},
    {84, 3320, 2400, "Japanese Envelope Kaku 2 Rotated"},
    {85, 2770, 2160, "Japanese Envelope Kaku 3 Rotated"},
    {86, 2350, 1200, "Japanese Envelope Chou 3 Rotated"},
    {87, 2050, 900, "Japanese Envelope Chou 4 Rotated"},
    {88, 1280, 1820, "B6 (JIS)"},
    {89, 1820, 1280, "B6 (JIS) Rotated"},
    {90, 3048, 2794, "12 x 11 in"},
    {91, 1050, 2350, "Japanese Envelope You 4"},
    {92, 2350, 1050, "Japanese Envelope You 4 Rotated"},
    {93, 1460, 2150, "PRC 16K"},
    {94, 970, 1510, "PRC 32K"},
    {95, 970, 1510, "PRC 32K (Big)"},
    {96, 1020, 1650, "PRC Envelope #1"},
    {97, 1020, 1760, "PRC Envelope #2"},
    {98, 1250, 1760, "PRC Envelope #3"},
    {99, 1100, 2080, "PRC Envelope #4"},
    {100, 1100, 2200, "PRC Envelope #5"},
    {101, 1200, 2300, "PRC Envelope #6"},
    {102, 1600, 2300, "PRC Envelope #7"},
    {103, 1200, 3090, "PRC Envelope #8"},
    {104, 2290, 3240, "PRC Envelope #9"},
    {105, 3240, 4580, "PRC Envelope #10"},
    {106, 2150, 1460, "PRC 16K Rotated"},
    {107, 1510, 970, "PRC 32K Rotated"},
    {108, 1510, 970, "PRC 32K (Big) Rotated"},
    {109, 1650, 1020, "PRC Envelope #1 Rotated"},
    {110, 1760, 1020, "PRC Envelope #2 Rotated"},
    {111, 1760, 1250, "PRC Envelope #3 Rotated"},
    {112, 2080, 1100, "PRC Envelope #4 Rotated"},
    {113, 2200, 1100, "PRC Envelope #5 Rotated"},
    {114, 2300, 1200, "PRC Envelope #6 Rotated"},
    {115, 2300, 1600, "PRC Envelope #7 Rotated"},
    {116, 3090, 1200, "PRC Envelope #8 Rotated"},
    {117, 3240, 2290, "PRC Envelope #9 Rotated"},
    {118, 4580, 3240, "PRC Envelope #10 Rotated"},
};

// Returns the name of the system's locale for paper, such as "de_DE.UTF-8", or an empty text.
std::string_view paperLocale() {
  for (const char* variable : {"LC_ALL", "LC_PAPER", "LANG"}) {
    if (const char* const locale = std::getenv(variable); locale && *locale) return locale;
  }
  return {};
}

// Returns the size that the system's administrator has chosen for all programs, or Letter if there is none.
int paperSizeOfSystem() {
  std::string name;
  std::ifstream("/etc/papersize") >> name;
  const auto hasName = [&](const PaperFormat& format) { return CodePage::active().compareNoCase(format.name, name) == 0; };
  const auto found = std::ranges::find_if(paperFormats, hasName);
  return found == std::end(paperFormats) ? DMPAPER_LETTER : found->paperSize;
}

// The territory of the locale decides, so that the locale itself need not be installed. "C" has none.
int usualPaperSize() {
  constexpr std::string_view territoriesWithLetter[] = {"BZ", "CA", "CL", "CO", "CR", "GT", "MX", "NI", "PA", "PH", "PR", "SV", "US", "VE"};
  const std::string_view locale = paperLocale();
  const std::size_t underscore = locale.find('_');
  if (underscore == locale.npos) return paperSizeOfSystem();

  const std::string_view territory = locale.substr(underscore + 1, 2);
  return std::ranges::find(territoriesWithLetter, territory) == std::end(territoriesWithLetter) ? DMPAPER_A4 : DMPAPER_LETTER;
}

// An unknown size gives the usual format.
const PaperFormat& paperFormatOf(int paperSize) {
  const auto found = std::ranges::find(paperFormats, paperSize, &PaperFormat::paperSize);
  return found != std::end(paperFormats) ? *found : *std::ranges::find(paperFormats, usualPaperSize(), &PaperFormat::paperSize);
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
          .duplex = wanted.duplex,
          .isBorderless = wanted.isBorderless};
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

  const int border = mode.isBorderless ? 0 : scaled(unprintableBorder);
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
