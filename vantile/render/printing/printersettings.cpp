#include "vantile/render/printing/printersettings.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <string>

#include "mbcs/mbcs.h"
#include "vantile/record/messages.h"
#include "vantile/render/layout/labels.h"

namespace vn {

using namespace platform;

namespace {

struct ChosenPrinter {
  std::string device;
};

// The values of the members of DevMode.
enum DevModeOrientation { portrait = 1, landscape = 2 };
enum DevModeQuality { draftQuality = -1, lowQuality = -2, mediumQuality = -3, highQuality = -4 };
enum DevModeColor { monochrome = 1, fullColor = 2 };
enum DevModeDuplex { simplex = 1, duplexLongEdge = 2, duplexShortEdge = 3 };

std::optional<int> unlessZero(int value) { return value != 0 ? std::optional(value) : std::nullopt; }

// The definition numbers its choices from 1 and in another order than DevMode. Any other number leaves the choice to the printer.
std::optional<int> translateChoice(int choice, std::initializer_list<int> devModeValues) {
  if (choice < 1 || choice > std::ssize(devModeValues)) return std::nullopt;
  return devModeValues.begin()[choice - 1];
}

// What the user has chosen in the printer setup applies only to the printer for which it was chosen.
DevMode userSettingsFor(const VnInstance& vantile) {
  const DevMode mode = Printer::currentMode();
  const auto* chosen = vantile.state.find<ChosenPrinter>();
  if (mode == DevMode{} || !chosen || chosen->device.empty()) return mode;
  return mbcs::compareNoCase(chosen->device, Printer::defaultPrinter()->device) == 0 ? mode : DevMode{};
}

}  // namespace

std::optional<Printer> printerOf(const VnInstance& vantile) {
  const auto* chosen = vantile.state.find<ChosenPrinter>();
  std::optional<Printer> printer = chosen && !chosen->device.empty() ? Printer::byName(chosen->device) : Printer::defaultPrinter();
  if (printer && !vantile.print.fileName.empty()) printer->port = vantile.print.fileName;
  return printer;
}

bool choosePrinter(VnInstance& vantile, std::string_view device) {
  if (!device.empty() && !Printer::byName(device)) return false;
  vantile.state.get<ChosenPrinter>().device = device;
  return true;
}

DevMode paperSettings(const VnInstance& vantile) {
  const VnPrint& print = vantile.print;

  // Collated copies are made by the print job, which prints the whole document several times.
  const bool printerMakesCopies = print.copies > 1 && !print.collate;

  DevMode mode = {.orientation = translateChoice(print.orientation, {landscape, portrait}),
                  .paperSize = unlessZero(print.paperSize),
                  .scale = unlessZero(print.scale),
                  .copies = printerMakesCopies ? std::optional(print.copies) : std::nullopt,
                  .defaultSource = unlessZero(print.paperSource),
                  .printQuality = translateChoice(print.quality, {highQuality, mediumQuality, lowQuality, draftQuality}),
                  .color = translateChoice(print.color, {fullColor, monochrome}),
                  .duplex = translateChoice(print.duplex, {simplex, duplexShortEdge, duplexLongEdge}),
                  .isBorderless = vantile.processing == labelStyle};

  // The back of a sheet of labels cannot be used.
  if (vantile.processing == labelStyle && !mode.duplex) mode.duplex = simplex;

  const DevMode user = userSettingsFor(vantile);
  for (const auto setting : {&DevMode::orientation, &DevMode::paperSize, &DevMode::defaultSource}) {
    if (!(mode.*setting)) mode.*setting = user.*setting;
  }

  // In landscape the paper is turned, so that its width becomes the length of the page.
  (mode.orientation == landscape ? mode.paperWidth : mode.paperLength) = continuousPaperLength(vantile);
  return mode;
}

std::optional<std::string> paperSizeError(const Printer& printer, const DevMode& settings) {
  const auto hasWantedSize = [&](const PrinterOption& paper) { return paper.code == *settings.paperSize; };
  const bool isKnown = !settings.paperSize || *settings.paperSize >= DMPAPER_USER || std::ranges::any_of(printer.papers(), hasWantedSize);
  if (isKnown) return std::nullopt;
  return message(Message::unknownPaperSize, {long(*settings.paperSize)});
}

}  // namespace vn
