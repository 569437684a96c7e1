#include "vantile/render/printersettings.h"

namespace vn {

namespace {

struct ChosenPrinter {
  std::string device;
};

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
  const auto when = [](bool isGiven, int value) { return isGiven ? std::optional(value) : std::nullopt; };
  const auto choice = [](int chosen, std::initializer_list<int> values) {  // 0: left to the printer
    return chosen > 0 && chosen <= int(values.size()) ? std::optional(values.begin()[chosen - 1]) : std::nullopt;
  };
  constexpr int portrait = 1, landscape = 2, simplex = 1, longEdge = 2, shortEdge = 3, monochrome = 1, inColor = 2;
  return {.orientation = choice(print.orientation, {landscape, portrait}),
          .paperSize = when(print.paperSize != 0, print.paperSize),
          .scale = when(print.scale != 0, print.scale),
          .copies = when(print.copies > 1 && !print.collate, print.copies),
          .defaultSource = when(print.paperSource != 0, print.paperSource),
          .printQuality = choice(print.quality, {-4, -3, -2, -1}),  // high to draft
          .color = choice(print.color, {inColor, monochrome}),
          .duplex = choice(print.duplex, {simplex, shortEdge, longEdge})};
}

}  // namespace vn
